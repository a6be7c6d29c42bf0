#include "objects/compute_gob.h"

#include <gtest/gtest.h>

#include "core/instance.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

TEST(ComputeGob, ShowsItsValueInItsFormat) {
    const struct {
        const char16_t *expression, *format;
        const char* shown;
    } cases[] = {
        {u"1234.5", u"#,##0.00", "1,234.50"},
        {u"-1", u"0;[red](0)", "(1) in colour"},
        {u"1/0", u"0;-0;zero;none", "none"},
        {u"1/0", u"", ""},
        {u"2 > 1", u"[general]", "true"},
        {u"2004-01-31", u"yyyy-mm-dd", "2004-01-31"},
        {u"2004-01-31 12:30:00", u"", "1/31/04 12:30:00"},
        {u"2004-01-31", u"", "1/31/04"},
        {u"12:30:00", u"", "12:30:00"},
        {u"id", u"[general]~tif(id = 1, '0.0', '0')", "1.0"},
    };
    for (auto& [expression, format, shown] : cases) {
        const std::u16string attribute = *format ? withValues({format}, uR"(format="{}")") : u"";
        auto instance = compileReport(withValues({expression, attribute}, uR"(
            release 10.5; rowvane()
            table(column=(type=long name=id dbname="id"))
            data(1)
            compute(name=c band=detail x="0" y="0" width="9" height="9" expression="{}" {}))"));
        std::u16string text;
        const std::uint32_t color =
            rvComputeFormatText(text, *instance, static_cast<RVComputeGob&>(*instance->findObject(u"c")));
        EXPECT_EQ(toUtf8(text) + (color != 0 ? " in colour" : ""), shown) << toUtf8(expression);
    }
}
