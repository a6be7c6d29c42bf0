#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/files.h"
#include "platform/values/byte_reader.h"

namespace rowvane {

class RVStgStorage;

// An open file. It remains readable if another file replaces it.
class FileSource final : public ByteSource {
 public:
    explicit FileSource(int descriptor) : descriptor_(descriptor) {}
    ~FileSource() override;
    FileSource(const FileSource&) = delete;
    FileSource& operator=(const FileSource&) = delete;

    bool read(std::uint64_t position, std::span<std::byte> to) override;

 private:
    const int descriptor_;
};

// The file to which a storage is written. Long streams are written to it immediately, in sequence, so that
// they don't need memory.
class ContainerFile final : public ByteSource {
 public:
    explicit ContainerFile(OutputFile file) : file_(std::move(file)) {}

    bool read(std::uint64_t position, std::span<std::byte> to) override;
    bool append(std::uint64_t position, std::span<const std::byte> bytes) override;
    // Writes the remaining data, and renames the file to its final name. Nothing can be appended afterwards.
    bool finish(RVStgStorage& root);
    // Returns the first error of the file, such as a full disk.
    Status status() const { return file_ ? file_->status() : finished_; }

 private:
    std::optional<OutputFile> file_;
    std::optional<FileSource> written_;  // for reading streams that were already written
    std::uint64_t end_ = 0;
    Status finished_ = ok();
};

}  // namespace rowvane
