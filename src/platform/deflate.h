#pragma once

#include <zlib.h>

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

namespace rowvane {

// Packs bytes as PDF, PNG and zlib have them. Throws std::bad_alloc when there is no memory for it.
class Deflater {
 public:
    enum class Form { Whole, Part };  // a part has no head and no sum

    explicit Deflater(int level, Form form = Form::Whole);
    ~Deflater() { deflateEnd(&stream_); }
    Deflater(const Deflater&) = delete;
    Deflater& operator=(const Deflater&) = delete;

    // Parts that others follow end with a whole byte.
    std::string pack(std::string_view bytes, bool isLast = true);

 private:
    z_stream stream_{};
    std::string packed_;
};

// One zlib stream, whose parts are made and packed side by side. It doesn't depend on the number of cores.
std::string packParts(std::size_t count, int level, const std::function<std::string(std::size_t part)>& make);

}  // namespace rowvane
