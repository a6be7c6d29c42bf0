#include "objects/graph_gob.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>

#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/instance.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

namespace rowvane {
namespace {

constexpr std::u16string_view place = uR"(x="0" y="0" height="90" width="160")";

std::unique_ptr<RVInstance> withGraph(std::u16string_view attributes, std::u16string_view position = place) {
    return compileReport(withValues({position, attributes}, uR"(
        release 9; rowvane(units=1) detail(height=90)
        table(column=(type=number name=n dbname="n"))
        graph(band=detail {} {} name=gr_1))"));
}

std::string answer(RVInstance& instance, std::u16string_view property) {
    return toUtf8(describeProperties(instance, u"gr_1." + std::u16string(property)));
}

TEST(GraphGob, IsWrittenAsItWasRead) {
    auto instance = withGraph(uR"(
        graphtype="7" title="Sales" title.dispattr.font.face="Arial" category.labeldispattr.textcolor="255"
        series.dispattr.displayexpression="series" values="sum(n for graph), n" category="n"
        values.minimumvalue="1.5" range=-1)");
    EXPECT_EQ(answer(*instance, u"type"), "graph");
    EXPECT_EQ(answer(*instance, u"range"), "-1");
    EXPECT_EQ(answer(*instance, u"title.dispattr.font.face"), "Arial");
    EXPECT_EQ(answer(*instance, u"values.minimumvalue"), "1.5");
    const std::u16string written = describeProperties(*instance, u"rowvane.syntax");
    auto again = compileReport(written);
    EXPECT_EQ(toUtf8(describeProperties(*again, u"rowvane.syntax")), toUtf8(written));
    int found = 0;
    const std::u16string names = describeProperties(*instance, u"gr_1.attributes");
    for (std::size_t start = 0, end = 0; end != names.npos; start = end + 1) {
        end = names.find(u'\t', start);
        const std::u16string name = names.substr(start, end - start);
        EXPECT_NE(answer(*instance, name), "!") << toUtf8(name);
        found += name == u"range" || name == u"title.dispattr.font.face";
    }
    EXPECT_EQ(found, 2);
}

TEST(GraphGob, NeedsAPositionAndRefusesUnknownAttributes) {
    EXPECT_NO_THROW(withGraph(u""));
    EXPECT_THROW(withGraph(u"", uR"(x="0" y="0" height="90")"), std::runtime_error);
    EXPECT_THROW(withGraph(u"type=\"7\""), std::runtime_error);
    EXPECT_THROW(withGraph(u"title.dispattr.font=\"7\""), std::runtime_error);
}

TEST(GraphGob, CanBeModified) {
    auto instance = withGraph(u"");
    EXPECT_EQ(
        modifyProperties(*instance, uR"(gr_1.graphtype="13" gr_1.pie.dispattr.format="0%" gr_1.range=2)"),
        u"");
    EXPECT_EQ(answer(*instance, u"graphtype"), "13");
    EXPECT_EQ(answer(*instance, u"pie.dispattr.format"), "0%");
    EXPECT_NE(modifyProperties(*instance, u"gr_1.name=\"other\""), u"");
}

}  // namespace
}  // namespace rowvane
