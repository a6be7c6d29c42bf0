#include <gtest/gtest.h>

#include <string>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

namespace {

RVHandle people(const char16_t* type) {
    return compileControl(withValues({type}, uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id") column=(type={} name=name dbname="name")))"));
}

}  // namespace

TEST(ChangeBlob, CarriesChangesToAnotherControl) {
    RVHandle server = people(u"char(20)"), client = people(u"char(20)"), other = people(u"long");
    void* bytes = &server;
    std::int32_t rows = 7;
    EXPECT_EQ(rvWriteChangeBlob(server, &bytes, &rows), -1);
    EXPECT_EQ(bytes, nullptr);
    EXPECT_EQ(rows, 0);

    rvSendMessage(server, RV_MSG_INSERT_ROW, 0, 0);
    ASSERT_EQ(rvSetItemString(server, 1, 2, u"Ada"), 0);
    const std::int64_t length = rvWriteChangeBlob(server, &bytes, &rows);
    ASSERT_GT(length, 0);
    EXPECT_EQ(rows, 1);

    EXPECT_EQ(rvApplyChangeBlob(client, nullptr, length), -5);
    EXPECT_EQ(rvApplyChangeBlob(client, bytes, 0), -1);
    EXPECT_EQ(rvApplyChangeBlob(client, bytes, length - 1), -1);
    EXPECT_EQ(rvApplyChangeBlob(other, bytes, length), -3);
    EXPECT_EQ(rvSendMessage(client, RV_MSG_ROW_COUNT, 0, 0), 0);
    EXPECT_EQ(rvApplyChangeBlob(client, bytes, length), 0);
    char16_t name[8];
    EXPECT_EQ(rvGetItemString(client, 1, 2, name, 8, RV_PRIMARY, 0), 0);
    EXPECT_EQ(std::u16string(name), u"Ada");

    // The client has already applied these changes. It must send its own changes before it can receive
    // others.
    ASSERT_EQ(rvSetItemString(client, 1, 2, u"Grace"), 0);
    EXPECT_EQ(rvApplyChangeBlob(client, bytes, length), 0);
    EXPECT_EQ(rvFreeBlob(client, bytes), 0);
    ASSERT_EQ(rvSetItemString(server, 1, 2, u"Eve"), 0);
    const std::int64_t later = rvWriteChangeBlob(server, &bytes, nullptr);
    EXPECT_EQ(rvApplyChangeBlob(client, bytes, later), -2);
    EXPECT_EQ(rvFreeBlob(client, bytes), 0);

    // The client sends its changes, which apply to the same row of the server.
    const std::int64_t answer = rvWriteChangeBlob(client, &bytes, nullptr);
    EXPECT_EQ(rvApplyChangeBlob(server, bytes, answer), 0);
    EXPECT_EQ(rvSendMessage(server, RV_MSG_ROW_COUNT, 0, 0), 1);
    EXPECT_EQ(rvGetItemString(server, 1, 2, name, 8, RV_PRIMARY, 0), 0);
    EXPECT_EQ(std::u16string(name), u"Grace");

    for (RVHandle control : {server, client, other}) rvFree(control);
    EXPECT_EQ(rvFreeBlob(client, bytes), -5);
}
