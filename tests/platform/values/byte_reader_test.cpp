#include "platform/values/byte_reader.h"

#include <gtest/gtest.h>

#include "platform/values/byte_writer.h"

namespace rowvane {

namespace {

class SlowSource final : public ByteSource {
 public:
    explicit SlowSource(std::span<const std::byte> bytes) : bytes_(bytes) {}
    bool read(std::uint64_t position, std::span<std::byte> to) override {
        if (position + to.size() > bytes_.size()) return false;
        std::copy_n(bytes_.begin() + static_cast<std::ptrdiff_t>(position), to.size(), to.begin());
        return true;
    }

 private:
    std::span<const std::byte> bytes_;
};

}  // namespace

TEST(ByteReader, ReadsWhatAWriterWroteInBothOrders) {
    for (std::endian order : {std::endian::little, std::endian::big}) {
        ByteWriter writer(order);
        for (int i = 0; i < 10'000; ++i) {
            writer.writeUShort(0x1234);
            writer.writeDouble(-2.5);
            writer.writeWideText(u"\u00C4");
        }
        writer.writeULongAt(2, 7);
        SlowSource source(writer.bytes());
        ByteReader inMemory(writer.bytes(), order), fromSource(source, writer.size(), order);
        for (ByteReader* reader : {&inMemory, &fromSource}) {
            EXPECT_EQ(reader->readUShort(), 0x1234);
            EXPECT_EQ(reader->readULong(), 7u);
            EXPECT_TRUE(reader->skip(4 + 4 + 14 * 9'000));
            EXPECT_EQ(reader->readUShort(), 0x1234);
            EXPECT_EQ(reader->readDouble(), -2.5);
            EXPECT_EQ(wideText(reader->readBytes(4)), u"\u00C4");
            EXPECT_EQ(reader->readBytes(14 * 998).size(), 14u * 998);
            EXPECT_FALSE(reader->failed());
            EXPECT_EQ(reader->readBytes(1).size(), 0u);
            EXPECT_TRUE(reader->failed());
        }
    }
}

TEST(ByteReader, ReadsNothingAfterAFailure) {
    const std::byte bytes[8]{};
    ByteReader reader(bytes);
    EXPECT_TRUE(reader.readBytes(9).empty());
    EXPECT_EQ(reader.remaining(), 0u);
    EXPECT_EQ(reader.readByte(), 0);
    EXPECT_FALSE(reader.skip(0));
}

}  // namespace rowvane
