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

// Numbers as PDF has them: no exponent, at most five decimals, none that say nothing.
void appendNumber(std::string& text, double value);

// How one object names another.
std::string reference(int object);

// Writes the objects of a PDF one after the other, so that memory doesn't grow with the document. Other cores
// pack them meanwhile, and the file is the same every time. It takes its name only when it is complete; one
// that is never finished leaves nothing behind.
class PdfFile {
 public:
    static Result<std::unique_ptr<PdfFile>> create(const std::string& path);
    PdfFile(const PdfFile&) = delete;

    // A number to refer to, for an object that is written later.
    int reserve();
    void writeObject(int number, std::string body);
    // `entries` are those of the stream's dictionary besides length and filter.
    void writeStream(int number, std::string entries, std::string data);
    // Pictures are made where they are packed, on other cores, in parts that follow one another: about so
    // many bytes in all. They are packed fast: their rows are differences, of which little remains anyway.
    using MakePart = std::function<std::string(std::size_t part)>;
    void writePicture(int number, std::string entries, std::size_t size, std::size_t parts, MakePart make);
    // For data that is packed already; `entries` name the filter.
    void writePackedStream(int number, std::string_view entries, std::string_view data);

    // Writes the directory of objects. Everything that went wrong on the way (a full disk) is reported here.
    Status finish(int catalog, int information);

    // How writing went so far.
    Status status() const { return file_.status(); }

 private:
    struct Object {
        int number;
        std::string body;  // of a stream the entries
        std::string data;  // none: no stream
        std::size_t parts = 0;
        MakePart make = {};
    };
    // Some objects that are packed together.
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
