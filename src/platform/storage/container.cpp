/*
 * Implements the reference-counted streams and storages that host programs use, and the functions
 * that create, open and save whole trees of them. The content of a stream may lie in an opened
 * file, in a copy in memory or in the file that is being written. For a new file, each stream of
 * the root is given the place where its content will finally lie, so that it can be written there
 * early. Commit then completes the file and detaches it from the root. Memory roots refuse Commit
 * and are saved by rvStgSaveToMemory instead.
 */
#include "platform/storage/container.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <limits>
#include <memory>
#include <new>
#include <stdexcept>

#include "platform/storage/compound_file.h"
#include "platform/storage/container_file.h"
#include "platform/storage/container_image.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// The container format stores the size of a stream in 32 bits.
constexpr std::uint64_t largestStream = std::numeric_limits<std::uint32_t>::max();
constexpr std::size_t copySize = 1 << 16;

// Keeps its own copy of the bytes, so streams can read from it after the caller's buffer is gone.
class MemorySource final : public ByteSource {
 public:
    explicit MemorySource(std::span<const std::byte> bytes) : bytes_(bytes.begin(), bytes.end()) {}

    bool read(std::uint64_t position, std::span<std::byte> to) override {
        // Comparing with the remaining bytes avoids an overflow of position plus size. With 10
        // bytes, a read of 3 at position 8 fails, because only 2 are left.
        if (position > bytes_.size() || to.size() > bytes_.size() - position) return false;
        std::copy_n(bytes_.begin() + static_cast<std::ptrdiff_t>(position), to.size(), to.begin());
        return true;
    }

 private:
    const std::vector<std::byte> bytes_;
};

// Converts exceptions to result codes, because host programs call these functions.
template <typename Work>
RVStorageResult guarded(Work work) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return RV_STG_NO_MEMORY;
    } catch (const std::length_error&) {
        return RV_STG_NO_MEMORY;
    }
}

void fillElement(RVStorageElement& element, const std::u16string& name, std::uint32_t type,
                 std::uint64_t size, std::uint32_t withoutName) {
    // Bit 0 of `withoutName` leaves out the name. Otherwise the pointer refers to the element's
    // own string, so it is valid only as long as that element exists.
    element = {(withoutName & 1) != 0 ? nullptr : name.c_str(), type, size};
}

Error cannotOpen(const std::string& path, const char* reason, int code = -1) {
    return {code, fromUtf8(path + ": " + reason)};
}

// Returns the last error of the system.
Error cannotOpen(const std::string& path) {
    // Saved first, because building the message may change errno.
    const int reason = errno;
    // A missing file gets its own code, so that callers can tell it from a file that exists but
    // can't be opened.
    return cannotOpen(path, std::strerror(reason),
                      reason == ENOENT || reason == ENOTDIR ? noStorageFile : -1);
}

}  // namespace

// --- Streams

std::uint32_t RVStgStream::Release() {
    // The result of the atomic decrement is kept in a local variable, because `references_` no
    // longer exists after the deletion.
    const std::uint32_t left = --references_;
    if (left == 0) delete this;
    return left;
}

RVStorageResult RVStgStream::Read(void* buffer, std::uint32_t size, std::uint32_t* read) {
    if (!buffer) return RV_STG_INVALID_POINTER;
    // SetSize can shrink the stream below the read position. With position 100 and size 40, `left`
    // is 0 instead of wrapping around to a huge number.
    const std::uint64_t left = bytes_.size() - std::min(position_, bytes_.size());
    const std::size_t count = std::min<std::uint64_t>(size, left);
    if (read) *read = 0;
    if (!bytes_.read(position_, {static_cast<std::byte*>(buffer), count})) return RV_STG_FAILED;
    // The position moves only after a successful read, so a failed one can be repeated from the
    // same place.
    position_ += count;
    if (read) *read = static_cast<std::uint32_t>(count);
    return RV_STG_OK;
}

// Appends at the end and ignores the read position, so reading and writing the same stream don't
// disturb each other.
RVStorageResult RVStgStream::Write(const void* bytes, std::uint32_t size, std::uint32_t* written) {
    if (written) *written = 0;
    if (!bytes && size != 0) return RV_STG_INVALID_POINTER;
    // With 4294967290 bytes in the stream, 5 more are accepted and 6 are refused.
    if (size > largestStream - bytes_.size()) return RV_STG_FAILED;
    return guarded([&] {
        if (!bytes_.append({static_cast<const std::byte*>(bytes), size})) return RV_STG_FAILED;
        if (written) *written = size;
        return RV_STG_OK;
    });
}

