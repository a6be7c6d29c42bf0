/*
 * Gives streams access to the bytes of an opened file and of a file that is still being written.
 * Long content is appended early at places chosen by the storage, which leaves gaps for the record
 * heads. Finishing fills these gaps, cuts the file to its size and closes it.
 */
#include "platform/storage/container_file.h"

#include <unistd.h>

#include <cerrno>

#include "platform/storage/container_image.h"

namespace rowvane {

FileSource::~FileSource() {
    ::close(descriptor_);
}

bool FileSource::read(std::uint64_t position, std::span<std::byte> to) {
    while (!to.empty()) {
        const ssize_t count = pread(descriptor_, to.data(), to.size(), static_cast<off_t>(position));
        // A read may be interrupted or return only a part, so the loop continues until `to` is
        // full. The end of the file counts as a failure.
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        to = to.subspan(static_cast<std::size_t>(count));
        position += static_cast<std::uint64_t>(count);
    }
    return true;
}

bool ContainerFile::read(std::uint64_t position, std::span<std::byte> to) {
    return to.empty() || (written_ && written_->read(position, to));
}

bool ContainerFile::append(std::uint64_t position, std::span<const std::byte> bytes) {
    // Gaps are allowed, but going back over content that was already written is not.
    if (!file_ || position < end_) return false;
    if (!written_) {
        const int descriptor = file_->openToRead();
        if (descriptor < 0) return false;
        written_.emplace(descriptor);
    }
    if (!file_->writeAt(position, {reinterpret_cast<const char*>(bytes.data()), bytes.size()})) return false;
    end_ = position + bytes.size();
    return true;
}

bool ContainerFile::finish(RVStgStorage& root) {
    // Must come first, because the writer skips content that is already in the file and relies on
    // its place.
    if (!leaveWrongPlaces(root, *this)) return false;
    std::uint64_t size = 0;
    const bool written =
        writeContainer(root, this, [&](std::uint64_t position, std::span<const std::byte> bytes) {
            size = position + bytes.size();
            return file_->writeAt(position, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        });
    // The file may be longer than the container if a stream was moved into memory.
    const bool done = written && file_->cut(size) && file_->close();
    // Saved before the file is dropped, for later calls of `status`. `written_` stays open, so
    // streams can still be read.
    finished_ = file_->status();
    file_.reset();
    return done;
}

}  // namespace rowvane
