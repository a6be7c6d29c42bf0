#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <vector>

namespace rowvane {

// A temporary file that holds rows in place of memory. Its pieces are mapped, so that rows are read there as
// anywhere else, and the system writes to disk what hasn't been used for long. Nobody else can open the file,
// and it goes away with its owner, even after a crash.
class RVSpillFile {
 public:
    // Null when no file can be made.
    static std::unique_ptr<RVSpillFile> open();
    ~RVSpillFile();
    RVSpillFile(const RVSpillFile&) = delete;
    RVSpillFile& operator=(const RVSpillFile&) = delete;

    // A new piece at the end, with its room on the disk reserved. Empty when the disk is full.
    std::span<std::byte> extend(std::size_t size);
    // Gives back all pieces and their room.
    void truncate();

 private:
    explicit RVSpillFile(int descriptor) : descriptor_(descriptor) {}

    int descriptor_;
    std::size_t size_ = 0;
    std::vector<std::span<std::byte>> pieces_;
};

}  // namespace rowvane
