#include "saveas/save_as.h"

#include <unistd.h>

#include <filesystem>

#include "core/rows/table_block.h"
#include "data/exchange/sharing.h"
#include "platform/files.h"
#include "platform/text/text.h"
#include "platform/values/datetime.h"
#include "platform/window/clipboard.h"
#include "platform/window/user_interface.h"
#include "tests/support/compile_report.h"
#include "tests/support/fake_database.h"
#include "tests/support/with_values.h"

namespace rowvane {

namespace {

namespace fs = std::filesystem;

class SaveAsTest : public testing::Test {
 protected:
    void SetUp() override { fs::create_directories(folder_); }
    void TearDown() override { fs::remove_all(folder_); }

    std::u16string path() const { return fromUtf8((folder_ / "emp").string()); }
    std::string file() const { return readFile(folder_ / "emp") ? *readFile(folder_ / "emp") : "no file"; }

    // Returns the same results as the functions for host programs.
    int save(RVInstance& instance, std::int32_t code, std::int32_t encoding = 4) {
        Result<std::int32_t> rows = saveRowsAs(instance, {path(), code, encoding});
        if (!rows) message_ = toUtf8(rows.error().text);
        return rows ? *rows : rows.error().code;
    }

    fs::path folder_ = fs::temp_directory_path() / ("rowvane-save-as-" + std::to_string(getpid()));
    std::string message_;
};

std::unique_ptr<RVInstance> compile(const std::u16string& columns, const std::u16string& data) {
    return compileReport(withValues({columns, data}, uR"(
        release 9; rowvane(units=1) detail(height=20)
        table({})
        data({}))"));
}

const std::u16string employees =
    uR"(column=(type=char(10) name=dept dbname="emp.dept") column=(type=number name=amt dbname="emp.amt"))";

std::string fromHex(std::string_view digits) {
    std::string bytes;
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2)
        bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    return bytes;
}

}  // namespace

TEST_F(SaveAsTest, WritesTabSeparatedText) {
    auto instance = compile(employees, u"\"A\",2.5,null,3");
    EXPECT_EQ(2, save(*instance, -2));
    EXPECT_EQ("dept\tamt\r\nA\t2.5\r\n\t3\r\n", file());
    EXPECT_EQ(2, save(*instance, 998));  // this format doesn't exist
    EXPECT_EQ("A\t2.5\r\n\t3\r\n", file());

    const char16_t* columns = uR"(
        column=(type=char(10) name=a dbname="a" dbalias="t.first") column=(type=datetime name=b dbname="b"))";
    instance = compile(columns, uR"("a~"b~t",2001-03-05 08:00:00:120000,"a~"b",null,"~"",null)");
    instance->table->column(2).databaseName.clear();
    EXPECT_EQ(3, save(*instance, -2));
    EXPECT_EQ("first\tcol_2\r\n\"a\"\"b\t\"\t2001-03-05 08:00:00.12\r\na\"b\t\r\n\"\"\"\"\t\r\n", file());
}

TEST_F(SaveAsTest, WritesAPlainWorksheet) {
    auto instance = compile(employees, u"\"A\",2.5,null,3");
    EXPECT_EQ(2, save(*instance, -1));
    EXPECT_EQ(fromHex("0900040002001000"
                      "000008000000030000000200"
                      "240004000000000a"
                      "04000c000000000000007a0464657074"
                      "2400040001010008"
                      "04000b000000010000007a03616d74"
                      "0400090001000000000000"
                      "0141"
                      "03000f00010001000000000000000000000440"
                      "03000f00020001000000000000000000000840"
                      "0a000000"),
              file());
}

// A format stores only the columns that it supports. If it supports none, or if a row doesn't fit, no file is
// created.
TEST_F(SaveAsTest, RefusesColumnsThatTheFormatDoesNotSupport) {
    auto pictures = compile(u"column=(type=blob name=picture dbname=\"picture\")", u"");
    for (int code : {1, 2, 3, 10, 20}) {
        EXPECT_EQ(-1, save(*pictures, code));
        EXPECT_EQ("no file", file());
    }
    auto instance = compile(employees + u" column=(type=blob name=picture dbname=\"picture\")", u"\"A\",2.5");
    EXPECT_EQ(-1, save(*instance, 3));
    EXPECT_EQ("The format doesn't support the column \"picture\".", message_);
    EXPECT_EQ(1, save(*instance, 2));

    instance = compile(employees, u"");
    RowSet& rows = instance->table->data();
    while (rows.primary.size() < 65535) rows.primary.push_back(rows.newRow());
    EXPECT_EQ(65535, save(*instance, -1));
    rows.primary.push_back(rows.newRow());
    std::string before = file();
    EXPECT_EQ(-1, save(*instance, 1));
    EXPECT_EQ("The worksheet has room for 65535 rows.", message_);
    EXPECT_EQ(before, file());

    EXPECT_EQ(-1, saveRowsAs(*instance, {u"/nowhere/emp", 3}).error().code);
}

TEST_F(SaveAsTest, QuotesTextsWithSeparators) {
    auto instance = compile(employees, uR"("a~nb",1,"a,b",2,"a~rb",3)");
    EXPECT_EQ(3, save(*instance, 3));
    EXPECT_EQ("\"a\nb\",1\r\n\"a,b\",2\r\n\"a\rb\",3\r\n", file());
}

