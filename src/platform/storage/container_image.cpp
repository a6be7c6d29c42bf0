/*
 * Converts a tree of storages to the container format and back. The writer collects record heads
 * and short streams in a buffer, passes long streams on directly, and skips content that already
 * lies in the target file. The reader rebuilds the tree but only notes where the content of each
 * stream starts. The functions that calculate places must agree with the writer byte for byte,
 * because streams are put into the file before their record heads exist.
 */
#include "platform/storage/container_image.h"

#include <string>
#include <string_view>
#include <utility>

#include "platform/text/code_page.h"
#include "platform/values/byte_writer.h"

// The format: a header, a record for each stream and storage, and an end mark. The record of a storage is
// followed by the records of its streams, then by those of its storages.

namespace rowvane {

namespace {

constexpr std::u16string_view headText = u"Platform independent HLX File Format, report snapshot layout 1997";
// The text has 65 characters, so the size field is 130 for wide text and 65 for narrow text. The
// reader tells the two variants apart by this number.
constexpr std::uint32_t headSize = 2 * headText.size(), narrowHeadSize = headText.size();
constexpr std::uint32_t storageRecord = 1, streamRecord = 2, endMark = 0xE100F17E;
constexpr std::size_t pieceSize = 1 << 16;

std::uint64_t nameSize(std::u16string_view name) {
    // Two bytes for each unit and two more at the end: "ab" takes 6.
    return 2 * name.size() + 2;
}

class Writer {
 public:
    using Write = std::function<bool(std::uint64_t, std::span<const std::byte>)>;
    Writer(const ByteSource* target, const Write& write) : target_(target), write_(write) {}

    bool writeAll(const RVStgStorage& root) {
        head_.writeULong(headSize);
        for (char16_t unit : headText) head_.writeUShort(unit);
        writeStorage(root, static_cast<std::uint32_t>(root.root()));
        head_.writeULong(endMark);
        return flush();
    }

 private:
    void writeStorage(const RVStgStorage& storage, std::uint32_t kind) {
        writeName(kind, storage.name());
        // Only the storages are counted. The reader recognizes streams by their mark.
        head_.writeULong(static_cast<std::uint32_t>(storage.storages.size()));
        for (const Held<RVStgStream>& stream : storage.streams) writeStream(*stream);
        for (const Held<RVStgStorage>& inner : storage.storages) writeStorage(*inner, storageRecord);
    }
    void writeName(std::uint32_t kind, const std::u16string& name) {
        head_.writeULong(kind);
        head_.writeULong(static_cast<std::uint32_t>(nameSize(name)));
        head_.writeWideText(name);
    }
    void writeStream(const RVStgStream& stream) {
        const StreamBytes& bytes = stream.bytes();
        writeName(streamRecord, stream.name());
        head_.writeULong(static_cast<std::uint32_t>(bytes.size()));
        if (target_ && bytes.isIn(target_)) {
            // The buffered heads belong in front of the content, so they are written before the
            // position jumps over it. With the position at 400 and a stream of 100000 bytes,
            // writing goes on at 100400.
            flush();
            position_ += bytes.size();
            return;
        }
        const bool isLong = bytes.size() > pieceSize;  // short streams are buffered
        // Earlier records must reach the output before the pieces that bypass the buffer.
        if (isLong) flush();
        failed_ |= !bytes.visit([&](std::span<const std::byte> piece) {
            if (!isLong) head_.writeBytes(piece);
            return !isLong || write(piece);
        });
        if (head_.size() >= pieceSize) flush();
    }
    bool flush() {
        if (!failed_ && !write(head_.bytes())) failed_ = true;
        // Cleared after a failure too, so the buffer doesn't keep growing while the rest of the
        // tree is walked.
        head_.clear();
        return !failed_;
    }
    bool write(std::span<const std::byte> bytes) {
        // Passes on the old position and moves the stored one past these bytes.
        return write_(std::exchange(position_, position_ + bytes.size()), bytes);
    }

    const ByteSource* const target_;
    const Write& write_;
    std::uint64_t position_ = 0;
    ByteWriter head_{std::endian::little, pieceSize};
    bool failed_ = false;
};

class Reader {
 public:
    Reader(const std::shared_ptr<ByteSource>& source, std::uint64_t size)
        : source_(source), reader_(*source, size) {}

