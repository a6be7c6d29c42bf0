#include "saveas/import.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "core/definition/compile.h"
#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/row_edit.h"
#include "data/retrieve/retrieve.h"
#include "platform/settings.h"
#include "platform/text/text.h"
#include "platform/window/clipboard.h"
#include "rowvane/codes.h"
#include "saveas/save_as.h"

using namespace rowvane;

namespace {

using D = ImportSource;

std::unique_ptr<RVInstance> report() {
    auto instance = compileDefinition(
        u"release 10.5; rowvane(units=1) table(column=(type=long name=id dbname=\"id\" initial=\"7\") "
        u"column=(type=char(20) name=name dbname=\"name\") column=(type=number name=twice compute=\"id * "
        u"2\") "
        u"column=(type=char(1) name=state dbname=\"state\" values=\"Open\to/Closed\tc/None\tnull!/\") "
        u"column=(type=date name=day dbname=\"day\"))");
    instance->noUserPrompt = true;
    return instance;
}

std::string rows(RVInstance& instance) {
    return toUtf8(describeProperties(instance, u"rowvane.syntax.data"));
}

}  // namespace

TEST(Import, ReadsTextsWithSeparators) {
    const struct {
        const char16_t* text;
        std::int32_t format;
        int answer;
        const char* rows;
    } cases[] = {
        {u"\uFEFF1,\"a, \"\"b\"\"\",Open\r\n2,\"two\nlines\" dropped,Closed", D::Csv, 2,
         "data( 1,\"a, ~\"b~\"\",\"o\",null  2,\"two\nlines\",\"c\",null ) "},
        // What is empty keeps its initial value; a separator at the end makes no field.
        {u"\tx\tNone\t\n\n3\ty", D::TabSeparated, 3,
         "data( 7,\"x\",null null  7,null null null  3,\"y\",null null ) "},
        {u"1\nnumber", D::Csv, -4, "data( 1,null null null  7,null null null ) "},
    };
    for (const auto& [text, format, answer, expected] : cases) {
        auto instance = report();
        EXPECT_EQ(importRows(*instance, D{.source = text, .flags = D::Text | format}), answer);
        EXPECT_EQ(rows(*instance), expected);
    }
}

TEST(Import, TakesTheWantedPart) {
    auto instance = report();
    D part{.source = u"1,a\n2,b\n3,c",
           .flags = D::Text | D::Csv,
           .startRow = 2,
           .endRow = 2,
           .startColumn = 2,
           .targetColumn = 2};
    EXPECT_EQ(importRows(*instance, part), 1);
    EXPECT_EQ(rows(*instance), "data( 7,\"b\",null null ) ");
    part.startRow = 9;
    EXPECT_EQ(importRows(*instance, part), -3);
    part.endRow = 0;
    EXPECT_EQ(importRows(*instance, part), -1);
    for (std::int32_t flags : {0, 0x100, 0x800})
        EXPECT_EQ(importRows(*instance, D{.source = u"1,a", .flags = flags}), -3) << flags;
}

TEST(Import, RefusesAColumnBehindTheLastOne) {
    for (const std::int32_t format : {D::TabSeparated, D::Csv, D::Xml}) {
        auto instance = report();
        const char16_t* rows = format == D::Xml ? u"<a><b><c>1</c></b></a>" : u"1";
        EXPECT_EQ(importRows(*instance, D{.source = rows, .flags = D::Text | format, .targetColumn = 6}), -3);
        EXPECT_EQ(instance->table->rowCount(), 0);
    }
}

