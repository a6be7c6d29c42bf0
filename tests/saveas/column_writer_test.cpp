#include "saveas/column_writer.h"

#include <unistd.h>

#include <filesystem>
#include <map>

#include "platform/text/text.h"
#include "platform/window/clipboard.h"
#include "rowvane/file_formats.h"
#include "saveas/formats.h"
#include "tests/support/fake_database.h"

namespace rowvane {

namespace {

using Kind = ColumnWriter::Kind;

class ColumnWriterTest : public testing::Test {
 protected:
    void TearDown() override { std::filesystem::remove_all(folder_); }

    std::string path() const { return folder_ / "sales.out"; }

    // Writes the rows. Returns the contents of the file, or the error message.
    std::string write(std::int32_t format, std::vector<ColumnWriter::Column> columns,
                      const std::vector<CellValue>& values, bool headings = true) {
        std::filesystem::create_directories(folder_);
        std::unique_ptr<ColumnWriter> writer = saveFormat(format).makeWriter();
        EXPECT_TRUE(writer->open(
            path(), {.headings = headings, .encoding = TextEncoding::Utf8, .database = database_}));
        for (auto& column : columns) EXPECT_TRUE(writer->addColumn(std::move(column)));
        for (const CellValue& value : values)
            if (!writer->writeValue(value)) break;
        if (Status status = writer->close(); !status) return toUtf8(status.error().text);
        return format == RV_SAVE_CLIPBOARD ? toUtf8(Clipboard::text().value()) : *readFile(path());
    }

    const Database* database_ = nullptr;

    static constexpr DateTime day{.year = 126, .month = 2, .day = 9};
    static constexpr DateTime noon{.hour = 12};

