#include "core/rows/temporary_file.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <utility>

#include "platform/files.h"

namespace rowvane {

TemporaryFile TemporaryFile::create() {
    const int descriptor = openNamelessFile();
    if (descriptor < 0) return {};
    struct stat status;
    void* const mapping =
        fstat(descriptor, &status) == 0 ? mmap(nullptr, 1, PROT_NONE, MAP_SHARED, descriptor, 0) : MAP_FAILED;
    if (mapping == MAP_FAILED) {
        close(descriptor);
        return {};
    }
    TemporaryFile file;
    file.descriptor_ = descriptor;
    file.device_ = status.st_dev;
    file.inode_ = status.st_ino;
    file.mapping_ = mapping;
    return file;
}

TemporaryFile::TemporaryFile(TemporaryFile&& other) noexcept {
    *this = std::move(other);
}

TemporaryFile& TemporaryFile::operator=(TemporaryFile&& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    std::swap(device_, other.device_);
    std::swap(inode_, other.inode_);
    std::swap(mapping_, other.mapping_);
    return *this;
}

TemporaryFile::~TemporaryFile() {
    if (isOpen()) close(descriptor_);
    if (mapping_) munmap(mapping_, 1);
}

bool TemporaryFile::isOpen() const {
    struct stat status;
    return descriptor_ >= 0 && fstat(descriptor_, &status) == 0 && status.st_dev == device_ &&
           status.st_ino == inode_;
}

}  // namespace rowvane
