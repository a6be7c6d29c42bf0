#include "objects/column_gob.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

std::unique_ptr<RVInstance> withColumn(std::u16string_view attributes) {
    return compileReport(withValues({attributes}, uR"(
        release 10.5; rowvane(units=1) header(height=0) detail(height=20)
        table(column=(type=char(10) name=a dbname="a") column=(type=number name=n dbname="n"))
        column(band=detail id=1 x="0" y="0" height="18" width="100" {}))"));
}

}  // namespace

TEST(ColumnGob, WritesItsDefaultsAndReadsThemBack) {
    auto instance = withColumn(u"");
    std::u16string written = describeProperties(*instance, u"rowvane.syntax");
    EXPECT_NE(written.find(
                  u"column(name=a band=detail id=1 x=\"0\" y=\"0\" height=\"18\" width=\"100\" "
                  u"format=\"[general]\" edit.autohscroll=no edit.autoselect=yes edit.autovscroll=no "
                  u"edit.case=any edit.codetable=no "
                  u"edit.displayonly=no edit.hscrollbar=no edit.imemode=0 edit.limit=0 edit.password=no "
                  u"edit.vscrollbar=no edit.validatecode=no edit.nilisnull=no edit.required=no "
                  u"criteria.required=no criteria.override_edit=no crosstab.repeat=no tabsequence=0 )\r\n"),
              written.npos)
        << testing::PrintToString(written);
    auto again = compileReport(written);
    EXPECT_EQ(describeProperties(*again, u"rowvane.syntax"), written);
}

TEST(ColumnGob, KeywordsOfTwoStylesExcludeEachOther) {
    for (std::u16string_view refused :
         {u"edit.limit=5 ddlb.sorted=yes", u"edit.imemode=1 ddlb.sorted=yes",
          u"ddlb.sorted=yes edit.imemode=3 ddlb.required=yes", uR"(checkbox.on="Y" checkbox.off="N")"})
        EXPECT_THROW(withColumn(refused), std::runtime_error) << toUtf8(refused);
    auto joined = withColumn(u"ddlb.sorted=yes edit.imemode=3");
    EXPECT_EQ(describeProperties(*joined, u"a.edit.style a.ddlb.imemode"), u"ddlb\n0");
}

TEST(ColumnGob, KeepsNumbersInTheirRange) {
    struct {
        std::u16string_view attributes, request, answer;
    } cases[] = {
        {u"ddlb.limit=40000", u"a.edit.style a.ddlb.limit", u"ddlb\n32000"},
        {u"radiobuttons.columns=0", u"a.radiobuttons.columns", u"1"},
        {u"radiobuttons.columns=40000", u"a.radiobuttons.columns", u"32000"},
        {u"tabsequence=32766", u"a.tabsequence", u"0"},
        {u"", u"a.html.link a.html.linktarget a.html.linkargs", u"?\n?\n?"},
        {u"ddrv.name=n ddrv.displaycolumn=a ddrv.datacolumn=b ddrv.lines=40000", u"a.ddrv.lines", u"0"},
    };
    for (auto& one : cases) {
        auto instance = withColumn(one.attributes);
        EXPECT_EQ(describeProperties(*instance, one.request), one.answer);
    }
}

TEST(ColumnGob, ChangesItsEditStyleWithAnAttribute) {
    struct {
        std::u16string_view statements, request, answer;
    } cases[] = {
        {u"a.radiobuttons.columns=3", u"a.edit.style a.radiobuttons.columns", u"edit\n?"},
        {u"a.radiobuttons.columns=3 a.radiobuttons.scale=yes", u"a.radiobuttons.columns", u"3"},
        {uR"(a.ddrv.name="Names" a.ddrv.case="upper")",
         u"a.ddrv.name a.ddrv.case a.ddrv.autoretrieve a.ddrv.useasborder", u"names\nupper\nyes\nno"},
        {u"a.inkedit.status=3", u"a.edit.style a.inkedit.status", u"edit\n0"},
        {u"a.inkedit.hscrollbar=yes", u"a.inkedit.factoid", u"DEFAULT"},
        // A mask can have a calendar or arrows, but not both.
        {u"a.editmask.spinincr=2", u"a.editmask.spin a.editmask.ddcal_textcolor", u"yes\n?"},
        {u"a.editmask.spin=yes a.editmask.ddcalendar=yes", u"a.editmask.spin a.editmask.ddcalendar",
         u"no\nyes"},
        {u"a.editmask.ddcalendar=yes a.editmask.spinrange=\"1~~9\"",
         u"a.editmask.spin a.editmask.ddcalendar a.editmask.spinrange", u"yes\nno\n1~~9"},
    };
    for (auto& one : cases) {
        auto instance = withColumn(u"");
        EXPECT_EQ(modifyProperties(*instance, one.statements), u"");
        EXPECT_EQ(describeProperties(*instance, one.request), one.answer);
    }
    auto instance = withColumn(u"");
    for (std::u16string_view refused :
         {u"a.edit.limit=70000", u"a.radiobuttons.columns=0", u"a.ddlb.case=\"2\"", u"a.multiline=yes",
          u"a.ddrv.name=\"two words\"", u"a.coltype=\"long\"", u"a.edit.style=ddlb", u"a.id=2"})
        EXPECT_NE(modifyProperties(*instance, refused), u"") << testing::PrintToString(refused);
}

TEST(ColumnGob, DescribesAColumnWithoutAnObject) {
    auto instance = withColumn(u"");
    EXPECT_EQ(
        describeProperties(*instance, u"n.name n.id n.type n.coltype n.initial n.x n.visible n.edit.limit"),
        u"n\n2\ncolumn\nnumber\nnull\n?\n0\n?");
    EXPECT_EQ(describeProperties(*instance, u"n.attributes"), describeProperties(*instance, u"a.attributes"));
    EXPECT_EQ(modifyProperties(*instance, u"n.key=yes n.initial=\"5\""), u"");
    EXPECT_EQ(describeProperties(*instance, u"n.key n.initial"), u"yes\n5");
    for (std::u16string_view refused : {u"n.x=\"1\"", u"n.dbalias=\"m\"", u"n.name=m", u"n.type=long"})
        EXPECT_NE(modifyProperties(*instance, refused), u"") << testing::PrintToString(refused);
}

TEST(ColumnGob, ACheckBoxMapsItsValuesToItsCaption) {
    auto instance = withColumn(uR"(checkbox.text="Yes/no" checkbox.on="Y" checkbox.off="N")");
    EXPECT_EQ(describeProperties(*instance, u"#1.values"), u"Yes//no\tY/Yes//no\tN/");
    EXPECT_EQ(modifyProperties(*instance, uR"(a.checkbox.on="1" a.checkbox.text="Paid")"), u"");
    EXPECT_EQ(describeProperties(*instance, u"#1.values"), u"Paid\t1/Paid\tN/");
}

TEST(ColumnGob, AComputedColumnBecomesAField) {
    auto instance = compileReport(uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=number name=a dbname="a")
            column=(compute="a * 2" name=twice)
            column=(type=number name=b dbname="b"))
        data(1,10 2,20)
        column(band=detail id=2 x="5" y="0" height="18" width="100")
        column(band=detail id=3 x="0" y="0" height="18" width="100"))");
    EXPECT_EQ(
        describeProperties(*instance, u"rowvane.table.columns twice.type twice.expression twice.x b.id"),
        u"a\tb\ncompute\na * 2\n5\n2");
}
