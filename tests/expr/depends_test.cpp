#include "expr/depends.h"

#include "core/definition/modify.h"
#include "expr/compile.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"

using namespace rowvane;

namespace {

std::string names(const RVDependencies::Readers& readers) {
    std::string all;
    for (auto& reader : readers) all += toUtf8(reader.object->name) + (reader.everyRow ? "* " : " ");
    return all;
}

std::unique_ptr<RVInstance> report() {
    return compileReport(uR"=(
        release 10.5; rowvane()
        table(column=(type=long name=id dbname="id") column=(type=long name=pay dbname="pay"))
        compute(name=double band=detail x="0" y="0" width="9" height="9" expression="pay * 2")
        text(name=color band=detail x="0" y="0" width="9" height="9" text="a"
            color="0~tif(pay > id[-1], 0, 255)")
        text(name=hidden band=header x="0" y="0" width="9" height="9" text="a"
            visible="1~tif(pay > 1, 0, 1)")
        compute(name=total band=summary x="0" y="0" width="9" height="9" expression="sum(double)")
        compute(name=day band=footer x="0" y="0" width="9" height="9" expression="today()"))=");
}

}  // namespace

TEST(Dependencies, ListTheObjectsThatUseAColumn) {
    auto instance = report();
    RVDependencies& dependencies = rvDependencies(*instance);
    EXPECT_EQ(names(dependencies.ofColumn(1)), "color* ");
    EXPECT_EQ(names(dependencies.ofColumn(2)), "hidden double color total* ");
    EXPECT_EQ(names(dependencies.page), "hidden ");
    EXPECT_EQ(names(dependencies.rows), "total ");
    EXPECT_EQ(names(dependencies.time), "day ");
    EXPECT_FALSE(dependencies.selection);
}

TEST(Dependencies, SupportObjectsThatReferToThemselves) {
    auto instance = report();
    auto& field = *instance->findObject(u"double");
    // An attribute can refer to its own object.
    field.visible =
        rvExprCompile(*instance, u"1\tif(double > 1, 0, 1)", RootKind::Measure, Split::LiteralOrExpression);
    EXPECT_EQ(names(rvDependencies(*instance).ofColumn(2)), "hidden double color total* ");
}
