#include "core/definition/generated_names.h"

#include <gtest/gtest.h>

#include <set>

using namespace rowvane;

TEST(GeneratedNames, AreIdentifiers) {
    const std::pair<std::u16string_view, std::u16string_view> cases[] = {
        {u"1st Name", u"cst_name"},
        {u"Column", u"column_c"},
        {u"a.b-c", u"a_b_c"},
        {u"$x", u"cx"},
        {u"", u""},
    };
    for (auto [text, name] : cases) EXPECT_EQ(rvCleanIdentifier(text), name);
    EXPECT_EQ(rvCleanIdentifier(std::u16string(500, u'x')).size(), 390u);
}

TEST(GeneratedNames, DistinguishColumns) {
    EXPECT_EQ(generateXTableName({}, 7, {.forText = true, .copy = 0, .copies = 3}), u"column_0007_t_1");
    EXPECT_EQ(generateXTableName(u"Total", 7), u"total");

    const GeneratedColumn id{.name = u"hr.emp.ID", .table = u"emp"}, sum{.name = u"sum", .computed = true};
    EXPECT_EQ(generateTableName(id, 1, 1), u"id");
    EXPECT_EQ(generateTableName(id, 2, 1), u"emp_id");
    EXPECT_EQ(generateTableName(sum, 1, 12), u"compute_0012");
    EXPECT_EQ(generateTableName({.name = u"sum", .computed = true, .keepsName = true}, 1, 12), u"sum");
    EXPECT_EQ(generateTableName({}, 2, 3), u"column_0003");
}

TEST(GeneratedNames, AreUnique) {
    const std::set<std::u16string> taken{u"emp_1", u"emp_1_t"};
    auto isTaken = [&](const std::u16string& name) { return taken.contains(name); };
    EXPECT_EQ(rvMakeUniqueName(u"emp", isTaken), u"emp_2");
    EXPECT_EQ(rvMakeUniqueName(u"emp", isTaken, true), u"emp_2_t");
    EXPECT_EQ(rvMakeUniqueName(std::u16string(400, u'x'), isTaken), std::u16string(388, u'x') + u"_1");
}
