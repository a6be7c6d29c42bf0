#include "platform/print/pdf_file.h"

#include <algorithm>
#include <charconv>
#include <memory>
#include <utility>

namespace rowvane {

namespace {

constexpr int compressionLevel = 4;  // a fifth smaller than the fastest, at nearly the same speed

}  // namespace

void appendNumber(std::string& text, double value) {
    char digits[64];
    value = std::clamp(value, -1e9, 1e9);
    char* end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, 5).ptr;
    while (end[-1] == '0') --end;
    if (end[-1] == '.') --end;
    text.append(digits, end);
}

Result<std::unique_ptr<PdfFile>> PdfFile::create(const std::string& path) {
    Result<OutputFile> file = OutputFile::create(path);
    if (!file) return file.error();
    return std::unique_ptr<PdfFile>(new PdfFile(std::move(*file)));
}

PdfFile::PdfFile(OutputFile file) : file_(std::move(file)) {
    deflateInit(&deflater_, compressionLevel);
    file_.write("%PDF-1.6\n%\xE2\xE3\xCF\xD3\n");
}

PdfFile::~PdfFile() {
    deflateEnd(&deflater_);
}

int PdfFile::reserve() {
    offsets_.push_back(0);
    return static_cast<int>(offsets_.size()) - 1;
}

void PdfFile::beginObject(int number) {
    offsets_[static_cast<std::size_t>(number)] = file_.position();
    file_.write(std::to_string(number) + " 0 obj\n");
}

void PdfFile::writeObject(int number, std::string_view body) {
    beginObject(number);
    file_.write(body);
    file_.write("\nendobj\n");
}

void PdfFile::writeStream(int number, std::string_view entries, std::string_view data) {
    deflateReset(&deflater_);
    compressed_.resize(deflateBound(&deflater_, data.size()));
    deflater_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    deflater_.avail_in = static_cast<uInt>(data.size());
    deflater_.next_out = reinterpret_cast<Bytef*>(compressed_.data());
    deflater_.avail_out = static_cast<uInt>(compressed_.size());
    deflate(&deflater_, Z_FINISH);
    compressed_.resize(deflater_.total_out);

    beginObject(number);
    file_.write("<<");
    file_.write(entries);
    file_.write("/Filter/FlateDecode/Length " + std::to_string(compressed_.size()) + ">>stream\n");
    file_.write(compressed_);
    file_.write("\nendstream\nendobj\n");
}

Status PdfFile::finish(int catalog, int information) {
    const std::uint64_t directory = file_.position();
    const std::string count = std::to_string(offsets_.size());
    file_.write("xref\n0 " + count + "\n0000000000 65535 f \n");
    for (std::size_t i = 1; i < offsets_.size(); ++i) {
        char entry[32];
        const int length =
            std::snprintf(entry, sizeof entry, "%010llu 00000 %c \n",
                          static_cast<unsigned long long>(offsets_[i]), offsets_[i] ? 'n' : 'f');
        file_.write({entry, static_cast<std::size_t>(length)});
    }
    file_.write("trailer\n<</Size " + count + "/Root " + std::to_string(catalog) + " 0 R/Info " +
                std::to_string(information) + " 0 R>>\nstartxref\n" + std::to_string(directory) +
                "\n%%EOF\n");

    return file_.close();
}

}  // namespace rowvane
