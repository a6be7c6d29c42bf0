#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <vector>

#include "core/rows/temporary_file.h"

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
    RVSpillFile() = default;
    // Closes the current file, and keeps its pieces. The system frees its disk space after the last piece has
    // been released. The next piece is in a new file.
    void leave();

    TemporaryFile file_;
    std::size_t size_ = 0;  // of the current file, which contains the last pieces
    std::vector<std::span<std::byte>> pieces_;
};

}  // namespace rowvane
