#include "core/definition/describe.h"
#include "platform/library_file.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"

namespace rowvane {

TEST(BuiltInReports, Compile) {
    const std::u16string libraries[] = {u"qfrvo105.dll", u"QFVM105.dll"};
    for (const char16_t* name : {u"crosstab", u"sort_expr.rvo"}) {
        const auto report = readLibraryReport(libraries, name);
        ASSERT_TRUE(report);
        auto instance = compileReport(fromUtf8(report->definition));
        EXPECT_EQ(describeProperties(*instance, u"r1.visible r3.visible text.width"),
                  name[0] == u'c' ? u"0\n0\n8000" : u"0\n0\n1400");
    }
}

}  // namespace rowvane