    bool readAll(RVStgStorage& root) {
        if (!readHead()) return false;
        reader_.skip(4);  // the kind of the root storage
        readName();
        const std::uint32_t mark = readContents(root, reader_.readULong());
        // The mark that ends the contents of the root must be the end mark; another record there
        // means that the counts don't match.
        return mark == endMark && !reader_.failed();
    }

 private:
    bool readHead() {
        const std::uint32_t size = reader_.readULong();
        isWide_ = size == headSize;
        if (!isWide_) return size == narrowHeadSize && reader_.skip(size);
        return wideText(reader_.readBytes(size)) == headText;
    }
    std::u16string readName() {
        const std::span<const std::byte> bytes = reader_.readBytes(reader_.readULong());
        if (isWide_) return wideText(bytes);
        const std::string_view narrow(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        return CodePage::current().decodeLossy(narrow.substr(0, narrow.find('\0')));
    }
    // Returns the mark after the contents.
    std::uint32_t readContents(RVStgStorage& storage, std::uint32_t storageCount) {
        // The mark is read ahead, because only its value shows whether another stream follows. The
        // one that doesn't belong to a stream is handed on to the loop below or to the caller.
        std::uint32_t mark = reader_.readULong();
        for (; mark == streamRecord && !reader_.failed(); mark = reader_.readULong()) {
            const std::u16string name = readName();
            const std::uint32_t size = reader_.readULong();
            const std::uint64_t start = reader_.position();
            if (!reader_.skip(size)) break;
            // If two streams have the same name, the first one is used.
            if (!storage.streams.find(name))
                storage.streams.add(Held<RVStgStream>::taken(new RVStgStream(name, {source_, start, size})));
        }
        for (; storageCount > 0 && !reader_.failed(); --storageCount) {
            const int level = storage.level() + 1;
            // This doesn't leave the loop. The nested call below returns without going deeper,
            // because both of its loops check for the failure.
            if (mark != storageRecord || level > mostStorageLevels) reader_.fail();
            auto inner =
                Held<RVStgStorage>::taken(new RVStgStorage(readName(), RVStgStorage::Root::None, level));
            mark = readContents(*inner, reader_.readULong());
            // A duplicate is dropped only after its contents were read, since the reader has to
            // get past its records.
            if (!storage.storages.find(inner->name())) storage.storages.add(std::move(inner));
        }
        return mark;
    }

    const std::shared_ptr<ByteSource>& source_;
    ByteReader reader_;
    bool isWide_ = true;
};

}  // namespace

std::uint64_t startOfStreams(const RVStgStorage& root) {
    // The size of the text, the text, the kind and name size, the name, and the storage count. For
    // a root named "ab" this is 4 + 130 + 8 + 6 + 4 = 152.
    return 4 + headSize + 8 + nameSize(root.name()) + 4;
}

std::uint64_t streamHeadSize(std::u16string_view name) {
    // The mark and name size, the name, and the content size: 18 bytes for "ab".
    return 8 + nameSize(name) + 4;
}

// Repeats the calculation of CreateStream with the final sizes. In a root named "ab", a first
// stream "ab" of 100 bytes starts at 170 and a second one "cd" at 288. If the first grew to 120
// bytes after the second was placed, the second would belong at 308.
bool leaveWrongPlaces(RVStgStorage& root, const ByteSource& target) {
    std::uint64_t place = startOfStreams(root);
    for (const Held<RVStgStream>& stream : root.streams) {
        place += streamHeadSize(stream->name());
        if (!stream->bytes().leaveWrongPlace(&target, place)) return false;
        place += stream->bytes().size();
    }
    return true;
}

bool writeContainer(const RVStgStorage& root, const ByteSource* target, const Writer::Write& write) {
    return Writer(target, write).writeAll(root);
}

bool readContainer(RVStgStorage& root, const std::shared_ptr<ByteSource>& source, std::uint64_t size) {
    return Reader(source, size).readAll(root);
}

}  // namespace rowvane
