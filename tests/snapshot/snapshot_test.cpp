#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "core/rich_text.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "objects/ole_gob.h"
#include "platform/values/byte_writer.h"
#include "snapshot/load_snapshot.h"
#include "snapshot/save_snapshot.h"
#include "tests/snapshot/snapshot_fixture.h"
#include "tests/support/with_values.h"

using namespace rowvane;
using namespace std::string_literals;
using testing::ElementsAre;

namespace {

constexpr std::u16string_view twoRows = uR"(
    release 9; rowvane(units=1) detail(height=20)
    table(column=(type=char(10) name=dept dbname="emp.dept") column=(type=number name=amt dbname="emp.amt"))
    data("A",2.5,null,3))";

std::string hex(std::string_view bytes) {
    std::string text;
    for (unsigned char byte : bytes) {
        text += "0123456789abcdef"[byte / 16];
        text += "0123456789abcdef"[byte % 16];
    }
    return text;
}

std::string repeated(std::string_view text, int count) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
}

}  // namespace

TEST(Snapshot, ContainsADefinitionRowsAndOriginalValues) {
    auto instance = compileReport(twoRows);
    const Held<RVStgStorage> storage = rvStgCreateInMemory();
    ASSERT_TRUE(SaveHLXToStorage(*instance, *storage, RowStates::Without));
    std::vector<std::string> names;
    for (const auto& stream : storage->streams) names.push_back(toUtf8(stream->name()));
    EXPECT_THAT(names, ElementsAre("FSInfo", "source", "object", "RSM", "data", "original_data"));
    names.clear();
    for (const auto& inner : storage->storages) names.push_back(toUtf8(inner->name()));
    EXPECT_THAT(names, ElementsAre("olestg", "rvstg", "neststg"));
    EXPECT_EQ(hex(contentOf(*storage->storages.find(u"rvstg"), u"rvlookup")), "00000000");

    EXPECT_EQ(hex(contentOf(*storage, u"FSInfo")), "84006900" + repeated("00", 128));
    const std::string data = contentOf(*storage, u"data");
    ASSERT_EQ(data.size(), 1650u);
    EXPECT_EQ(hex(data.substr(0, 12)), "444154313035000003000000");
    EXPECT_EQ(hex(data.substr(12 + 524, 6)), "1a0000001000");
    EXPECT_EQ(hex(data.substr(12 + 530, 10)), "64006500700074000000");
    EXPECT_EQ(
        hex(data.substr(12 + 3 * 530)),
        "02000000ffffffff0400000041000000080000000000000000000440ffffffffffffffff080000000000000000000840");
    EXPECT_EQ(hex(contentOf(*storage, u"original_data")),
              "44415431303500000300000002000000" + repeated("ff", 24));
}

TEST(Snapshot, RestoresAllRowsOrNone) {
    auto instance = compileReport(twoRows);
    const Held<RVStgStorage> storage = rvStgCreateInMemory();
    ASSERT_TRUE(SaveHLXToStorage(*instance, *storage, RowStates::Without));
    auto loaded = loadSnapshot(*storage, nullptr);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->table->rowCount(), 0);
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(loadData(*loaded, *storage));
        EXPECT_EQ(rowsOf(*loaded), rowsOf(*instance));
    }

    const std::string data = contentOf(*storage, u"data"), originals = contentOf(*storage, u"original_data");
    for (std::size_t size : {std::size_t{0}, std::size_t{11}, std::size_t{600}, data.size() - 1}) {
        replaceStream(*storage, u"data", data.substr(0, size));
        EXPECT_EQ(loadData(*loaded, *storage).error().code, RV_ERR_STORAGE) << size;
    }
    for (std::size_t at = 0; at + 4 <= data.size(); at += at < 1600 ? 53 : 1) {
        std::string damaged = data;
        damaged.replace(at, 4, "\xfe\xff\xff\x7f");
        replaceStream(*storage, u"data", damaged);
        (void)!loadData(*loaded, *storage);
        EXPECT_LE(loaded->table->rowCount(), 2);
    }
    replaceStream(*storage, u"data", data);
    ASSERT_TRUE(loadData(*loaded, *storage));
    replaceStream(*storage, u"original_data", originals.substr(0, 20));
    EXPECT_FALSE(loadData(*loaded, *storage));
    EXPECT_EQ(rowsOf(*loaded), rowsOf(*instance));
    auto others =
        compileReport(u"release 9; rowvane(units=1) table(column=(type=long name=a dbname=\"a\")) data(7)");
    EXPECT_FALSE(loadData(*others, *storage));
    EXPECT_EQ(rowsOf(*others), "data( 7,) ");

    ASSERT_TRUE(saveEmptyData(*storage));
    replaceStream(*storage, u"original_data", originals);
    EXPECT_TRUE(loadData(*loaded, *storage));
    EXPECT_EQ(loaded->table->rowCount(), 0);
}

