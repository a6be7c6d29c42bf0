#include "image/definition_image.h"

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "core/definition/describe.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "image/expression_writer.h"
#include "image/image_format.h"
#include "layout/control_setup.h"
#include "platform/files.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/source_folder.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

std::unique_ptr<RVInstance> load(const std::string& image) {
    return rvInstanceImageIn(std::as_bytes(std::span(image)), nullptr);
}

// Reads the numbers in the blocks of a stored definition.
class Blocks {
 public:
    explicit Blocks(const std::string& image) : image_(image) {
        for (std::size_t at = imageHeadSize; at < image.size(); at += 4 + length(at))
            starts_.push_back(at + 4);
    }
    std::size_t count() const { return starts_.size(); }
    std::size_t size(std::uint32_t number) const { return length(starts_.at(number - 1) - 4); }
    std::size_t place(std::uint32_t number, std::size_t offset) const {
        return starts_.at(number - 1) + offset;
    }
    template <typename Number = std::uint32_t>
    Number at(std::uint32_t number, std::size_t offset) const {
        Number value;
        std::memcpy(&value, image_.data() + place(number, offset), sizeof value);
        return value;
    }
    std::u16string text(std::uint32_t number, std::size_t offset = 0) const {
        std::u16string text((size(number) - offset) / 2 - 1, u' ');
        std::memcpy(text.data(), image_.data() + place(number, offset), 2 * text.size());
        return text;
    }

 private:
    std::uint32_t length(std::size_t at) const {
        std::uint32_t value;
        std::memcpy(&value, image_.data() + at, sizeof value);
        return value;
    }

    const std::string& image_;
    std::vector<std::size_t> starts_;
};

constexpr std::size_t tableAt = 28, headerAt = 32, detailAt = 40;

std::u16string withColumns(std::u16string_view objects) {
    return withValues({objects}, uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id")
            column=(type=char(9) name=city dbname="city") sort="city A")
        group(level=1 by=("city") header.height=9 trailer.height=9)
        {})");
}

}  // namespace

TEST(DefinitionImage, HasItsFieldsAtFixedPositions) {
    auto instance =
        compileReport(u"release 7;rowvane(units=1)table(column=(type=long name=id dbname=\"id\"))");
    const std::string image = rvInstanceImageOut(*instance);
    EXPECT_EQ(image.substr(0, 8), std::string("QRV1050\0", 8));
    EXPECT_EQ(image.substr(12, 8), std::string("\xEC\x03\0\0qrv\0", 8));
    const Blocks blocks(image);
    std::uint32_t count;
    std::memcpy(&count, image.data() + imageCountOffset, sizeof count);
    EXPECT_EQ(count, blocks.count());
    for (std::uint32_t band = 0; band < 4; ++band) EXPECT_EQ(blocks.at(1, headerAt + 4 * band), 2 + band);
    EXPECT_EQ(blocks.at(1, 164), 0x40000000U);
    EXPECT_EQ(blocks.at<std::uint16_t>(1, 270), 1);

    const std::uint32_t table = blocks.at(1, tableAt);
    EXPECT_EQ(blocks.size(table), 304U + 2 * 68);
    EXPECT_EQ(blocks.text(blocks.at(table, 304 + 68 + 12)), u"id");
    EXPECT_EQ(blocks.at<std::uint8_t>(table, 304 + 68 + 62), 12);
}