RVStorageResult RVStgStream::SetSize(std::uint64_t size) {
    if (size > largestStream) return RV_STG_FAILED;
    return guarded([&] { return bytes_.resize(size) ? RV_STG_OK : RV_STG_FAILED; });
}

// Copies from the read position onwards but doesn't move it.
RVStorageResult RVStgStream::CopyTo(RVStream* target, std::uint64_t size, std::uint64_t* read,
                                    std::uint64_t* written) {
    if (!target) return RV_STG_INVALID_POINTER;
    // The amount is fixed before the first write. If the target is this same stream, the loop
    // therefore copies the old content and ends, although the stream grows meanwhile.
    std::uint64_t left = std::min(size, bytes_.size() - std::min(position_, bytes_.size()));
    if (read) *read = left;
    if (written) *written = 0;
    return guarded([&] {
        std::vector<std::byte> piece;
        for (std::uint64_t position = position_; left > 0; left -= piece.size(), position += piece.size()) {
            // 150000 bytes are copied as two pieces of 65536 and one of 18928.
            piece.resize(std::min<std::uint64_t>(left, copySize));
            if (!bytes_.read(position, piece)) return RV_STG_FAILED;
            std::uint32_t count = 0;
            const RVStorageResult result =
                target->Write(piece.data(), static_cast<std::uint32_t>(piece.size()), &count);
            // Counted before the result is checked, so that the caller learns how much arrived
            // even if this piece failed.
            if (written) *written += count;
            if (result != RV_STG_OK) return result;
            // A target that reports success but took fewer bytes also ends the copy, because the
            // rest of the piece would be missing.
            if (count != piece.size()) return RV_STG_FAILED;
        }
        return RV_STG_OK;
    });
}

RVStorageResult RVStgStream::Stat(RVStorageElement* element, std::uint32_t withoutName) {
    if (!element) return RV_STG_INVALID_POINTER;
    // Streams have type 2. Storages report 1, or 3 for a memory root.
    fillElement(*element, name_, 2, bytes_.size(), withoutName);
    return RV_STG_OK;
}

// --- Storages

RVStgStorage::~RVStgStorage() {
    // Must be read before the reset. Commit clears `file_`, so a temporary file that still has one
    // was never committed and is deleted.
    const bool wasCommitted = !file_;
    file_.reset();
    if (isTemporary_ && !wasCommitted) unlink(toUtf8(name_).c_str());
}

std::uint32_t RVStgStorage::Release() {
    const std::uint32_t left = --references_;
    if (left == 0) delete this;
    return left;
}

RVStorageResult RVStgStorage::CreateStream(const char16_t* name, std::uint32_t, std::uint32_t reserved1,
                                           std::uint32_t reserved2, RVStream** stream) {
    if (!stream) return RV_STG_INVALID_POINTER;
    *stream = nullptr;
    if (!name || reserved1 != 0 || reserved2 != 0) return RV_STG_INVALID_PARAMETER;
    return guarded([&] {
        // Predicts where the content will lie in the finished file: after the content of the
        // previous stream and the new stream's record head. If the previous stream has 100 bytes
        // and the new name is "ab", the place moves by 100 + 18. If the previous stream changes
        // its size later, the prediction no longer holds, and leaveWrongPlaces deals with that
        // when the file is finished.
        nextPlace_ += streams.size() == 0 ? startOfStreams(*this) : streams.last().bytes().size();
        nextPlace_ += streamHeadSize(name);
        auto made = Held<RVStgStream>::taken(new RVStgStream(name, StreamBytes(file_, nextPlace_)));
        // The list holds one reference and the caller receives another, so the stream survives if
        // either of them lets go. An existing stream with this name is dropped from the list.
        streams.add(made);
        *stream = made.release();
        return RV_STG_OK;
    });
}

