#include "layout/fit_column.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <random>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

// Numbers with the same number of characters often have the same width, so only some are measured.
TEST(FitColumn, IsAsWideAsItsWidestNumber) {
    std::mt19937 random(1);
    for (const std::u16string format : {u"", u"#,##0.00", u"0.0", u"#,##0;(#,##0)", u"0.##"}) {
        const auto widthOf = [&](const std::vector<double>& values) {
            std::u16string data;
            for (double value : values) data += fromUtf8(std::to_string(value)) + u", ";
            auto instance = compileReport(withValues({data, format}, uR"(
                release 10.5; rowvane(units=1) detail(height=20)
                table(column=(type=number name=a dbname="a"))
                data({})
                column(id=1 band=detail x="0" y="0" width="9" height="16" font.height="-10" format="{}"))"));
            EXPECT_EQ(instance->table->rowCount(), std::ssize(values));
            return *fittingWidth(*instance, 1, INT_MAX, FontsOf::Screen, {});
        };
        std::vector<double> values;
        int widest = 0;
        for (int i = 0; i < 40; ++i) {
            const double size = std::pow(10, static_cast<double>(random() % 8) - 2);
            const double value = static_cast<double>(random() % 2000) * size / 100 - 3 * size;
            values.push_back(i % 3 ? value : std::trunc(value));
            widest = std::max(widest, widthOf({values.back()}));
            EXPECT_EQ(widthOf(values), widest) << toUtf8(format) << " " << values.back();
        }
    }
}
