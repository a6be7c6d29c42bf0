#include "core/attributes/stored_value.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <limits>

namespace rowvane {

namespace {

CellValue readBack(const ByteWriter& bytes, RVColumnType type, std::u16string& text,
                   const StoredForm& form = {}, std::endian order = std::endian::little) {
    ByteReader reader(bytes.bytes(), order);
    CellValue value = readStoredValue(reader, bytes.size(), type, text, form);
    EXPECT_FALSE(reader.failed());
    EXPECT_EQ(reader.remaining(), 0u);
    return value;
}

}  // namespace

TEST(StoredValue, IsReadBackUnchanged) {
    const struct {
        RVColumnType type;
        CellValue value;
        std::size_t size;
    } cases[] = {
        {RVColumnType::Char, std::u16string_view(u"\u00C4b"), 6},
        {RVColumnType::Char, std::u16string_view(u""), 2},
        {RVColumnType::Timestamp, std::u16string_view(u"0x01"), 64},
        {RVColumnType::Number, -2.5, 8},
        {RVColumnType::Real, 0.5f, 4},
        {RVColumnType::Long, -7, 4},
        {RVColumnType::ULong, 4000000000u, 4},
        {RVColumnType::Decimal, shrDecimalFromText(u"-1.25"), 16},
    };
    for (const auto& [type, value, size] : cases) {
        ByteWriter bytes;
        writeStoredValue(bytes, type, value);
        EXPECT_EQ(bytes.size(), size);
        std::u16string text;
        const CellValue back = readBack(bytes, type, text);
        ByteWriter again;
        writeStoredValue(again, type, back);
        EXPECT_EQ(back.index(), value.index()) << static_cast<int>(type);
        EXPECT_TRUE(std::ranges::equal(again.bytes(), bytes.bytes())) << static_cast<int>(type);
    }
    ByteWriter bytes(std::endian::big);
    writeStoredValue(bytes, RVColumnType::Date, shrDateTimeMake(2003, 7, 4));
    std::u16string text;
    const CellValue date = readBack(bytes, RVColumnType::Date, text, {}, std::endian::big);
    EXPECT_EQ(shrDateDaysAfter(std::get<DateTime>(date), shrDateTimeMake(2003, 7, 4)), 0);
}

TEST(StoredValue, ReadsOlderFormats) {
    ByteWriter narrow;
    narrow.writeBytes(std::as_bytes(std::span("\xe4"
                                              "b",
                                              3)));
    std::u16string text;
    EXPECT_EQ(std::get<std::u16string_view>(readBack(narrow, RVColumnType::Char, text, {.wideTexts = false})),
              u"\u00E4b");
    ByteWriter decimal;
    decimal.writeWideText(u"-12.50");
    EXPECT_EQ(std::get<Decimal>(readBack(decimal, RVColumnType::Decimal, text, {.decimalTexts = true})),
              shrDecimalFromText(u"-12.5"));
}

TEST(StoredValue, RefusesBytesThatDoNotFitItsType) {
    std::u16string text;
    const auto fails = [&](const ByteWriter& bytes, RVColumnType type) {
        ByteReader reader(bytes.bytes());
        readStoredValue(reader, bytes.size(), type, text);
        return reader.failed();
    };
    ByteWriter seven;
    for (int i = 0; i < 7; ++i) seven.writeByte(1);
    for (RVColumnType type : {RVColumnType::Number, RVColumnType::Long, RVColumnType::Decimal,
                              RVColumnType::Date, RVColumnType::Blob, RVColumnType(99)})
        EXPECT_TRUE(fails(seven, type)) << static_cast<int>(type);
    EXPECT_FALSE(fails(seven, RVColumnType::Char));
    ByteWriter date;
    date.writeDateTime({.year = 100, .month = 12, .day = 1});
    date.writeByte(0);
    EXPECT_TRUE(fails(date, RVColumnType::DateTime)) << "there is no 13th month";
    ByteWriter infinite;
    infinite.writeDouble(std::numeric_limits<double>::infinity());
    EXPECT_TRUE(isNull(readBack(infinite, RVColumnType::Number, text)));
}

}  // namespace rowvane