RVStorageResult RVStgStorage::OpenStream(const char16_t* name, void* reserved1, std::uint32_t,
                                         std::uint32_t reserved2, RVStream** stream) {
    if (!stream) return RV_STG_INVALID_POINTER;
    *stream = nullptr;
    if (!name || reserved1 || reserved2 != 0) return RV_STG_INVALID_PARAMETER;
    Held<RVStgStream> found(streams.find(name));
    if (!found) return RV_STG_NOT_FOUND;
    // Everyone who opens this name gets the same object with one shared read position, so opening
    // it again also moves earlier users back to the start.
    found->rewind();
    *stream = found.release();
    return RV_STG_OK;
}

RVStorageResult RVStgStorage::CreateStorage(const char16_t* name, std::uint32_t, std::uint32_t, std::uint32_t,
                                            RVStorage** storage) {
    if (!storage) return RV_STG_INVALID_POINTER;
    *storage = nullptr;
    if (!name) return RV_STG_INVALID_NAME;
    // A storage at the deepest level can exist but can't have children. The readers apply the same
    // limit, so a tree built here isn't too deep to be opened again.
    if (level_ == mostStorageLevels) return RV_STG_FAILED;
    return guarded([&] {
        auto made = Held<RVStgStorage>::taken(new RVStgStorage(name, Root::None, level_ + 1));
        storages.add(made);
        *storage = made.release();
        return RV_STG_OK;
    });
}

RVStorageResult RVStgStorage::OpenStorage(const char16_t* name, RVStorage* priority, std::uint32_t,
                                          void* exclude, std::uint32_t reserved, RVStorage** storage) {
    if (!storage) return RV_STG_INVALID_POINTER;
    *storage = nullptr;
    if (!name || priority || exclude || reserved != 0) return RV_STG_INVALID_PARAMETER;
    Held<RVStgStorage> found(storages.find(name));
    if (!found) return RV_STG_NOT_FOUND;
    *storage = found.release();
    return RV_STG_OK;
}

// Searches the whole tree below this storage, including the storage itself.
bool RVStgStorage::holds(const RVStorage* other) const {
    return other == this || std::any_of(storages.begin(), storages.end(),
                                        [&](const auto& inner) { return inner->holds(other); });
}

// Merges the content into the target. If the target is of this class, elements with the same names
// are replaced and others remain.
RVStorageResult RVStgStorage::CopyTo(std::uint32_t interfaceCount, const void* interfaces, void* exclude,
                                     RVStorage* target) {
    if (interfaceCount != 0 || interfaces || exclude || !target) return RV_STG_INVALID_PARAMETER;
    // Copying into itself or into a nested storage would add elements to the lists that are being
    // walked.
    if (holds(target)) return RV_STG_FAILED;
    for (const Held<RVStgStream>& stream : streams) {
        // CreateStream of this class ignores the mode, but the target may be another
        // implementation of the interface.
        constexpr std::uint32_t createToWrite = 0x1011;
        Held<RVStream> copy;
        RVStorageResult result =
            target->CreateStream(stream->name().c_str(), createToWrite, 0, 0, copy.fill());
        // CopyTo starts at the read position, so without this a stream that was partly read would
        // lose its beginning.
        stream->rewind();
        if (result == RV_STG_OK) result = stream->CopyTo(copy.get(), largestStream, nullptr, nullptr);
        if (result != RV_STG_OK) return result;
    }
    for (const Held<RVStgStorage>& storage : storages) {
        Held<RVStorage> copy;
        RVStorageResult result = target->CreateStorage(storage->name().c_str(), 0, 0, 0, copy.fill());
        if (result == RV_STG_OK) result = storage->CopyTo(0, nullptr, nullptr, copy.get());
        if (result != RV_STG_OK) return result;
    }
    return RV_STG_OK;
}

RVStorageResult RVStgStorage::Commit(std::uint32_t) {
    if (root_ == Root::None) return RV_STG_FAILED;
    if (root_ == Root::Memory) return RV_STG_NOT_IMPLEMENTED;
    return guarded([&] {
        // A root from createStorageFile brings its file along. An opened root, or one that was
        // already committed, has none, so a new file is created under the same name and the whole
        // tree is written to it.
        if (!file_) {
            Result<OutputFile> file = OutputFile::create(toUtf8(name_));
            if (!file) {
                committed_ = file.error();
                return RV_STG_FAILED;
            }
            setFile(std::move(*file));
        }
        // Detached before it is finished, since nothing can be appended afterwards. Streams
        // created later get no file, and fileStatus answers from `committed_`.
        const auto file = std::exchange(file_, nullptr);
        const bool isWritten = file->finish(*this);
        committed_ = file->status();
        return isWritten ? RV_STG_OK : RV_STG_FAILED;
    });
}