    std::filesystem::path folder_ =
        std::filesystem::temp_directory_path() / ("rowvane-columns-" + std::to_string(getpid()));
};

const std::vector<ColumnWriter::Column> fruit = {
    {u"name", 10}, {u"price", 2, Kind::Decimal}, {u"day", 0, Kind::Date}};

}  // namespace

TEST_F(ColumnWriterTest, WritesTextFormats) {
    const std::vector<CellValue> values = {
        std::u16string_view(u"Kiwi \"A\",\tred"), 0.5, day, CellValue(), 100000.0, CellValue()};
    EXPECT_EQ("name,price,day\r\n\"Kiwi \"\"A\"\",\tred\",0.5,2026-03-09\r\n,100000,\r\n",
              write(RV_SAVE_CSV, fruit, values));
    EXPECT_EQ("name\tprice\tday\r\n\"Kiwi \"\"A\"\",\tred\"\t0.5\t2026-03-09\r\n\t100000\t\r\n",
              write(RV_SAVE_CLIPBOARD, fruit, values));
    EXPECT_EQ("ID;PRowvane;N;E\r\n"
              "P;PGeneral\r\nP;Pyyyy\\-mm\\-dd\r\nP;Phh:mm:ss\r\nP;Pyyyy\\-mm\\-dd\\ hh:mm:ss\r\n"
              "C;Y1;X1;K\"Kiwi \"A\",\tred\"\r\nC;Y1;X2;K0.5\r\nF;P1;FG0G;Y1;X3\r\nC;Y1;X3;K46090\r\n"
              "C;Y2;X2;K100000\r\nE\r\n",
              write(RV_SAVE_SYLK, fruit, values, false));
    EXPECT_EQ("TABLE\r\n0,1\r\n\"Rowvane\"\r\nVECTORS\r\n0,1\r\n\"\"\r\nTUPLES\r\n0,2\r\n\"\"\r\n"
              "DATA\r\n0,0\r\n\"\"\r\n"
              "-1,0\r\nBOT\r\n0,2.5\r\nV\r\n-1,0\r\nBOT\r\n1,0\r\n\"\"\r\n-1,0\r\nEOD\r\n",
              write(RV_SAVE_DIF, {{u"n", 8, Kind::Number}}, {2.5, CellValue()}, false));
}

// Many programs ignore the rest of the line after U+0000, also the closing quote of a value. Then the text on
// the next line is no longer a value.
TEST_F(ColumnWriterTest, OmitsZerosInTexts) {
    using namespace std::string_view_literals;
    const std::vector<CellValue> values = {u"Ann\0"sv, u"\0\"a, b"sv};
    const std::vector<ColumnWriter::Column> columns = {{u"a", 9}, {u"b", 9}};
    for (const auto& [format, line] : {std::pair{RV_SAVE_CSV, "\"Ann\",\"\"\"a, b\"\r\n"},
                                       {RV_SAVE_CLIPBOARD, "\"Ann\"\t\"\"\"a, b\"\r\n"},
                                       {RV_SAVE_SQL, "VALUES ('Ann', '\"a, b');\r\n"},
                                       {RV_SAVE_DBASE3, " Ann      \"a, b    \x1A"},
                                       {RV_SAVE_SYLK, "X1;K\"Ann\"\r\nC;Y1;X2;K\"\"a, b\"\r\n"},
                                       {RV_SAVE_DIF, "\"Ann\"\r\n1,0\r\n\"\"\"a, b\"\r\n"}}) {
        const std::string file = write(format, columns, values, false);
        EXPECT_NE(file.find(line), file.npos) << file;
    }
}

// Spreadsheets only support dates from 1900 to 9999. They would show others incorrectly.
TEST_F(ColumnWriterTest, WritesDatesAsTextIfSpreadsheetsDoNotSupportThem) {
    const std::string file = write(
        RV_SAVE_SYLK, {{u"day", 0, Kind::Date}},
        {shrDateTimeMake(1899, 12, 31), shrDateTimeMake(1900, 1, 1), shrDateTimeMake(12345, 6, 7)}, false);
    EXPECT_NE(file.find("K\"1899-12-31\""), file.npos);
    EXPECT_NE(file.find("K1\r\n"), file.npos);
    EXPECT_NE(file.find("K\"12345-06-07\""), file.npos);
}

// Names and texts can contain any character.
TEST_F(ColumnWriterTest, EscapesNamesAndTextsInStatements) {
    EXPECT_EQ(
        "INSERT INTO \"sales\" (\"a\"\"b\", \"day\") VALUES ('it''s', '2026-03-09');\r\n"
        "INSERT INTO \"sales\" (\"a\"\"b\", \"day\") VALUES (NULL, NULL);\r\n",
        write(RV_SAVE_SQL, {{u"a\"b", 10}, {u"day", 0, Kind::Date}},
              {std::u16string_view(u"it's"), std::u16string_view(u"2026-03-09"), CellValue(), CellValue()}));

    FakeDatabase other;
    other.features.nameQuote = u'`';
    database_ = &other;
    EXPECT_EQ("INSERT INTO `sales` (`a\"b`) VALUES (1);\r\n",
              write(RV_SAVE_SQL, {{u"a\"b", 0, Kind::Decimal}}, {1}));
}

TEST_F(ColumnWriterTest, WritesDbaseFiles) {
    std::string file = write(
        RV_SAVE_DBASE3, {{u"long_name_1", 4}, {u"long_name_2", 0, Kind::Number}, {u"day", 0, Kind::Date}},
        {std::u16string_view(u"Äh"), 1.0 / 3, day});
    constexpr std::size_t head = 32 + 3 * 32 + 1;
    ASSERT_EQ(head + 33 + 1, file.size());
    // The number of rows, and the sizes of the header and of a row.
    EXPECT_EQ(std::string("\x01\0\0\0\x81\0\x21\0", 8), file.substr(4, 8));
    EXPECT_EQ(std::string("LONG_NAME_\0C", 12), file.substr(32, 12));
    EXPECT_EQ(std::string("LONG_NAM_2\0N", 12), file.substr(64, 12));
    EXPECT_EQ(" \xC4h    0.333333333333333320260309\x1A", file.substr(head));

    // A decimal that is too long for its field keeps all digits except the last one.
    file = write(RV_SAVE_DBASE3, {{u"n", 3, Kind::Decimal}}, {shrDecimalFromText(u"123456789012345678.153")});
    EXPECT_EQ(" 123456789012345678.2\x1A", file.substr(32 + 32 + 1));

    file = write(RV_SAVE_DBASE2, {{u"day", 0, Kind::Date}}, {day, day});
    EXPECT_EQ(std::string("\x02\x02\0", 3), file.substr(0, 3));
    EXPECT_EQ(" 2026-03-09 2026-03-09\x1A", file.substr(521));
}

// Values that a format can't store are refused, and the old file remains.
TEST_F(ColumnWriterTest, TruncatesNothing) {
    const std::u16string text(300, u'x');
    std::string before = write(RV_SAVE_CSV, {{u"n", 0, Kind::Number}}, {1.0});
    const std::vector<ColumnWriter::Column> column = {{u"text", 300}};
    for (std::int32_t format : {RV_SAVE_WKS, RV_SAVE_WK1, RV_SAVE_DBASE2, RV_SAVE_DBASE3, RV_SAVE_EXCEL5}) {
        std::string answer = write(format, column, {std::u16string_view(text)});
        EXPECT_NE(answer.find(" long"), answer.npos) << answer;
        EXPECT_EQ(before, *readFile(path()));
    }
    EXPECT_NE(write(RV_SAVE_DBASE3, {{u"n", 0, Kind::Number}}, {1e30}).find("too long"), std::string::npos);
}

// Reads the records of the worksheet after the header of the compound file.
TEST_F(ColumnWriterTest, WritesWorksheetCells) {
    const std::u16string text(20000, u'ß');  // continues in further records
    for (std::int32_t format : {RV_SAVE_EXCEL5, RV_SAVE_EXCEL8, RV_SAVE_WK1}) {
        bool is97 = format == RV_SAVE_EXCEL8;
        std::u16string_view first = is97 ? std::u16string_view(text) : u"ß";
        std::string file = write(format, fruit, {first, 2.5, day, CellValue(), CellValue(), day});
        std::size_t at = format == RV_SAVE_WK1 ? 0 : 512;
        auto word = [&](std::size_t place) {
            return static_cast<unsigned char>(file[place]) | static_cast<unsigned char>(file[place + 1]) << 8;
        };
        std::map<int, int> records;
        int ends = format == RV_SAVE_WK1 ? 1 : 2;
        while (ends > 0 && at + 4 <= file.size()) {
            ++records[word(at)];
            if (word(at) == (format == RV_SAVE_WK1 ? 1 : 10)) --ends;
            at += 4 + static_cast<std::size_t>(word(at + 2));
        }
        EXPECT_EQ(0, ends);
        int texts = format == RV_SAVE_WK1 ? 15 : is97 ? 0xFD : 0x204;
        EXPECT_EQ(4, records[texts]);
        EXPECT_EQ(3, records[format == RV_SAVE_WK1 ? 14 : 0x203]);
        EXPECT_EQ(is97 ? 4 : 0, records[0x3C]);
    }
}

TEST_F(ColumnWriterTest, ShowsDecimalsInWorksheets) {
    const std::string file = write(RV_SAVE_EXCEL8, {{u"price", 2, Kind::Decimal}}, {2.5});
    const std::string_view number("\x03\x02\x0E\0\1\0\0\0", 8);  // the format follows
    const std::size_t at = file.find(number);
    ASSERT_NE(at, file.npos);
    EXPECT_EQ(file[at + number.size()], 21);  // "0.00"
}

// Numbers in worksheets have 15 digits.
TEST_F(ColumnWriterTest, LongKeysAreTextsInWorksheets) {
    const std::string key = "4111111111111111";
    for (std::int32_t format : {RV_SAVE_EXCEL, RV_SAVE_EXCEL5, RV_SAVE_WK1}) {
        const std::string file = write(format, {{u"id", 0, Kind::Decimal}},
                                       {shrDecimalFromText(fromUtf8(key)), shrDecimalFromText(u"123456")});
        EXPECT_NE(file.find(key), file.npos) << format;
        EXPECT_EQ(file.find("123456"), file.npos) << format;
    }
}

// Many rows are written by several threads. The result must be the same.
TEST_F(ColumnWriterTest, WritesManyRowsInTheSameWayAsFew) {
    constexpr std::size_t rows = 20'000;
    const std::u16string_view texts[] = {u"Kiwi", u"\"A\", red", std::u16string_view(u"Äpfel\0", 6)};
    const auto cell = [&](std::size_t row, std::size_t column) -> CellValue {
        if (column == 0) return texts[row % 3];
        return column == 1 ? CellValue(static_cast<double>(row) / 4) : CellValue(day);
    };
    std::vector<CellValue> values;
    for (std::size_t row = 0; row < rows; ++row)
        for (std::size_t column = 0; column < 3; ++column) values.push_back(cell(row, column));
    for (TextEncoding encoding : {TextEncoding::Utf8, TextEncoding::Utf16LittleEndian}) {
        std::string files[2];
        for (bool atOnce : {false, true}) {
            std::filesystem::create_directories(folder_);
            auto writer = saveFormat(RV_SAVE_CSV).makeWriter();
            ASSERT_TRUE(writer->open(path(), {.headings = true, .encoding = encoding}));
            for (const auto& column : fruit) ASSERT_TRUE(writer->addColumn(column));
            if (atOnce) {
                ASSERT_TRUE(writer->writeRows(rows, cell));
            }
            for (std::size_t i = 0; !atOnce && i < values.size(); ++i)
                ASSERT_TRUE(writer->writeValue(values[i]));
            ASSERT_TRUE(writer->close());
            files[atOnce] = *readFile(path());
        }
        EXPECT_TRUE(files[0] == files[1]) << files[0].size() << " and " << files[1].size() << " bytes";
    }
}

TEST_F(ColumnWriterTest, RefusesIncompleteRows) {
    EXPECT_EQ("The last row isn't complete.", write(RV_SAVE_CSV, fruit, {noon}));
    EXPECT_FALSE(std::filesystem::exists(path()));
}

}  // namespace rowvane