TEST(DefinitionImage, ContainsTreesAggregatesAndDependencies) {
    auto instance = compileReport(withColumns(uR"=(
        compute(name=c band=detail expression="id + sum(id for group 1) + 3 + sum(id for group 1)" x="1" y="1"
            height="9" width="9")
        column(id=1 band=detail tabsequence=10 x="1" y="1" height="9" width="9"))="));
    const std::string image = rvInstanceImageOut(*instance);
    const Blocks blocks(image);

    const std::uint32_t field = blocks.at(blocks.at(1, detailAt), 16), column = blocks.at(field, 0);
    EXPECT_EQ(blocks.size(field), 124U);
    EXPECT_EQ(blocks.at<std::uint16_t>(field, 100), 1001);
    EXPECT_EQ(blocks.size(column), 176U);
    EXPECT_EQ(blocks.at(column, 4), field);
    EXPECT_EQ(blocks.at<std::uint16_t>(column, 88), 1);
    EXPECT_EQ(blocks.at<std::uint16_t>(column, 90), 10);
    // The two objects have equal constants, so they share a font.
    EXPECT_EQ(blocks.at(field, 52), blocks.at(column, 52));
    EXPECT_EQ(blocks.at(field, 36), blocks.at(column, 36));

    // The expression is ((id + sum) + 3) + sum. Both sums are the first aggregate of their group.
    const std::uint32_t root = blocks.at(field, 72);
    EXPECT_EQ(blocks.at<std::uint16_t>(root, 0), 35);
    const std::uint32_t last = blocks.at(root, 8), sum = blocks.at(last, 8);
    EXPECT_EQ(blocks.at<std::uint16_t>(last, 0), 49);
    EXPECT_EQ(blocks.at<std::uint16_t>(sum, 0), 91);
    const std::uint32_t inner = blocks.at(blocks.at(last, 4), 4);
    EXPECT_EQ(blocks.at<std::uint16_t>(blocks.at(inner, 4), 0), 24);
    EXPECT_EQ(blocks.at(blocks.at(inner, 8), 4), blocks.at(sum, 4));
    const std::uint32_t list = blocks.at(blocks.at(1, 56), 20);
    ASSERT_EQ(blocks.size(list), 8U);
    EXPECT_EQ(blocks.at<std::uint16_t>(blocks.at(list, 4), 0), 53);

    // The objects that use the column, beginning with the newest one.
    const std::uint32_t readers = blocks.at(blocks.at(1, tableAt), 304 + 68);
    EXPECT_EQ(blocks.at(readers, 8), column);
    EXPECT_EQ(blocks.at(blocks.at(readers, 0), 8), field);
    EXPECT_EQ(blocks.at(blocks.at(readers, 0), 4), readers);
}

// Otherwise, another constant could get the same address and be mistaken for this one.
TEST(DefinitionImage, KeepsConstantsInMemoryWhileItIsWritten) {
    RVImageSaveContext blocks;
    ExpressionWriter writer(blocks);
    auto constant = std::make_shared<RVExprRoot>(RootKind::Text, u"city A");
    writer.rvImageOutExpr(constant);
    const std::weak_ptr<RVExprRoot> remembered = std::exchange(constant, nullptr);
    EXPECT_FALSE(remembered.expired());
}

TEST(DefinitionImage, IsReadBackWithTheSameSyntax) {
    std::vector<std::u16string> definitions = {
        withColumns(uR"=(
            text(name=a band=header text="~tcity" font.face="Arial" html.link="x"
                html.linkargs="a='id'|b='1'" x="1" y="1" height="9" width="9")
            compute(band=trailer.1 expression="cumsum(id for all)" x="1" y="1" height="9" width="9"))="),
        uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=decimal(2) key=yes name="Net pay" dbname="" validation="id > 0"
                    values="a~t1/b~t2/")
                column=(name=twice compute="id * 2")
                column=(type=long name=id dbname="id")
                retrieve="SELECT pay FROM emp WHERE n = :n OR n IN (:l) OR m = :n"
                arguments=(("n", string),("l", datelist)) update="emp" updatewhere=2 data.storage=disk
                filter="id < 9" sort="gone D, id A"
                crosstabdata(1)="x" insert.method.type=SP insert.method="new"
                insert.method.arguments=(("a", COLUMN=("id", ORIG, INOUT)),
                    ("b", EXPRESSION=("id + 1")),
                    ("c", UNUSED))))",
        uR"=(
            release 10.5; rowvane(processing=8 message.title="t" nouserprompt=yes) header(height=9)
            header[3](height=8 color="1~tif(1 > 2, 3, 4)")
            table(column=(type=long name=id dbname="id"))
            group(level=1 by=("id" "#1") sort="sum(id for group 1) D" newpage=yes header.height=10
                trailer.height=0)
            tree(type=1 indent=10 rtollayout=yes defaultexpandtolevel=4
                level=(treenodeiconname="x.bmp")
                level=(collapsedtreenodeicontranscolor="7"))
            sparse(names="id"))=",
        uR"(
            release 10.5; rowvane(processing=7 richtext.toolbar=yes) detail(text="Dear ~"~000you~"")
            table(column=(type=long name=id dbname="id"))
            column(id=1)
            compute(name=c expression="id")
            compute(name=d expression="c"))",
        uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=long name=id dbname="id"))
            htmlgen(pageSize="10" selfLink="p" selfLinkArgs="a='1'" pagingMethod=1)
            htmltable(border="1" styleSheet="b")
            cssgen(sessionSpecific="yes")
            xhtmlgen(browser="b")
            export.pdf(method=1)
            export.xhtml(template=(name="a" xhtml="<a/>") template=(name="b"))
            import.xml(useTemplate="a" tracefile="f"))",
        uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=long name=id dbname="id"))
            export.xml(useTemplate="a" headGroups="no" metadatatype=1
                template=(name="a" xml="<a/>" comment="")))",
    };
    for (const auto& file : std::filesystem::directory_iterator(sourceFolder() + "/examples"))
        if (file.path().extension() == ".rv")
            definitions.push_back(fromUtf8(*readFile(file.path().string())));
    ASSERT_GT(definitions.size(), 10U);
    for (const std::u16string& definition : definitions) {
        auto instance = compileReport(definition);
        for (std::endian order : {std::endian::little, std::endian::big}) {
            auto again = load(rvInstanceImageOut(*instance, order));
            ASSERT_NE(again, nullptr) << toUtf8(definition);
            EXPECT_EQ(toUtf8(describeProperties(*again, u"rowvane.syntax")),
                      toUtf8(describeProperties(*instance, u"rowvane.syntax")));
        }
    }
}

