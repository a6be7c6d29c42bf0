#include "core/attributes/attribute_table.h"

#include <gtest/gtest.h>

#include "core/band.h"
#include "core/definition/report_attributes.h"
#include "core/definition/statement.h"
#include "core/instance.h"

using namespace rowvane;

namespace {

bool readReport(RVInstance& instance, std::u16string_view body) {
    RVSyntaxContext context(instance, body, RVSyntaxContext::Mode::Definition);
    return readAttributes(context, reportAttributes(), &instance);
}

}  // namespace

TEST(AttributeTable, ReadsDescribesChangesAndWritesFromOneRow) {
    RVInstance instance;
    ASSERT_TRUE(readReport(instance, u"units=1 PRINT.MARGIN.LEFT=(-5) print.collate=no label.shape=oval"));
    EXPECT_EQ(instance.print.marginLeft, -5);
    EXPECT_FALSE(instance.print.collate);
    EXPECT_EQ(instance.label.shape, RVGobKind::Ellipse);

    RVDescribeContext answers(instance);
    EXPECT_EQ(describeAttribute(answers, reportAttributes(), &instance, u"print.margin.left"), Answer::Done);
    EXPECT_EQ(describeAttribute(answers, reportAttributes(), &instance, u"print.collate"), Answer::Done);
    EXPECT_EQ(describeAttribute(answers, reportAttributes(), &instance, u"nosuch"), Answer::NotMine);
    EXPECT_EQ(answers.output, u"-5\nno");

    RVSyntaxContext change(instance, u"150", RVSyntaxContext::Mode::Modify);
    EXPECT_EQ(modifyAttribute(change, reportAttributes(), &instance, u"print.margin.left"), Answer::Done);
    EXPECT_EQ(instance.print.marginLeft, 150);
    EXPECT_TRUE(has(change.effects, Effect::Relayout));

    RVDescribeContext written(instance);
    writeAttributes(written, reportAttributes(), &instance);
    EXPECT_EQ(
        written.output,
        u"units=1 timer_interval=0 color=1073741824 processing=0 print.orientation=0 print.margin.left=150 "
        u"print.margin.right=0 print.margin.top=0 print.margin.bottom=0 print.paper.size=0 "
        u"print.paper.source=0 selected.mouse=no print.collate=no ");
}

TEST(AttributeTable, RefusesUnknownNamesAndNumbersOutOfRange) {
    for (const char16_t* body : {u"nosuch=1", u"units", u"units=4", u"processing=10", u"print.copies=-1",
                                 u"rows_per_detail=0", u"label.shape=circle", u"print.prompt=on"}) {
        RVInstance instance;
        EXPECT_FALSE(readReport(instance, body)) << testing::PrintToString(std::u16string(body));
    }
}
