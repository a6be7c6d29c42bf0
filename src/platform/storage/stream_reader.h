#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "platform/storage/held.h"
#include "platform/values/byte_reader.h"
#include "rowvane/storage.h"

namespace rowvane {

// A source for a ByteReader that reads the remaining content of a stream, from the beginning to the end.
class StreamSource : public ByteSource {
 public:
    explicit StreamSource(RVStream& stream) : stream_(&stream) {}

    std::uint64_t size() const {
        RVStorageElement element{};
        return stream_->Stat(&element, 1) == RV_STG_OK ? element.size : 0;
    }
    bool read(std::uint64_t position, std::span<std::byte> to) override {
        std::array<std::byte, 4096> skipped;
        while (read_ < position)
            if (!readNext(
                    std::span(skipped).first(std::min<std::uint64_t>(position - read_, skipped.size()))))
                return false;
        return readNext(to);
    }

 private:
    bool readNext(std::span<std::byte> to) {
        while (!to.empty()) {
            std::uint32_t count = 0;
            const auto wanted = static_cast<std::uint32_t>(std::min<std::size_t>(to.size(), 1 << 30));
            if (stream_->Read(to.data(), wanted, &count) != RV_STG_OK || count == 0 || count > wanted)
                return false;
            to = to.subspan(count);
            read_ += count;
        }
        return true;
    }

    Held<RVStream> stream_;
    std::uint64_t read_ = 0;
};

// Reads a stream whose read position is at its start.
class StreamReader : private StreamSource, public ByteReader {
 public:
    explicit StreamReader(RVStream& stream)
        : StreamSource(stream), ByteReader(static_cast<StreamSource&>(*this), StreamSource::size()) {}
    StreamReader(const StreamReader&) = delete;
    StreamReader& operator=(const StreamReader&) = delete;
};

}  // namespace rowvane