TEST(Snapshot, ReturnsHiddenRowsToTheirPlaces) {
    auto instance = compileReport(uR"(
        release 9; rowvane(units=1) table(column=(type=long name=a dbname="a") filter="a = 2 or a = 5")
        data(1,2,3,4,5,6))");
    arrangeRows(*instance);
    for (const RowStates states : {RowStates::Without, RowStates::With}) {
        const Held<RVStgStorage> storage = rvStgCreateInMemory();
        ASSERT_TRUE(SaveHLXToStorage(*instance, *storage, states));
        auto loaded = loadSnapshot(*storage, nullptr);
        ASSERT_TRUE(loaded && loadData(*loaded, *storage));
        EXPECT_EQ(rowsOf(*loaded), "data( 2, 5,) ");
        ASSERT_TRUE(rvFilterSet(*loaded, u"a > 1"));
        rvFilterApply(*loaded);
        EXPECT_EQ(rowsOf(*loaded), "data( 2, 3, 4, 5, 6,) ");
    }
}

TEST(Snapshot, ReadsRowsOfOlderVersionsAndOtherMachines) {
    auto instance = compileReport(uR"(
        release 9; rowvane(units=1)
        table(column=(type=char(3) name=a dbname="a")
            column=(type=decimal(2) name=b dbname="b")
            column=(type=long name=c dbname="c")))");
    const auto column = [](ByteWriter& out, std::size_t length, std::uint32_t width, int type, int decimals) {
        for (std::size_t i = 0; i < length; ++i) out.writeByte(0);
        out.writeULong(width);
        out.writeByte(static_cast<std::uint8_t>(type));
        out.writeByte(static_cast<std::uint8_t>(decimals));
    };
    // First with texts in single bytes, short names and decimals as texts, then with the other byte order.
    for (bool isNarrow : {true, false}) {
        ByteWriter out(isNarrow ? std::endian::little : std::endian::big);
        const std::size_t name = isNarrow ? 41 : 524;
        out.writeBytes(std::as_bytes(std::span(isNarrow ? "DAT70\0\0" : "DAT105\1", 7)));
        out.writeByte(0);
        out.writeULong(4);
        column(out, name, 26, 16, 0);
        column(out, name, 4, 1, 0);
        column(out, name, 16, 10, 2);
        column(out, name, 4, 12, 0);
        out.writeULong(1);
        out.writeULong(0xFFFFFFFF);
        out.writeULong(isNarrow ? 2 : 4);
        isNarrow ? out.writeBytes(std::as_bytes(std::span("\xe4", 2))) : out.writeWideText(u"\u00E4");
        out.writeULong(isNarrow ? 5 : 16);
        if (isNarrow)
            out.writeBytes(std::as_bytes(std::span("1.25", 5)));
        else
            out.writeDecimal(shrDecimalFromText(u"1.25"));
        out.writeULong(4);
        out.writeULong(7);
        const Held<RVStgStorage> storage = rvStgCreateInMemory();
        replaceStream(*storage, u"data", {reinterpret_cast<const char*>(out.bytes().data()), out.size()});
        ASSERT_TRUE(loadData(*instance, *storage)) << isNarrow;
        EXPECT_EQ(rowsOf(*instance), "data(\"\xC3\xA4\", 1.25, 7,) ") << isNarrow;
    }
}

TEST(Snapshot, CompilesTheTextIfTheCompiledDefinitionIsInvalid) {
    auto instance = compileReport(twoRows);
    const Held<RVStgStorage> storage = rvStgCreateInMemory();
    ASSERT_TRUE(SaveHLXToStorage(*instance, *storage, RowStates::Without));
    replaceStream(*storage, u"object", "QRX1050 and so on");
    EXPECT_TRUE(loadSnapshot(*storage, nullptr));
    replaceStream(*storage, u"FSInfo", std::string("\x84\0\x63\0", 4));
    replaceStream(*storage, u"source", "release 9; rowvane(units=1) header(height=30) table()");
    std::u16string error;
    auto old = loadSnapshot(*storage, nullptr, &error);
    ASSERT_TRUE(old) << toUtf8(error);
    EXPECT_EQ(describeProperties(*old, u"rowvane.header.height"), u"30");
    replaceStream(*storage, u"source", "nonsense");
    EXPECT_FALSE(loadSnapshot(*storage, nullptr));
    EXPECT_FALSE(loadSnapshot(*rvStgCreateInMemory(), nullptr));
}

