#include "paint/repeated_values.h"

#include <gtest/gtest.h>

#include "tests/layout/report.h"

using namespace rowvane;

TEST(RepeatedValues, AreOmittedUpToTheFirstColumnThatDiffers) {
    auto instance = report({11, 11, 21, 22}, uR"=(
        rowvane(units=1) header(height=0) detail(height=10)
        sparse(names="first~tsecond")
        compute(name=first band=detail expression="int(a / 10)" x="0" y="0" width="9" height="9")
        compute(name=second band=detail expression="mod(a, 10)" x="0" y="0" width="9" height="9"))=");
    RepeatedValues repeated(*instance);
    std::string marks;
    for (int row = 0; row < 4; ++row) {
        repeated.rvSuppressRepeatingValues(row, row > 0);
        for (const char* name : {"first", "second"})
            marks +=
                instance->findObject(std::u16string(name, name + std::strlen(name)))->suppressed ? '-' : '+';
        marks += ' ';
    }
    EXPECT_EQ(marks, "++ -- ++ -+ ");
    repeated.rvSuppressRepeatingValues(1, false);
    EXPECT_FALSE(instance->findObject(u"first")->suppressed);
}