// Some programs read each record of a workbook separately.
TEST_F(SaveAsTest, DividesNoCharactersBetweenWorkbookRecords) {
    for (std::u16string text : {u"", u"a"}) {
        for (int i = 0; i < 3000; ++i) text += u"\U0001F600";
        EXPECT_EQ(1, save(*compile(u"column=(type=char(9000) name=a dbname=\"a\")", u'"' + text + u'"'), 20));
        const std::string book = file(), continued("\x3C\0", 2);
        int records = 0;
        for (std::size_t at = 0; (at = book.find(continued, at)) != book.npos; at += 2) {
            if (book[at + 4] != 1) continue;  // two bytes for each character
            EXPECT_NE(book[at + 6] & 0xFC, 0xDC);
            ++records;
        }
        EXPECT_GT(records, 0);
    }
}

// This also applies if the connection belongs to another control.
TEST_F(SaveAsTest, WritesStatementsForTheDatabaseOfTheRows) {
    auto owner = compile(employees, u"\"A\",1");
    const auto database = std::make_shared<FakeDatabase>();
    database->features.nameQuote = u'`';
    owner->table->transaction.bound = database;
    auto other = compile(employees, u""), inner = compile(employees, u"\"A\",1");
    ASSERT_EQ(shareData(*owner, *other), 0);
    inner->parent = owner.get();
    for (RVInstance* control : {owner.get(), other.get(), inner.get()}) {
        EXPECT_EQ(1, save(*control, 10));
        EXPECT_EQ("INSERT INTO `emp` (`dept`, `amt`) VALUES ('A', 1);\r\n", file());
    }
}

TEST_F(SaveAsTest, KeepsCharactersOrFails) {
    auto instance = compile(employees, u"\"Σ\",1");
    EXPECT_EQ(-1, save(*instance, 3, 2));
    EXPECT_NE(message_.find("has no character \"Σ\""), message_.npos) << message_;
    EXPECT_EQ("no file", file());
    EXPECT_EQ(1, save(*instance, 3, 9));
    EXPECT_EQ(fromHex("feff03a3002c0031000d000a"), file());
}

// Databases would store the digits of binary data in a string as letters.
TEST_F(SaveAsTest, WritesBinaryDataAsBinaryLiterals) {
    auto instance = compile(uR"(column=(type=char(10) binaryhex=yes name=mac dbname="mac")
                                column=(type=char(10) name=code dbname="code"))",
                            uR"("0x00fF","0x00fF",null,null,"face","face","0x0","0x0")");
    EXPECT_EQ(4, save(*instance, 10));
    const std::string insert = "INSERT INTO \"emp\" (\"mac\", \"code\") VALUES ";
    EXPECT_EQ(insert + "(X'00fF', '0x00fF');\r\n" + insert + "(NULL, NULL);\r\n" + insert +
                  "('face', 'face');\r\n" + insert + "('0x0', '0x0');\r\n",
              file());
}

// Dates are written in the form of their column, and the rows don't change.
TEST_F(SaveAsTest, WritesStatements) {
    auto instance = compile(uR"(column=(type=date name=d dbname="day") column=(type=time name=t dbname="t"))",
                            u"2001-03-05,08:30:00");
    EXPECT_EQ(1, save(*instance, 10));
    EXPECT_EQ("INSERT INTO \"emp\" (\"day\", \"t\") VALUES ('2001-03-05', '08:30:00');\r\n", file());

    // Databases would misread a year with five digits, or refuse it.
    RowSet& rows = instance->table->data();
    rows.storeValue(*rows.primary[0], 1, shrDateTimeMake(12345, 6, 7));
    const std::string before = file();
    EXPECT_EQ(-1, save(*instance, 10));
    EXPECT_EQ("The column \"day\" contains a value that can't be written in SQL.", message_);
    EXPECT_EQ(before, file());
}

TEST_F(SaveAsTest, TheClipboardNeedsNoFile) {
    auto instance = compile(employees, u"\"A\",2.5");
    EXPECT_EQ(1, *saveRowsAs(*instance, {u"", -11}));
    EXPECT_EQ(u"dept\tamt\r\nA\t2.5\r\n", Clipboard::text());
}

TEST_F(SaveAsTest, AsksForAMissingFileNameAndFormat) {
    struct Chooser : UserInterface {
        std::optional<FileChoice> chooseFile(const FileRequest& request) override {
            asked = toUtf8(request.types[static_cast<std::size_t>(request.type)].description);
            const auto isOld = [](const auto& type) { return type.description == u"Dbase 2"; };
            if (std::ranges::any_of(request.types, isOld)) asked += ", or others that are old";
            for (const FileRequest::Encoding& encoding : request.encodings(request.type).all)
                asked += ", " + toUtf8(encoding.name);
            return answer;
        }
        std::string asked;
        std::optional<FileChoice> answer;
    } user;
    UserInterfaceScope presence(user);

    auto instance = compile(employees, u"\"A\",2.5");
    struct {
        std::int32_t code;
        const char* asked;
    } cases[] = {
        {0, "Text with headers, or others that are old, ANSI/DBCS, Unicode BE, Unicode LE, UTF8"},
        {-3, "CSV with headers, or others that are old, ANSI/DBCS, Unicode BE, Unicode LE, UTF8"},
        {-8, "Dbase 2, or others that are old"},
        {20, "Excel8 (97 / 2000 / XP / 2003), or others that are old"},
        {999, "Text with headers, ANSI/DBCS, Unicode BE, Unicode LE, UTF8"},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(-2, saveRowsAs(*instance, {u"", test.code}).error().code);
        EXPECT_EQ(test.asked, user.asked);
    }

    user.answer = FileChoice{.path = path(), .type = 1, .encoding = 4};
    EXPECT_EQ(1, *saveRowsAs(*instance, {u"", 999}));
    EXPECT_EQ("dept,amt\r\nA,2.5\r\n", file());

    user.asked.clear();
    instance->noUserPrompt = true;
    EXPECT_EQ(-2, saveRowsAs(*instance, {u"", 3}).error().code);
    EXPECT_EQ("", user.asked);
}

}  // namespace rowvane