TEST(Import, ReadsXmlAsPeopleWriteItWhenItIsTold) {
    settings().set(u"intl", u"sDecimal", u",");
    settings().set(u"intl", u"sThousand", u".");
    settings().set(u"intl", u"sShortDate", u"dd.mm.yyyy");
    const char16_t* rows = u"<a><b><c>1,5</c><d>06.05.2024</d></b></a>";
    for (const char* wanted : {"1", "2"}) {
        setenv("QF_XML_IMPORT_REGIONAL", wanted, 1);
        auto instance = compileDefinition(
            u"release 10.5; rowvane(units=1) table(column=(type=number name=a "
            u"dbname=\"a\") column=(type=date name=b dbname=\"b\"))");
        instance->noUserPrompt = true;
        const bool isRead = importRows(*instance, D{.source = rows, .flags = D::Text | D::Xml}) == 1;
        EXPECT_EQ(isRead, *wanted == '1');
        if (isRead) EXPECT_EQ(::rows(*instance), "data( 1.5,2024-05-06,) ");
    }
    unsetenv("QF_XML_IMPORT_REGIONAL");
    settings().reset();
}

TEST(Import, TakesWhatPeopleCouldTypeIntoTheCells) {
    auto instance = compileDefinition(
        u"release 10.5; rowvane(units=1) table(column=(type=char(5) name=a dbname=\"a\" "
        u"values=\"One\t1/Two\t2/\")) "
        u"column(band=detail id=1 x=\"0\" y=\"0\" width=\"9\" height=\"9\" edit.codetable=yes "
        u"edit.validatecode=yes "
        u"edit.required=yes)");
    instance->noUserPrompt = true;
    EXPECT_EQ(importRows(*instance, D{.source = u"One\n2", .flags = D::Text}), 2);
    EXPECT_EQ(importRows(*instance, D{.source = u"Three", .flags = D::Text}), -4);
    EXPECT_EQ(importRows(*instance, D{.source = u"null!", .flags = D::Text}), -4);
}

// While it hears of a value that doesn't fit, the owner of the control does as it likes.
TEST(Import, EndsWhenItsRowIsGoneAndFollowsOneThatMoved) {
    const auto importTold = [](RVInstance& instance, std::function<void()> work,
                               const char16_t* text = u"7\tx\tmuch too long\n8\ty") {
        instance.owner.eventWords[0] = instance.owner.eventWords[1] = ~std::uint32_t{0};
        instance.owner.listener = [work](RVInstance& from, RVNotifyCode code) {
            constexpr std::int32_t accept = 2;
            if (code != RVNotifyCode::ItemError) return;
            work();
            from.owner.answer(accept);
        };
        return importRows(instance, D{.source = text, .flags = D::Text});
    };
    for (bool resets : {true, false}) {
        auto instance = report();
        EXPECT_EQ(importTold(*instance,
                             [&] {
                                 if (resets)
                                     rvTableReset(*instance);
                                 else
                                     rvTableDeleteRow(*instance, 1, RVBuffer::Primary);
                             }),
                  -4);
        EXPECT_EQ(instance->table->rowCount(), 0);
    }
    auto instance = report();
    EXPECT_EQ(importTold(*instance, [&] { rvTableInsertRow(*instance, 1, RVBuffer::Primary); }), 2);
    EXPECT_EQ(rows(*instance),
              "data( 7,null null null  7,\"x\",\"much too long\",null  8,\"y\",null null ) ");
    EXPECT_TRUE(instance->table->row(1)->isModified());
    EXPECT_FALSE(instance->table->row(0)->isModified());

    instance = report();
    EXPECT_EQ(importTold(
                  *instance, [&] { modifyProperties(*instance, u"destroy column day"); },
                  u"7\tx\tmuch too long\t2024-02-03\n8\ty"),
              2);
    EXPECT_TRUE(instance->table->isNull(*instance->table->row(0), 4)) << "nobody would ever see it";
}

// A file with one field of eight characters.
std::filesystem::path dbaseFile(char type, char codePageMark, std::initializer_list<const char*> records) {
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("rowvane-import-" + std::to_string(getpid()) + ".dbf");
    std::string content(32, '\0');
    content[0] = 3;
    content[8] = 65;
    content[10] = 9;
    content[29] = codePageMark;
    std::string field(32, '\0');
    field[0] = 'F';
    field[11] = type;
    field[16] = 8;
    content += field + "\r";
    for (const char* record : records) content.append(" ").append(record);
    std::ofstream(file, std::ios::binary) << content;
    return file;
}

