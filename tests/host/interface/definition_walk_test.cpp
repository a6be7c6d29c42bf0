/*
 * Reads compiled definitions through a walker, and checks expressions, statements and report
 * libraries without a running report. A walk begins with rvInfoBegin, moves through the bands, and
 * within the current band through the objects, whose attributes are copied into a record for their
 * kind. Attributes are mostly texts, and one that is missing is null. The walker belongs to the
 * caller and ends with rvInfoEnd, but it depends on the control and stops answering when that is
 * freed.
 */
#include "rowvane/definition_walk.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

namespace {

// One deleter with an overload for each handle, so both pointer types release what they own. A
// walker declared after its control is destroyed before it.
struct End {
    void operator()(RVControl* control) const { rvFree(control); }
    void operator()(RVInfoWalker* walker) const { rvInfoEnd(walker); }
};
using Control = std::unique_ptr<RVControl, End>;
using Walker = std::unique_ptr<RVInfoWalker, End>;

// The columns cover cases that are read differently: a length, decimals with update and key flags,
// a blob, and a plain number. The ids 1 to 4 follow this order.
constexpr const char16_t* columns = uR"(
    table(column=(type=char(9) name=region dbname="sale.region" validation="region <> 'X'")
        column=(type=decimal(2) name=amount dbname="amount" update=yes key=yes)
        column=(type=blob name=photo dbname="photo")
        column=(type=long name=last dbname="last")
        retrieve="SELECT region, amount, photo, last FROM sale WHERE last > :least"
        arguments=(("least", number)) sort="region A, amount D" filter="amount > 1" updatetable="sale"))";