TEST(Snapshot, ContainsDocumentsAndDrawings) {
    auto instance = compileReport(uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=blob name=doc dbname="doc") column=(type=blob name=ink dbname="ink"))
        tableblob(band=detail id=1 name=d x="0" y="0" width="9" height="9" table="t" keyclause="id = 1"
            oleclass="x" clientname="y")
        inkpic(band=detail id=2 name=i x="0" y="0" width="9" height="9" table="t" keyclause="id = 1"
            backimage="p")
        ole(band=detail name=o x="0" y="0" width="9" height="9"))");
    const auto bytes = [](int value) {  // large ones are written separately
        return std::vector(static_cast<std::size_t>(value) * 3000, static_cast<std::byte>(value));
    };
    RowSet& rows = instance->table->data();
    rows.primary.push_back(rows.newRow());
    rows.storeBlob(*rows.primary[0], 1)->bytes = bytes(1);
    *rows.storeBlob(*rows.primary[0], 2) = {.bytes = bytes(2), .background = bytes(3)};
    static_cast<RVOleGob&>(*instance->findObject(u"o")).content.bytes = bytes(4);
    for (bool isNew : {true, false}) {
        rows.setMarks(*rows.primary[0], {.isNew = isNew});
        auto loaded = loadSnapshotFromMemory(saveSnapshotToMemory(*instance), nullptr);
        ASSERT_TRUE(loaded);
        const RVRowRecord& row = *loaded->table->row(0);
        const RowSet& read = loaded->table->data();
        EXPECT_EQ(read.blob(row, 1)->bytes, bytes(1));
        EXPECT_EQ(read.blob(row, 1)->changed, isNew) << "the next update has to write it";
        EXPECT_EQ(read.blob(row, 2)->bytes, bytes(2));
        EXPECT_EQ(read.blob(row, 2)->background, bytes(3));
        EXPECT_EQ(static_cast<RVOleGob&>(*loaded->findObject(u"o")).content.bytes, bytes(4));
    }
}

TEST(Snapshot, ContainsTheDocumentOfALetter) {
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("letter-" + std::to_string(getpid()) + ".rtf");
    const std::string content = "{\\rtf1\\ansi \"~\x84 {\\header\r\nTop}{\\*\\x\\bin3 }\0\x01}\\par}"s;
    std::ofstream(file) << content;
    auto instance = compileReport(withValues({file.u16string()}, uR"(
        release 10.5; rowvane(processing=7 richtext.initialfile="{}")
        table(column=(type=char(10) name=a dbname="a")) data("A", "B"))"));
    const std::string definition = toUtf8(describeProperties(*instance, u"rowvane.syntax"));
    const Held<RVStgStorage> storage = rvStgCreateInMemory();
    ASSERT_TRUE(SaveHLXToStorage(*instance, *storage, RowStates::Without));
    EXPECT_EQ(toUtf8(describeProperties(*instance, u"rowvane.syntax")), definition);
    std::filesystem::remove(file);
    auto loaded = loadSnapshot(*storage, nullptr);
    ASSERT_TRUE(loaded);
    std::string document;
    for (const char16_t unit : richTextOf(*loaded).detail) document += static_cast<char>(unit);
    EXPECT_EQ(document, content);

    // If the file no longer exists, the rows are saved nevertheless.
    auto other = compileReport(withValues({file.u16string()}, uR"(
        release 10.5; rowvane(processing=7 richtext.initialfile="{}")
        table(column=(type=char(10) name=a dbname="a")) data("A", "B"))"));
    ASSERT_TRUE(SaveHLXToStorage(*other, *storage, RowStates::Without));
    EXPECT_THAT(toUtf8(other->messageText), testing::HasSubstr(file.filename().string()));
    loaded = loadSnapshot(*storage, nullptr);
    ASSERT_TRUE(loaded && loadData(*loaded, *storage));
    EXPECT_EQ(loaded->table->rowCount(), 2);
}