TEST(Import, ReadsDbaseFilesInTheirCodePage) {
    constexpr std::pair<char, const char16_t*> marks[] = {{0, u"\u0081"}, {2, u"ü"}, {'\xC9', u"Ѓ"}};
    for (auto [mark, letter] : marks) {
        const std::filesystem::path file = dbaseFile('C', mark, {"M\x81ller  "});
        auto instance = compileDefinition(
            u"release 10.5; rowvane(units=1) table(column=(type=char(10) name=a dbname=\"a\"))");
        EXPECT_EQ(importRows(*instance, D{.source = file.u16string()}), 1);
        EXPECT_EQ(rows(*instance), toUtf8(u"data(\"M" + std::u16string(letter) + u"ller\",) "));
        std::filesystem::remove(file);
    }
}

TEST(Import, WritesDatesFromDbaseAsTheUserDoes) {
    const std::filesystem::path file = dbaseFile('D', 0, {"20030704", "2003    ", "        "});
    for (const char16_t* order : {u"m/d/yy", u"dd.mm.yyyy", u"yyyy-mm-dd"}) {
        settings().set(u"intl", u"sShortDate", order);
        for (const char16_t* type : {u"char(10)", u"date"}) {
            auto instance = compileDefinition(u"release 10.5; rowvane(units=1) table(column=(type=" +
                                              std::u16string(type) + u" name=a dbname=\"a\"))");
            EXPECT_EQ(importRows(*instance, D{.source = file.u16string()}), 3);
            const bool isDate = type[0] == u'd';
            const char* text = order[0] == u'm'   ? "data(\"07/04/2003\",\"01/01/2003\",null ) "
                               : order[0] == u'd' ? "data(\"04/07/2003\",\"01/01/2003\",null ) "
                                                  : "data(\"2003/07/04\",\"2003/01/01\",null ) ";
            EXPECT_EQ(rows(*instance), isDate ? "data(2003-07-04,2003-01-01,null ) " : text);
        }
    }
    settings().reset();
    std::filesystem::remove(file);
}

TEST(Import, ReadsBackWhatWasSaved) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowvane-import-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    auto saved = report();
    ASSERT_EQ(importRows(*saved, D{.source = u"1,Müller,Open\n2,b,Closed", .flags = D::Text | D::Csv}), 2);
    const struct {
        const char* file;
        std::int32_t code;
    } formats[] = {{"rows.txt", RV_SAVE_TEXT},
                   {"rows.CSV", RV_SAVE_CSV},
                   {"rows.dbf", RV_SAVE_DBASE3},
                   {"old.dbf", RV_SAVE_DBASE2}};
    for (const auto& [file, code] : formats) {
        const std::u16string path = (folder / file).u16string();
        ASSERT_TRUE(saveRowsAs(*saved, {path, code, RV_UTF8}));
        auto instance = report();
        EXPECT_EQ(importRows(*instance, D{.source = path}), 2) << file;
        EXPECT_EQ(rows(*instance), rows(*saved)) << file;
    }

    auto instance = report();
    const auto answer = [&](const char* name, const char* content) {
        if (content) std::ofstream(folder / name) << content;
        return importRows(*instance, D{.source = (folder / name).u16string()});
    };
    EXPECT_EQ(answer("none.txt", nullptr), -2);
    EXPECT_EQ(answer("none.dbf", nullptr), -5);
    EXPECT_EQ(answer("none.xml", nullptr), -11);
    EXPECT_EQ(answer("short.dbf", "\3"), -7);
    EXPECT_EQ(answer("other.dbf", "x"), -10);
    EXPECT_EQ(answer("other.doc", "x"), -8);
    EXPECT_EQ(instance->table->rowCount(), 0);
    std::filesystem::remove_all(folder);
}
