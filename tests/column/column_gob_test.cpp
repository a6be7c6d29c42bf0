#include "column/column_gob.h"

#include <gtest/gtest.h>

#include "core/compile.h"
#include "core/describe.h"
#include "core/modify.h"

using namespace rowvane;

namespace {

const std::u16string start =
    u"release 10.5; rowvane(units=1) header(height=0) detail(height=20) "
    u"table(column=(type=char(10) name=a dbname=\"a\") column=(type=number name=n dbname=\"n\")) "
    u"column(band=detail id=1 x=\"0\" y=\"0\" height=\"18\" width=\"100\"";

std::unique_ptr<RVInstance> withColumn(std::u16string_view attributes) {
    return rvCompile(start + std::u16string(attributes) + u")");
}

}  // namespace

TEST(ColumnGob, WritesItsDefaultsAndReadsThemBack) {
    auto instance = withColumn(u"");
    ASSERT_NE(instance, nullptr);
    std::u16string written = rvDescribe(*instance, u"rowvane.syntax");
    EXPECT_NE(
        written.find(
            u"column(name=a band=detail id=1 x=\"0\" y=\"0\" height=\"18\" width=\"100\" "
            u"format=\"[general]\" "
            u"edit.autohscroll=no edit.autoselect=yes edit.autovscroll=no edit.case=any edit.codetable=no "
            u"edit.displayonly=no edit.hscrollbar=no edit.imemode=0 edit.limit=0 edit.password=no "
            u"edit.vscrollbar=no edit.validatecode=no edit.nilisnull=no edit.required=no "
            u"criteria.required=no criteria.override_edit=no crosstab.repeat=no tabsequence=0 )\r\n"),
        written.npos)
        << testing::PrintToString(written);
    auto again = rvCompile(written);
    ASSERT_NE(again, nullptr);
    EXPECT_EQ(rvDescribe(*again, u"rowvane.syntax"), written);
}

TEST(ColumnGob, KeywordsOfTwoStylesExcludeEachOther) {
    EXPECT_EQ(withColumn(u" edit.limit=5 ddlb.sorted=yes"), nullptr);
    EXPECT_EQ(withColumn(u" edit.imemode=1 ddlb.sorted=yes"), nullptr);
    auto joined = withColumn(u" ddlb.sorted=yes edit.imemode=3");
    ASSERT_NE(joined, nullptr);
    EXPECT_EQ(rvDescribe(*joined, u"a.edit.style a.ddlb.imemode"), u"ddlb\n0");
    auto limited = withColumn(u" ddlb.limit=40000");
    ASSERT_NE(limited, nullptr);
    EXPECT_EQ(rvDescribe(*limited, u"a.edit.style a.ddlb.limit"), u"ddlb\n32000");
}

TEST(ColumnGob, ACheckBoxMapsItsValuesToItsCaption) {
    auto instance = withColumn(u" checkbox.text=\"Yes/no\" checkbox.on=\"Y\" checkbox.off=\"N\"");
    ASSERT_NE(instance, nullptr);
    EXPECT_EQ(rvDescribe(*instance, u"#1.values"), u"Yes//no\tY/Yes//no\tN");
}

TEST(ColumnGob, AComputedColumnBecomesAField) {
    auto instance = rvCompile(
        u"release 10.5; rowvane(units=1) detail(height=20) "
        u"table(column=(type=number name=a dbname=\"a\") column=(compute=\"a * 2\" name=twice) "
        u"column=(type=number name=b dbname=\"b\")) data(1,10 2,20) "
        u"column(band=detail id=2 x=\"5\" y=\"0\" height=\"18\" width=\"100\") "
        u"column(band=detail id=3 x=\"0\" y=\"0\" height=\"18\" width=\"100\")");
    ASSERT_NE(instance, nullptr);
    EXPECT_EQ(rvDescribe(*instance, u"rowvane.table.columns twice.type twice.expression twice.x b.id"),
              u"a\tb\ncompute\na * 2\n5\n2");
}