RVStorageResult RVStgStorage::Stat(RVStorageElement* element, std::uint32_t withoutName) {
    if (!element) return RV_STG_INVALID_POINTER;
    fillElement(*element, name_, root_ == Root::Memory ? 3 : 1, 0, withoutName);
    return RV_STG_OK;
}

// --- Files and memory

Result<Held<RVStorage>> createStorageFile(std::u16string_view name) {
    std::string path = toUtf8(name);
    if (name.empty()) {
        // The root is named after the path of the temporary file, because its destructor needs
        // that path to delete the file.
        std::optional<std::string> made = makeTemporaryFile();
        if (!made) return cannotOpen("", "there can't be a temporary file");
        path = *made;
    }
    Result<OutputFile> file = OutputFile::create(path);
    if (!file) return file.error();
    auto root = Held<RVStgStorage>::taken(new RVStgStorage(fromUtf8(path), RVStgStorage::Root::File));
    root->setFile(std::move(*file));
    if (name.empty()) root->setTemporary();
    // Takes a reference of its own before `root` gives up the first one.
    return Held<RVStorage>(root.get());
}

Result<Held<RVStorage>> openStorageFile(std::u16string_view name) {
    const std::string path = toUtf8(name);
    struct stat status {};
    if (stat(path.c_str(), &status) != 0) return cannotOpen(path);
    // Don't open pipes: closing them again would interrupt the program that writes to them.
    if (!S_ISREG(status.st_mode)) return cannotOpen(path, "no file");
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return cannotOpen(path);
    // Owns the descriptor from here on, so the error returns below close it too.
    auto source = std::make_shared<FileSource>(descriptor);
    // Another file may have replaced the first one in the meantime.
    if (fstat(descriptor, &status) != 0) return cannotOpen(path);
    auto root = Held<RVStgStorage>::taken(new RVStgStorage(name, RVStgStorage::Root::File));
    // This is the size from fstat, which belongs to the file that was really opened.
    const auto size = static_cast<std::uint64_t>(status.st_size);
    std::array<std::byte, 8> start{};
    const bool isCompound = size > start.size() && source->read(0, start) && isCompoundFile(start);
    // The container reader passes `source` on to the streams, while the compound file reader opens
    // the path itself.
    if (isCompound ? !readCompoundFile(*root, path) : !readContainer(*root, source, size))
        return cannotOpen(path, "no storage, or a damaged one");
    return Held<RVStorage>(root.get());
}

Error whyNotWritten(const RVStorage& file, Error unknown) {
    // The cast requires a storage of this class; another implementation of RVStorage must not be
    // passed.
    const Status status = static_cast<const RVStgStorage&>(file).fileStatus();
    // Keeps the code of `unknown` and replaces only its text when the file has recorded an error.
    return status ? std::move(unknown) : Error{unknown.code, status.error().text};
}

Held<RVStgStorage> rvStgCreateInMemory(std::u16string_view name) {
    return Held<RVStgStorage>::taken(new RVStgStorage(name, RVStgStorage::Root::Memory));
}

std::vector<std::byte> rvStgSaveToMemory(const RVStgStorage& storage) {
    std::vector<std::byte> result;
    const bool done = storage.root() != RVStgStorage::Root::None &&
                      writeContainer(storage, nullptr, [&](std::uint64_t, std::span<const std::byte> bytes) {
                          result.insert(result.end(), bytes.begin(), bytes.end());
                          return true;
                      });
    // A failure in the middle leaves a partial image, which must not be returned.
    if (!done) result.clear();
    return result;
}

Result<Held<RVStorage>> rvStgOpenFromMemory(std::span<const std::byte> bytes) {
    // The root keeps its default name, because the reader skips over the stored one.
    Held<RVStgStorage> root = rvStgCreateInMemory();
    if (!readContainer(*root, std::make_shared<MemorySource>(bytes), bytes.size()))
        return Error{-1, u"This is no storage, or a damaged one."};
    return Held<RVStorage>(root.get());
}

}  // namespace rowvane
