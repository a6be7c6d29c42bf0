#include "objects/crosstab_gob.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "core/band.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

std::unique_ptr<RVInstance> withCrosstab(std::u16string_view attributes, int style = 4) {
    return compileReport(withValues({numberText(style), attributes}, uR"(
        release 10.5; rowvane(processing={}) header(height=9)
        table(column=(type=char(9) name=a dbname="a") column=(type=number name=n dbname="n"))
        crosstab({}))"));
}

RVGob& onlyObject(const RVBand& band) {
    return *band.objects().front();
}

}  // namespace

TEST(CrosstabGob, IsWrittenIntoTheForeground) {
    auto instance = withCrosstab(uR"=(
        band=header accessiblerole=3 accessiblename="c" accessibledescription="d"
        values="sum(n for crosstab)" rows="n" sourcenames="a, n" columns="a, n")=");
    const std::u16string written = describeProperties(*instance, u"rowvane.syntax");
    EXPECT_NE(written.find(u"crosstab(columns=\"a, n\" rows=\"n\" values=\"sum(n for crosstab)\" "
                           u"sourcenames=\"a, n\" crosstabonly=no  band=foreground "
                           u"accessibledescription=\"d\" accessiblename=\"c\" accessiblerole=3 )\r\n"),
              written.npos)
        << toUtf8(written);
    auto again = compileReport(written);
    EXPECT_EQ(toUtf8(describeProperties(*again, u"rowvane.syntax")), toUtf8(written));
}

TEST(CrosstabGob, DescribesOnlyItsOwnAttributes) {
    auto instance = withCrosstab(uR"(band=foreground rows="a" sourcenames="x")");
    RVGob& crosstab = onlyObject(*instance->foreground);
    auto answer = [&](std::u16string_view property) {
        RVDescribeContext context(*instance);
        return crosstab.describe(context, property) == Answer::Done ? context.output : u"fails";
    };
    EXPECT_EQ(answer(u"rows"), u"a");
    EXPECT_EQ(answer(u"columns"), u"?");
    EXPECT_EQ(answer(u"accessiblerole"), u"0");
    for (auto property : {u"x", u"name", u"visible", u"band", u"sourcenames", u"crosstabonly"})
        EXPECT_EQ(answer(property), u"fails") << toUtf8(property);
    RVSyntaxContext statement(*instance, u"=\"n\"", RVSyntaxContext::Mode::Modify);
    EXPECT_EQ(crosstab.modify(statement, u"rows"), Answer::Failed);
}

TEST(CrosstabGob, NamesTheColumnsOfTheDataSource) {
    const struct {
        std::u16string attributes;
        const char16_t* columns;
        int style = 4;
    } cases[] = {
        {u"sourcenames=\"Region, amount$2\"", u"region\tamount$2"},
        {u"sourcenames=\"region,amount\" crosstabonly=yes", u"a\tn"},
        {u"sourcenames=\"region,amount\"", u"a\tn", 0},
        {u"sourcenames=\"region\"", u"a\tn"},
        {u"sourcenames=\"region,Region\"", u"a\tn"},
        {u"sourcenames=\"region,data\"", u"a\tn"},
        {u"sourcenames=\"region,2nd\"", u"a\tn"},
        {u"sourcenames=\"region,a b\"", u"a\tn"},
    };
    for (auto& [attributes, columns, style] : cases) {
        auto instance = withCrosstab(u"band=foreground " + attributes, style);
        EXPECT_EQ(instance->table->column(1).name + u'\t' + instance->table->column(2).name, columns)
            << toUtf8(attributes);
    }
    EXPECT_THROW(withCrosstab(u"band=foreground sourcenames="), std::runtime_error);
    EXPECT_THROW(withCrosstab(u"band=foreground x=\"1\""), std::runtime_error);
}
