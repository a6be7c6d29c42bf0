#pragma once

#include <zlib.h>

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

namespace rowvane {

// Compresses data in the format of PDF, PNG and zlib. Throws std::bad_alloc if there isn't enough memory.
class Deflater {
 public:
    enum class Form { Whole, Part };  // Part has no header and checksum

    explicit Deflater(int level, Form form = Form::Whole);
    ~Deflater() { deflateEnd(&stream_); }
    Deflater(const Deflater&) = delete;
    Deflater& operator=(const Deflater&) = delete;

    // A part that isn't the last one ends with a complete byte, so that others can be appended.
    std::string pack(std::string_view bytes, bool isLast = true);

 private:
    z_stream stream_{};
    std::string packed_;
};

// Returns a zlib stream whose parts are created and compressed in parallel. The result doesn't depend on the
// number of cores.
std::string packParts(std::size_t count, int level, const std::function<std::string(std::size_t part)>& make);

}  // namespace rowvane
