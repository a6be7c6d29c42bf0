#include "core/rows/spill_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <system_error>

namespace rowvane {

std::unique_ptr<RVSpillFile> RVSpillFile::open() {
    std::error_code error;
    std::filesystem::path folder = std::filesystem::temp_directory_path(error);
    if (error) return nullptr;
    std::string name = folder / "QFRVXXXXXX";
    int descriptor = mkostemp(name.data(), O_CLOEXEC);
    if (descriptor < 0) return nullptr;
    unlink(name.c_str());
    return std::unique_ptr<RVSpillFile>(new RVSpillFile(descriptor));
}

RVSpillFile::~RVSpillFile() {
    truncate();
    close(descriptor_);
}

std::span<std::byte> RVSpillFile::extend(std::size_t size) {
    std::size_t page = static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
    size = (size + page - 1) / page * page;
    // Room that is only promised would end the program at the first write to a full disk.
    if (posix_fallocate(descriptor_, static_cast<off_t>(size_), static_cast<off_t>(size)) != 0) return {};
    void* piece =
        mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor_, static_cast<off_t>(size_));
    if (piece == MAP_FAILED) return {};
    size_ += size;
    return pieces_.emplace_back(static_cast<std::byte*>(piece), size);
}

void RVSpillFile::truncate() {
    for (std::span<std::byte> piece : pieces_) munmap(piece.data(), piece.size());
    pieces_.clear();
    size_ = 0;
    if (ftruncate(descriptor_, 0) != 0) return;  // the room is given back when the file closes
}

}  // namespace rowvane
