#include <gtest/gtest.h>

#include <string>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

TEST(PostedRows, AreAllAddedOrNone) {
    RVHandle people = compileControl(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=number name=id dbname="id")
            column=(type=char(20) name=name dbname="name")
            column=(type=date name=born dbname="born") sort="id A"))");
    const std::int32_t second = 2, first = 1;
    const RVDateTime born{.year = 1815 - 1900, .month = 12, .day = 10},
        never{.year = 80, .month = 2, .day = 30};
    const void* grace[] = {&second, u"Grace", nullptr};
    const void* ada[] = {&first, u"Ada", &born};
    const void* nobody[] = {&first, u"Nobody", &never};
    const void* const* rows[] = {grace, ada, nobody};
    const std::int32_t kinds[] = {7, RV_TEXT, RV_DATE}, otherKinds[] = {RV_DATE, RV_TEXT, RV_DATE};
    auto append = [&](RVPostedRows posted) {
        return rvSendMessage(people, RV_MSG_APPEND_ROWS, 0, reinterpret_cast<std::intptr_t>(&posted));
    };

    EXPECT_EQ(append({3, 3, kinds, rows, 1}), -10);
    EXPECT_EQ(append({3, 2, otherKinds, rows, 1}), -11);
    EXPECT_EQ(append({2, 2, kinds, rows, 1}), -11);
    EXPECT_EQ(rvSendMessage(people, RV_MSG_ROW_COUNT, 0, 0), 0);

    EXPECT_EQ(append({3, 2, kinds, rows, 1}), 0);
    ASSERT_EQ(rvSendMessage(people, RV_MSG_ROW_COUNT, 0, 0), 2);
    char16_t text[20];
    EXPECT_EQ(rvGetItemString(people, 1, 2, text, 20, RV_PRIMARY, 0), 0);
    EXPECT_EQ(std::u16string(text), u"Ada");
    rvFree(people);
}
