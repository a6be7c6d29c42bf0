#pragma once

#include <zlib.h>

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files.h"
#include "platform/result.h"

namespace rowvane {

// Numbers as PDF has them: no exponent, at most five decimals, none that say nothing.
void appendNumber(std::string& text, double value);

// Writes the objects of a PDF one after the other, so that memory doesn't grow with the document. The file
// takes its name only when it is complete; one that is never finished leaves nothing behind.
class PdfFile {
 public:
    static Result<std::unique_ptr<PdfFile>> create(const std::string& path);
    ~PdfFile();
    PdfFile(const PdfFile&) = delete;

    // A number to refer to, for an object that is written later.
    int reserve();
    void writeObject(int number, std::string_view body);
    // `entries` are those of the stream's dictionary besides length and filter.
    void writeStream(int number, std::string_view entries, std::string_view data);

    // Writes the directory of objects. Everything that went wrong on the way (a full disk) is reported here.
    Status finish(int catalog, int information);

    // How writing went so far.
    Status status() const { return file_.status(); }

 private:
    explicit PdfFile(OutputFile file);
    void beginObject(int number);

    OutputFile file_;
    std::vector<std::uint64_t> offsets_{0};
    z_stream deflater_{};
    std::string compressed_;
};

}  // namespace rowvane
