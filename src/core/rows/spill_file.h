#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <vector>

namespace rowvane {

// A temporary file that contains rows. Its pieces are mapped into memory, so that code reads the rows as
// usual, and the system writes those that aren't used to the disk. The file has no name, so other programs
// can't open it, and it is deleted even after a crash.
class RVSpillFile {
 public:
    // Returns null if no file can be created.
    static std::unique_ptr<RVSpillFile> open();
    ~RVSpillFile();
    RVSpillFile(const RVSpillFile&) = delete;
    RVSpillFile& operator=(const RVSpillFile&) = delete;

    // Appends a piece and reserves its disk space. Returns an empty span if the disk is full.
    std::span<std::byte> extend(std::size_t size);
    // Releases all pieces and their disk space.
    void truncate();

 private:
    explicit RVSpillFile(int descriptor) : descriptor_(descriptor) {}

    int descriptor_;
    std::size_t size_ = 0;
    std::vector<std::span<std::byte>> pieces_;
};

}  // namespace rowvane
