#include "data/arrange.h"

#include <gmock/gmock.h>

#include "core/definition/compile.h"
#include "tests/data/data_fixture.h"

using namespace rowvane;
using testing::ElementsAre;

// Groups go by the order of the rows, so those that were hidden one after the other may not end up behind it.
TEST(Filter, LeavesHiddenRowsTheirPlaces) {
    auto control = compileDefinition(
        u"release 10.5; rowvane(units=1) detail(height=20) table(column=(type=long name=id dbname=\"id\") "
        u"column=(type=long name=n dbname=\"n\")) group(level=1 by=(\"n\")) data(1, 1, 2, 0, 3, 1, 4, 1, 5, "
        u"1)");
    ASSERT_TRUE(control);
    ASSERT_TRUE(rvFilterSet(*control, u"n = 1"));
    rvTableFilter(*control);
    EXPECT_THAT(numbersOf(*control, 1), ElementsAre(1, 3, 4, 5));
    control->table->data().storeValue(*control->table->row(2), 2, 0);
    rvTableFilter(*control);
    EXPECT_THAT(numbersOf(*control, 1), ElementsAre(1, 3, 5));
    ASSERT_TRUE(rvFilterSet(*control, u""));
    rvTableFilter(*control);
    EXPECT_THAT(numbersOf(*control, 1), ElementsAre(1, 2, 3, 4, 5));
}
