#include "core/rows/spill_file.h"

#include <fcntl.h>
#include <pthread.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <mutex>
#include <set>
#include <utility>

#include "platform/files.h"

namespace rowvane {

namespace {

// Files that several sets of rows share. Nested reports can have thousands of small sets, and the number of
// open files is limited. A file is mapped as a whole, and released with its last piece.
class CommonFiles {
 public:
    // Returns false if no file can be created.
    bool isReady() { return hasRoom(1); }
    std::span<std::byte> extend(std::size_t size);
    // Returns false if the piece belongs to another file.
    bool release(std::span<std::byte> piece);
    // Called before the process forks.
    void leave();

 private:
    bool hasRoom(std::size_t size);
    struct File {
        TemporaryFile file;
        std::span<std::byte> room;
        std::size_t used = 0, pieces = 0;
    };
    std::vector<File> files_;  // only the last one has free space
};

// All files of the process. The mutex is locked while the process forks, so that no other thread changes
// them.
struct OpenFiles {
    std::mutex lock;
    std::set<RVSpillFile*> all;
    CommonFiles common;
};
OpenFiles& openFiles() {
    // Never destroyed, because rows can be released while the process exits.
    static OpenFiles& files = *new OpenFiles;
    return files;
}

// Maps a piece of a file after reserving its disk space. Without the reservation, the process would crash
// when it writes to a full disk. Returns an empty span if this fails.
std::span<std::byte> mapPiece(const TemporaryFile& file, std::size_t at, std::size_t size) {
    const auto start = static_cast<off_t>(at);
    if (!isFileSizeAllowed(at + size)) return {};
    if (posix_fallocate(file.descriptor(), start, static_cast<off_t>(size)) != 0) return {};
    void* piece = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file.descriptor(), start);
    if (piece == MAP_FAILED) return {};
    return {static_cast<std::byte*>(piece), size};
}

// Separates a piece from its file, so that a forked process doesn't see later changes. Both processes can
// still read the existing content.
void makePrivate(std::span<std::byte> piece, const TemporaryFile& file, std::size_t at) {
    if (file.isOpen()) {
        mmap(piece.data(), piece.size(), PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_FIXED, file.descriptor(),
             static_cast<off_t>(at));
        return;
    }
    // The host program has closed the file. Copy the piece to another one.
    const TemporaryFile other = TemporaryFile::create();
    const std::span<std::byte> copy = mapPiece(other, 0, piece.size());
    if (copy.empty()) return;
    std::ranges::copy(piece, copy.data());
    munmap(copy.data(), copy.size());
    makePrivate(piece, other, 0);
}

bool CommonFiles::hasRoom(std::size_t size) {
    constexpr std::size_t smallest = 256 << 10, largest = 64 << 20;
    const File* last = files_.empty() ? nullptr : &files_.back();
    if (last && last->file.descriptor() >= 0 && last->room.size() - last->used >= size) return true;
    TemporaryFile file = TemporaryFile::create();
    const std::span<std::byte> room =
        mapPiece(file, 0, std::clamp(last ? 2 * last->room.size() : 0, smallest, largest));
    if (room.empty()) return false;
    files_.push_back({std::move(file), room});
    return true;
}

std::span<std::byte> CommonFiles::extend(std::size_t size) {
    constexpr std::size_t alignment = alignof(std::max_align_t);
    size = (size + alignment - 1) / alignment * alignment;
    if (!hasRoom(size)) return {};
    File& file = files_.back();
    ++file.pieces;
    return file.room.subspan(std::exchange(file.used, file.used + size), size);
}

bool CommonFiles::release(std::span<std::byte> piece) {
    const auto file = std::ranges::find_if(files_, [&](const File& each) {
        return piece.data() >= each.room.data() && piece.data() < each.room.data() + each.room.size();
    });
    if (file == files_.end()) return false;
    if (--file->pieces > 0) return true;
    munmap(file->room.data(), file->room.size());
    files_.erase(file);
    return true;
}

void CommonFiles::leave() {
    for (File& file : files_) {
        if (file.file.descriptor() < 0) continue;
        makePrivate(file.room, file.file, 0);
        file.file = {};
    }
}

}  // namespace

std::unique_ptr<RVSpillFile> RVSpillFile::open() {
    {  // small sets use the common files
        const std::lock_guard guard(openFiles().lock);
        if (!openFiles().common.isReady()) return nullptr;
    }
    // After a fork, each process has its own copy of the rows, like ordinary memory: changes are no longer
    // written to the file, which both processes still read.
    [[maybe_unused]] static const int listens = pthread_atfork(
        [] {
            openFiles().lock.lock();
            for (RVSpillFile* file : openFiles().all) file->leave();
            openFiles().common.leave();
        },
        [] { openFiles().lock.unlock(); }, [] { openFiles().lock.unlock(); });
    std::unique_ptr<RVSpillFile> file(new RVSpillFile);
    const std::lock_guard guard(openFiles().lock);
    openFiles().all.insert(file.get());
    return file;
}

RVSpillFile::~RVSpillFile() {
    truncate();
    const std::lock_guard guard(openFiles().lock);
    openFiles().all.erase(this);
}

std::span<std::byte> RVSpillFile::extend(std::size_t size) {
    constexpr std::size_t mostInCommon = 16 << 10;
    const std::lock_guard guard(openFiles().lock);
    std::span<std::byte> piece;
    if (file_.descriptor() < 0 && size <= mostInCommon) {
        piece = openFiles().common.extend(size);
    } else {
        const auto page = static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
        size = (size + page - 1) / page * page;
        if (!file_.isOpen()) {
            leave();
            file_ = TemporaryFile::create();
        }
        piece = mapPiece(file_, size_, size);
        size_ += piece.size();
    }
    return piece.empty() ? piece : pieces_.emplace_back(piece);
}

void RVSpillFile::truncate() {
    const std::lock_guard guard(openFiles().lock);
    for (std::span<std::byte> piece : pieces_)
        if (!openFiles().common.release(piece)) munmap(piece.data(), piece.size());
    pieces_.clear();
    file_ = {};
    size_ = 0;
}

void RVSpillFile::leave() {
    for (auto piece = pieces_.rbegin(); size_ > 0; ++piece) {
        size_ -= piece->size();
        makePrivate(*piece, file_, size_);
    }
    file_ = {};
}

}  // namespace rowvane
