#include "platform/pdf_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <memory>
#include <utility>

#include "platform/text.h"

namespace rowvane {

namespace {

constexpr std::size_t bufferSize = 1 << 16;
constexpr int compressionLevel = 4;  // a fifth smaller than the fastest, at nearly the same speed

Error fileError(int number, const std::string& path) {
    return {number, fromUtf8(path + ": " + std::strerror(number))};
}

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
    std::error_code ignored;
    const auto kind = std::filesystem::symlink_status(path, ignored).type();
    if (kind == std::filesystem::file_type::directory) return fileError(EISDIR, path);

    std::string temporaryPath;
    int flags = O_WRONLY | O_CREAT | O_CLOEXEC;
    if (kind == std::filesystem::file_type::not_found || kind == std::filesystem::file_type::regular) {
        static std::atomic<int> number = 0;
        temporaryPath = path + "." + std::to_string(getpid()) + "-" + std::to_string(++number) + ".part";
        flags |= O_EXCL;
    } else {
        flags |= O_TRUNC;
    }
    const int descriptor = open((temporaryPath.empty() ? path : temporaryPath).c_str(), flags, 0666);
    if (descriptor < 0) return fileError(errno, path);
    std::FILE* file = fdopen(descriptor, "wb");
    setvbuf(file, nullptr, _IOFBF, bufferSize);
    return std::unique_ptr<PdfFile>(new PdfFile(file, path, std::move(temporaryPath)));
}

PdfFile::PdfFile(std::FILE* file, std::string path, std::string temporaryPath)
    : file_(file), path_(std::move(path)), temporaryPath_(std::move(temporaryPath)) {
    deflateInit(&deflater_, compressionLevel);
    write("%PDF-1.6\n%\xE2\xE3\xCF\xD3\n");
}

PdfFile::~PdfFile() {
    deflateEnd(&deflater_);
    if (!file_) return;
    std::fclose(file_);
    if (!temporaryPath_.empty()) unlink(temporaryPath_.c_str());
}

int PdfFile::reserve() {
    offsets_.push_back(0);
    return static_cast<int>(offsets_.size()) - 1;
}

void PdfFile::write(std::string_view text) {
    if (std::fwrite(text.data(), 1, text.size(), file_) != text.size() && !errorNumber_) errorNumber_ = errno;
    position_ += text.size();
}

void PdfFile::beginObject(int number) {
    offsets_[static_cast<std::size_t>(number)] = position_;
    write(std::to_string(number) + " 0 obj\n");
}

void PdfFile::writeObject(int number, std::string_view body) {
    beginObject(number);
    write(body);
    write("\nendobj\n");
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
    write("<<");
    write(entries);
    write("/Filter/FlateDecode/Length " + std::to_string(compressed_.size()) + ">>stream\n");
    write(compressed_);
    write("\nendstream\nendobj\n");
}

Status PdfFile::finish(int catalog, int information) {
    const std::uint64_t directory = position_;
    const std::string count = std::to_string(offsets_.size());
    write("xref\n0 " + count + "\n0000000000 65535 f \n");
    for (std::size_t i = 1; i < offsets_.size(); ++i) {
        char entry[32];
        const int length =
            std::snprintf(entry, sizeof entry, "%010llu 00000 %c \n",
                          static_cast<unsigned long long>(offsets_[i]), offsets_[i] ? 'n' : 'f');
        write({entry, static_cast<std::size_t>(length)});
    }
    write("trailer\n<</Size " + count + "/Root " + std::to_string(catalog) + " 0 R/Info " +
          std::to_string(information) + " 0 R>>\nstartxref\n" + std::to_string(directory) + "\n%%EOF\n");

    if (std::fclose(std::exchange(file_, nullptr)) != 0 && !errorNumber_) errorNumber_ = errno;
    if (!errorNumber_ && !temporaryPath_.empty() && std::rename(temporaryPath_.c_str(), path_.c_str()) != 0)
        errorNumber_ = errno;
    if (errorNumber_ && !temporaryPath_.empty()) unlink(temporaryPath_.c_str());
    return status();
}

Status PdfFile::status() const {
    if (errorNumber_) return fileError(errorNumber_, path_);
    return ok();
}

}  // namespace rowvane