// Compiles a report with these columns and further statements.
Control compile(const std::u16string& statements) {
    return Control(compileControl(withValues({columns, statements}, uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        {}
        {})")));
}

// Shows null as a dash, so a missing attribute can be told from an empty one.
std::u16string textOf(const char16_t* text) {
    return text ? text : u"-";
}
// For texts that the caller has to release; textOf is for those that stay with the walker.
std::u16string taken(char16_t* text) {
    std::u16string copy = textOf(text);
    rvStgFree(nullptr, text);
    return copy;
}

// Reads the first object of a band. The walk starts again at the top in each call, so the bands
// can be asked for in any order, and the walker is left in the band that was found.
template <typename Record>
Record only(RVInfoWalker* walker, int32_t region,
            int32_t (*read)(RVInfoWalker*, const RVInfoObject*, Record*)) {
    RVInfoRegion band;
    // The object functions refer to the band that the walker has reached, so the loop stops on it.
    for (auto more = rvInfoRegionFirst(walker, &band); more && band.kind != region;)
        more = rvInfoRegionNext(walker, &band);
    Record record;
    // Fails if the band is empty or its first object has another kind than the reader expects.
    EXPECT_EQ(read(walker, rvInfoGetFirstObject(walker), &record), 1);
    return record;
}

}  // namespace

TEST(DefinitionWalk, VisitsTheBandsFromTopToBottom) {
    const Control control = compile(uR"(
        group(level=1 by=("region") header.height=20 trailer.height=5 newpage=yes)
        group(level=2 by=("region", "last") header.height=21 trailer.height=6)
        text(band=foreground text="Draft" x="0" y="0" width="9" height="9"))");
    const Walker walker(rvInfoBegin(control.get()));
    std::vector<int32_t> kinds, indexes, heights;
    RVInfoRegion band;
    for (auto more = rvInfoRegionFirst(walker.get(), &band); more;
         more = rvInfoRegionNext(walker.get(), &band)) {
        kinds.push_back(band.kind);
        indexes.push_back(band.index);
        heights.push_back(band.height);
        // The second group is defined by two columns, and both must be returned.
        if (band.kind == RV_REGION_GROUP_HEADER && band.index == 2) {
            ASSERT_EQ(band.byCount, 2);
            EXPECT_EQ(textOf(band.by[1]), u"last");
        }
    }
    EXPECT_EQ(kinds, (std::vector<int32_t>{1, 5, 5, 2, 6, 6, 3, 4, 8}));
    // The trailers are numbered from top to bottom, not by level. The inner group closes first, so
    // its trailer of height 6 has index 1, and that of the outer group, height 5, has index 2.
    EXPECT_EQ(indexes, (std::vector<int32_t>{0, 1, 2, 0, 1, 2, 0, 0, 0}));
    // Compares the heights from the first group header to the last trailer, which are those given
    // in the definition.
    EXPECT_EQ((std::vector<int32_t>(heights.begin() + 1, heights.begin() + 6)),
              (std::vector<int32_t>{20, 21, 20, 6, 5}));
}

TEST(DefinitionWalk, ReturnsTheAttributesOfEachObject) {
    const Control control = compile(uR"=(
        text(name=title band=header text="Sales" x="1" y="2" width="30" height="4" font.height="-9"
            color="0~tif(amount > 1, 255, 0)" slideup=directlyabove height.autosize=yes)
        column(name=place band=detail id=1 x="5" y="0" width="90" height="18" edit.limit=7 edit.format="@@")
        compute(band=summary expression="sum(amount)" x="0" y="0" width="9" height="9")
        graph(band=footer series="region" category="last" values="sum(amount for graph)" graphtype="7" x="0"
            y="0" width="90" height="90" title.dispattr.font.height="-12" values.label="EUR" range=0))=");
    const Walker walker(rvInfoBegin(control.get()));

    const RVInfoText title = only(walker.get(), RV_REGION_HEADER, rvInfoText);
    EXPECT_EQ(textOf(title.name), u"title");
    // The definition doesn't set visible, so the record has null here and not a default text.
    EXPECT_EQ(textOf(title.visible), u"-");
    EXPECT_EQ(textOf(title.width), u"30");
    EXPECT_EQ(textOf(title.font.height), u"-9");
    // An attribute with an expression is returned whole, with the fixed value first, then a tab,
    // then the expression.
    EXPECT_EQ(textOf(title.color), u"0\tif(amount > 1, 255, 0)");
    // The one attribute slideup is split into a flag for each of its words.
    EXPECT_EQ(title.slideup.allabove, 0);
    EXPECT_EQ(title.slideup.directlyabove, 1);
    EXPECT_EQ(title.height_autosize, 1);

    const RVInfoColumnObject place = only(walker.get(), RV_REGION_DETAIL, rvInfoColumn);
    EXPECT_EQ(place.id, 1);
    EXPECT_EQ(place.tabsequence, 10);  // the default value
    EXPECT_EQ(place.row_in_detail, 1);
    EXPECT_EQ(place.limit, 7);
    EXPECT_EQ(textOf(place.edit.format), u"@@");
    EXPECT_EQ(textOf(place.editmask.mask), u"-");

    // The sum has the type of the column it adds up, a decimal.
    EXPECT_EQ(only(walker.get(), RV_REGION_SUMMARY, rvInfoCompute).valueType, RV_DECIMAL);

    const RVInfoGraph graph = only(walker.get(), RV_REGION_FOOTER, rvInfoGraph);
    EXPECT_EQ(textOf(graph.title_dispattr.font.height), u"-12");
    EXPECT_EQ(textOf(graph.valuesAxis.label), u"EUR");
    // The types come from the columns behind the expressions: region is text, and last is a
    // number.
    EXPECT_EQ(graph.seriesType, RV_TEXT);
    EXPECT_EQ(graph.categoryType, RV_NUMBER);

    // An object of another kind is refused, and so is one of a walk that has ended.
    RVInfoObject* object = rvInfoGetFirstObject(walker.get());
    RVInfoLine line;
    // The walker still stands in the footer, so this object is the graph, and reading it as a line
    // fails.
    EXPECT_EQ(rvInfoLine(walker.get(), object, &line), 0);
    rvStgFree(nullptr, rvModify(control.get(), u"destroy title"));
    // The texts of a record stay readable after its object has been destroyed.
    EXPECT_EQ(textOf(title.color), u"0\tif(amount > 1, 255, 0)");
    rvFree(control.get());
    EXPECT_EQ(rvInfoGetObjectType(walker.get(), object), -1);
    EXPECT_EQ(rvInfoGetNextObject(walker.get()), nullptr);
}

// Each record contains the attributes that its members are named after.
TEST(DefinitionWalk, ReadsEveryKindOfObject) {
    const Control control = compile(uR"(
        bitmap(band=detail filename="a.png" invert="1" x="1" y="2" width="3" height="4")
        ellipse(band=detail pen.width="2" x="1" y="2" width="3" height="4")
        rectangle(band=detail brush.hatch="6" x="1" y="2" width="3" height="4")
        roundrectangle(band=detail ellipseheight="5" ellipsewidth="6" x="1" y="2" width="3" height="4")
        line(band=detail x1="1" y1="2" x2="3" y2="4")
        report(band=detail dataobject="inner" nest_arguments=(("region"), ("last")) x="1" y="2" width="3"
            height="4")
        button(band=detail text="Go" action="5" x="1" y="2" width="3" height="4")
        groupbox(band=detail text="Box" x="1" y="2" width="3" height="4")
        tableblob(band=detail id=3 table="sale" keyclause="last = :last" oleclass="Picture"
            clientname="'photo'" x="1" y="2" width="3" height="4")
        inkpic(band=detail id=3 table="sale" keyclause="last = :last" backimage="b" ink.width=7 x="1" y="2"
            width="3" height="4"))");
    const Walker walker(rvInfoBegin(control.get()));
    RVInfoRegion band;
    for (auto more = rvInfoRegionFirst(walker.get(), &band); more && band.kind != RV_REGION_DETAIL;)
        more = rvInfoRegionNext(walker.get(), &band);
    RVInfoObject* object = rvInfoGetFirstObject(walker.get());
    // Reads the current object and moves on to the next one. The second parameter is there for its
    // type, and serves as the record to fill. The calls below must keep the order of the
    // definition.
    const auto next = [&](auto read, auto record) {
        EXPECT_EQ(read(walker.get(), object, &record), 1) << rvInfoGetObjectType(walker.get(), object);
        object = rvInfoGetNextObject(walker.get());
        return record;
    };
    EXPECT_EQ(textOf(next(rvInfoBitmap, RVInfoBitmap()).filename), u"a.png");
    // An ellipse and a rectangle share one record type but have separate readers.
    EXPECT_EQ(textOf(next(rvInfoOval, RVInfoRect()).pen.width), u"2");
    EXPECT_EQ(textOf(next(rvInfoRect, RVInfoRect()).brush.hatch), u"6");
    EXPECT_EQ(textOf(next(rvInfoRoundRect, RVInfoRoundRect()).ellipsewidth), u"6");
    EXPECT_EQ(textOf(next(rvInfoLine, RVInfoLine()).y2), u"4");
    const RVInfoReport report = next(rvInfoReport, RVInfoReport());
    // Checked before the array is indexed.
    ASSERT_EQ(report.argumentCount, 2);
    EXPECT_EQ(textOf(report.nest_arguments[1]), u"last");
    EXPECT_EQ(textOf(next(rvInfoButton, RVInfoButton()).action), u"5");
    EXPECT_EQ(textOf(next(rvInfoGroupBox, RVInfoGroupBox()).text), u"Box");
    // The definition gives id=3, not a database name. The name photo is looked up in the third
    // column.
    EXPECT_EQ(textOf(next(rvInfoBlob, RVInfoBlob()).dbname), u"photo");
    EXPECT_EQ(next(rvInfoInkpic, RVInfoInkpic()).ink.width, 7);
    // The ten objects have all been read, so the walk through the band has reached its end.
    EXPECT_EQ(object, nullptr);
}

TEST(DefinitionWalk, ReturnsTheSettingsOfTheReportAndItsColumns) {
    const Control control(compileControl(withValues({columns}, uR"(
        release 10.5; rowvane(units=2 print.margin.left=500 print.documentname="Sales")
        {}
        htmlgen(pageSize="20" objectName="sales")
        xmlgen(inline="1"))")));
    const Walker walker(rvInfoBegin(control.get()));
    RVInfoRowvane report;
    ASSERT_EQ(rvInfoRowvane(walker.get(), &report), 1);
    EXPECT_EQ(report.units, 2);
    EXPECT_EQ(report.print.margin.left, 500);
    EXPECT_EQ(textOf(report.print.documentname), u"Sales");
    EXPECT_EQ(textOf(report.htmlgen.pageSize), u"20");
    EXPECT_EQ(textOf(report.xmlgen.inline_), u"1");
    // A section that the definition doesn't contain leaves its texts null.
    EXPECT_EQ(report.label.name, nullptr);

    RVInfoColumn column;
    ASSERT_EQ(rvInfoGetFirstColumn(walker.get(), &column), 1);
    EXPECT_EQ(textOf(column.dbname), u"sale.region");
    EXPECT_EQ(textOf(column.validation), u"region <> 'X'");
    // The length comes from char(9), and the decimals below from decimal(2).
    EXPECT_EQ(column.length, 9);
    ASSERT_EQ(rvInfoGetNextColumn(walker.get(), &column), 1);
    EXPECT_EQ(column.decimals, 2);
    EXPECT_EQ(column.key, 1);
    EXPECT_EQ(rvInfoGetNextColumn(walker.get(), &column), 0);  // the blob is skipped

    RVInfoTable table;
    ASSERT_EQ(rvInfoTable(walker.get(), &table), 1);
    // The count includes the blob.
    EXPECT_EQ(table.columnCount, 4);
    EXPECT_EQ(table.kind, 2);
    ASSERT_EQ(table.sortCount, 2);
    // The sort text is split into its criteria. The letter D of the second one becomes the
    // descending flag, not a part of the expression.
    EXPECT_EQ(textOf(table.sort[1].expression), u"amount");
    EXPECT_EQ(table.sort[1].descending, 1);
    EXPECT_EQ(textOf(table.filter), u"amount > 1");
    // The argument keeps its placeholder; no value is put in.
    EXPECT_EQ(textOf(table.retrieve), u"SELECT region, amount, photo, last FROM sale WHERE last > :least");
    ASSERT_EQ(table.argumentCount, 1);
    EXPECT_EQ(textOf(table.arguments[0].name), u"least");
    EXPECT_EQ(table.canUpdate, 1);
    EXPECT_EQ(table.data, nullptr);
    EXPECT_EQ(rvInfoBegin(nullptr), nullptr);
}

TEST(DefinitionChecks, ReportWhyAnExpressionIsInvalid) {
    // The names that an expression may use, with their types. The calls pass their number, 2.
    const RVInfoName names[] = {{u"amount", RV_NUMBER}, {u"region", RV_TEXT}};
    char16_t error[256];
    EXPECT_EQ(rvInfoVerifyCompute(u"amount * 2", names, 2, error), 1);
    EXPECT_EQ(rvInfoVerifyCompute(u"price * 2", names, 2, error), 0);
    EXPECT_NE(std::u16string(error), u"");
    EXPECT_EQ(rvInfoVerifyFilter(u"amount > 2", names, 2, error), 1);
    // This compiles but gives a number, and a filter needs a condition.
    EXPECT_EQ(rvInfoVerifyFilter(u"amount + 2", names, 2, error), 0);
    EXPECT_EQ(std::u16string(error), u"Expression does not evaluate to true/false.");
    EXPECT_EQ(rvInfoVerifyFilter(u"sum(amount) > 2", names, 2, error), 0);
    EXPECT_EQ(std::u16string(error), u"Expression cannot contain an aggregate function.");
    // The list is split at the commas between expressions, not at the one inside left(region, 2),
    // and comes back separated by tabs.
    EXPECT_EQ(taken(rvInfoVerifyStmt(u"left(region, 2), amount", names, 2, error)),
              u"left(region, 2)\tamount");
    // Nothing follows the last comma, so the list is invalid. The error buffer may be null if the
    // reason isn't wanted.
    EXPECT_EQ(rvInfoVerifyStmt(u"amount,", names, 2, nullptr), nullptr);
    // The argument is the number of groups, so the list offers the aggregates for group 2 too. The
    // tabs around the entry show that it is complete.
    EXPECT_TRUE(taken(rvInfoFunctions(2)).find(u"\tavg( #x for group 2 )\t") != std::u16string::npos);
}

TEST(DefinitionChecks, ReplaceArgumentsInAStatementByValues) {
    const RVInfoArgument arguments[] = {{u"n", RV_NUMBER, 0}, {u"id", RV_NUMBER, 0}, {u"x", RV_DATE, 0}};
    const char16_t* statement = u"SELECT TOP :n id FROM t WHERE id = :ID AND note = 'a:b'";
    // Starts with a value that none of the calls returns, so a call that leaves it unchanged is
    // noticed.
    int32_t unused = 9;
    // A number becomes 1 after TOP and 0 elsewhere. The name :ID matches id regardless of case,
    // and the colon inside the quoted text is left alone.
    EXPECT_EQ(taken(rvDefaultArgs(statement, arguments, 2, &unused)),
              u"SELECT TOP 1 id FROM t WHERE id = 0 AND note = 'a:b'");
    // Both arguments that were passed are used, which gives -1. With all three, x at index 2 isn't
    // used, and its index is returned.
    EXPECT_EQ(unused, -1);
    rvStgFree(nullptr, rvDefaultArgs(statement, arguments, 3, &unused));
    EXPECT_EQ(unused, 2);
    // The statement names an argument that isn't in the list, so there is no text, and -2 tells
    // this apart from an unused argument.
    EXPECT_EQ(rvDefaultArgs(u"SELECT :zz", arguments, 3, &unused), nullptr);
    EXPECT_EQ(unused, -2);
}

TEST(DefinitionChecks, ListTheFilesAndFunctionsThatAReportNeeds) {
    const std::string folder = testing::TempDir() + "rowvane_names" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    // The temporary stream is closed at the end of the statement, so the file is complete before
    // the library reads it.
    std::ofstream(folder + "/orders.rv") << R"=(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=number name=a dbname="a"))
        bitmap(band=detail filename="logo.png" x="0" y="0" width="9" height="9")
        report(band=detail dataobject="lines" x="0" y="0" width="9" height="9")
        compute(band=detail expression="discount(a, 'gold')" x="0" y="0" width="9" height="9"))=";
    const std::u16string library(folder.begin(), folder.end());
    // The names are separated by tabs and marked by kind: the picture as written, the nested
    // report with .rvo, and the function discount, which isn't built in, with .fun.
    EXPECT_EQ(taken(rvInfoResourceNames(library.c_str(), u"orders")), u"logo.png\tlines.rvo\tdiscount.fun");
    // A report that doesn't exist gives an empty list.
    EXPECT_EQ(taken(rvInfoResourceNames(library.c_str(), u"none")), u"");
    std::filesystem::remove_all(folder);
}
