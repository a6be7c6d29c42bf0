#include "data/exchange/data_blob.h"

#include <gtest/gtest.h>

using namespace rowvane;

TEST(DataBlob, StartsWithAHeaderAndGrowsInSteps) {
    RV_MI_DATA_BLOB blob;
    const std::uint8_t head[] = {0, 10, 'M', 'I', 'B', 'L', 'O', 'B', 0, 1};
    ASSERT_EQ(blob.bytes().size(), sizeof head);
    EXPECT_EQ(std::memcmp(blob.bytes().data(), head, sizeof head), 0);
    blob.writeBytes(std::vector<std::byte>(4086));
    EXPECT_EQ(blob.capacity(), 4096u);
    blob.writeByte(1);
    EXPECT_EQ(blob.capacity(), 12288u);
}

TEST(DataBlob, ReadsWhatWasWrittenAndNoMore) {
    RV_MI_DATA_BLOB blob;
    blob.writeDouble(-2.5);
    blob.writeReal(0.5f);
    blob.writeDecimal(shrDecimalFromText(u"-12.34"));
    blob.writeDateTime(shrDateTimeMake(2003, 7, 4, 10, 30, 15, 120));
    blob.writeString({});
    blob.writeString(u"");
    blob.writeString(u"\u00C4b");
    blob.writeUShort(0x1234);

    auto reader = RV_MI_DATA_BLOB_ITER::open(blob.bytes());
    EXPECT_EQ(reader.readDouble(), -2.5);
    EXPECT_EQ(reader.readReal(), 0.5f);
    EXPECT_EQ(shrDecimalToText(reader.readDecimal()), u"-12.34");
    DateTime moment = reader.readDateTime();
    EXPECT_EQ(moment.microsecond, 120u);
    EXPECT_EQ(moment.second, 15);
    EXPECT_FALSE(reader.readString());
    EXPECT_EQ(reader.readString(), u"");
    EXPECT_EQ(reader.readString(), u"\u00C4b");
    EXPECT_FALSE(reader.failed());
    EXPECT_EQ(reader.readULong(), 0u) << "two bytes are left";
    EXPECT_TRUE(reader.failed());
    EXPECT_EQ(reader.readUShort(), 0) << "nothing is read after a failure";
}

TEST(DataBlob, RefusesLengthsBeyondItsEnd) {
    for (std::uint32_t count : {5u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFEu}) {
        RV_MI_DATA_BLOB blob;
        blob.writeULong(count);
        blob.writeUShort(u'x');
        auto reader = RV_MI_DATA_BLOB_ITER::open(blob.bytes());
        EXPECT_FALSE(reader.readString());
        EXPECT_TRUE(reader.failed()) << count;
    }
    std::vector<std::byte> narrow(20);
    auto reader = RV_MI_DATA_BLOB_ITER::open(narrow);
    EXPECT_FALSE(reader.readString());
    EXPECT_TRUE(reader.failed()) << "texts of single bytes aren't read";
}
