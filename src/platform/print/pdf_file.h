#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <future>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files.h"
#include "platform/result.h"

namespace rowvane {

// Appends a number without an exponent, with at most five decimals and no trailing zeros.
void appendNumber(std::string& text, double value);

// Returns the reference to an object.
std::string reference(int object);

// Writes the objects of a PDF file in sequence, so that the memory use doesn't depend on the length of the
// document. Other cores compress the data in the meantime, but the result is always the same. The file is
// renamed to its final name when it is complete. If it isn't completed, it is deleted.
class PdfFile {
 public:
    static Result<std::unique_ptr<PdfFile>> create(const std::string& path);
    PdfFile(const PdfFile&) = delete;

    // Reserves the number of an object that is written later.
    int reserve();
    void writeObject(int number, std::string body);
    // `entries` is the dictionary of the stream without length and filter.
    void writeStream(int number, std::string entries, std::string data);
    // Writes a picture whose data is created by `make` on other cores, in consecutive parts. `size` is the
    // approximate total number of bytes. The fastest compression level is used, because rows are stored as
    // differences.
    using MakePart = std::function<std::string(std::size_t part)>;
    void writePicture(int number, std::string entries, std::size_t size, std::size_t parts, MakePart make);
    // Writes data that is already compressed. `entries` must contain the filter.
    void writePackedStream(int number, std::string_view entries, std::string_view data);

    // Writes the cross-reference table, and closes the file. Returns the first error since the file was
    // created, such as a full disk.
    Status finish(int catalog, int information);

    // Returns the first error so far.
    Status status() const { return file_.status(); }

 private:
    struct Object {
        int number;
        std::string body;  // for a stream, its dictionary
        std::string data;  // empty if it isn't a stream
        std::size_t parts = 0;
        MakePart make = {};
    };
    // Objects that are compressed together.
    struct Batch {
        std::vector<Object> objects;
        std::size_t size = 0;
        std::future<void> packing = {};
    };

    explicit PdfFile(OutputFile file);
    void add(Object object, std::size_t size);
    void writeFirst();
    static void pack(std::vector<Object>& objects);

    OutputFile file_;
    std::vector<std::uint64_t> offsets_{0};
    std::deque<Batch> batches_;
};

}  // namespace rowvane
