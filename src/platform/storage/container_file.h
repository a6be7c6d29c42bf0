#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/files.h"
#include "platform/values/byte_reader.h"

namespace rowvane {

class RVStgStorage;

// A file that stays open, also when another one takes its name.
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

// The file that a container becomes. Long streams go there while they grow, each behind those before it, so
// that they never lie in memory as a whole.
class ContainerFile final : public ByteSource {
 public:
    explicit ContainerFile(OutputFile file) : file_(std::move(file)) {}

    bool read(std::uint64_t position, std::span<std::byte> to) override;
    bool append(std::uint64_t position, std::span<const std::byte> bytes) override;
    // Writes the rest around them, and gives the file its name. Nothing can be added from then on.
    bool finish(RVStgStorage& root);
    // What went wrong with the file, such as a full disk.
    Status status() const { return file_ ? file_->status() : finished_; }

 private:
    std::optional<OutputFile> file_;
    std::optional<FileSource> written_;  // for those who read a stream again
    std::uint64_t end_ = 0;
    Status finished_ = ok();
};

}  // namespace rowvane