TEST(DefinitionImage, ContainsTheRowsOfItsDefinition) {
    auto instance = compileReport(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=char(10) name=a dbname="a")
            column=(type=number name=n dbname="n")
            column=(type=decimal(2) name=d dbname="d")
            column=(type=datetime name=t dbname="t")
            column=(type=blob name=b dbname="b")
            column=(type=long name=l dbname="l"))
        data("A",2.5,1.25d,2026-12-23 10:11:12,-7, null null null null 8))");
    for (std::endian order : {std::endian::little, std::endian::big}) {
        auto again = load(rvInstanceImageOut(*instance, order));
        ASSERT_NE(again, nullptr);
        EXPECT_EQ(describeProperties(*again, u"rowvane.syntax.data"),
                  describeProperties(*instance, u"rowvane.syntax.data"));
    }
}

TEST(DefinitionImage, RestoresAttributesThatFollowFromOthers) {
    const struct {
        const char16_t *definition, *request, *answer;
    } cases[] = {
        {uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=long name=id dbname="id") insert.method="m"))",
         u"rowvane.table.update", u"Stored Procedure"},
        {uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=long name=id dbname="id"))
            column(id=1 band=detail editmask.mask="#" editmask.spin=yes editmask.ddcalendar=yes x="1" y="1"
                height="9" width="9"))",
         u"id.editmask.spin id.editmask.ddcalendar", u"yes\nno"},
    };
    for (const auto& [definition, request, answer] : cases) {
        auto again = load(rvInstanceImageOut(*compileReport(definition)));
        ASSERT_NE(again, nullptr);
        EXPECT_EQ(toUtf8(describeProperties(*again, request)), toUtf8(answer));
    }
}

TEST(DefinitionImage, LimitsNumbersToTheirValidRange) {
    constexpr std::size_t copiesAt = 442, pageRangeAt = 412, heightAt = 8;
    std::string image = rvInstanceImageOut(*compileReport(withColumns({})));
    const Blocks blocks(image);
    const std::size_t copies = blocks.place(1, copiesAt), pageRange = blocks.place(1, pageRangeAt),
                      height = blocks.place(blocks.at(1, detailAt), heightAt);
    std::memset(image.data() + copies, 0, 2);
    // Old definitions contain an address here, which must be ignored.
    std::memset(image.data() + pageRange, 0x7f, 4);
    std::memset(image.data() + height, 0xff, 4);
    auto instance = load(image);
    ASSERT_NE(instance, nullptr);
    EXPECT_EQ(
        describeProperties(*instance, u"rowvane.print.copies rowvane.print.page.range rowvane.detail.height"),
        u"1\n\n0");
}

// The bytes can come from an untrusted source.
TEST(DefinitionImage, IsRefusedIfItIsDamaged) {
    auto instance = compileReport(withColumns(uR"(
        text(band=detail text="a" x="1" y="1" height="9" width="9")
        text(band=detail text="b" html.link="p" html.linkargs="a='id'" x="1" y="1" height="9" width="9"))"));
    const std::string image = rvInstanceImageOut(*instance);
    const Blocks blocks(image);
    const std::uint32_t table = blocks.at(1, tableAt), detail = blocks.at(1, detailAt),
                        first = blocks.at(detail, 16), second = blocks.at(first, 0);
    const auto changed = [&](std::size_t position, std::uint32_t value) {
        std::string bytes = image;
        std::memcpy(bytes.data() + position, &value, sizeof value);
        return bytes;
    };
    const struct {
        const char* fault;
        std::string bytes;
    } cases[] = {
        {"an older release", changed(3, 0x39343031)},
        {"more blocks than there are", changed(8, 0x7fffffff)},
        {"a block behind the end", changed(blocks.place(2, 0) - 4, 0x7fffffff)},
        {"an unknown block", changed(blocks.place(1, detailAt), 0x7fffffff)},
        {"a chain that runs back", changed(blocks.place(second, 0), first)},
        {"one record for two bands", changed(blocks.place(1, detailAt), 2)},
        {"a record of another kind", changed(blocks.place(1, tableAt), detail)},
        {"more columns than entries", changed(blocks.place(table, 234), 900)},
        {"an object of no kind", changed(blocks.place(first, 32), 77)},
        {"a text without its attribute", changed(blocks.place(first, 76), 0)},
        {"an argument without its value", changed(blocks.place(blocks.at(second, 80), 20), 0)},
        {"nothing", ""},
    };
    EXPECT_NE(load(image), nullptr);
    for (const auto& [fault, bytes] : cases) EXPECT_EQ(load(bytes), nullptr) << fault;
    for (std::size_t size = 0; size < image.size(); size += 7)
        EXPECT_EQ(load(image.substr(0, size)), nullptr);
}
