#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

// An event handler can cause further events. Each event has its own arguments and its own answer.

namespace {

struct NestedEvents : testing::Test {
    void SetUp() override {
        std::u16string rows = u"\"x1\",1";
        for (char16_t row = u'2'; row <= u'9'; ++row) rows += u",\"x" + std::u16string(1, row) + u"\"," + row;
        control = compileControl(this, withValues({rows}, uR"(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type=char(10) name=a update=yes dbname="a")
                column=(type=number name=n key=yes dbname="n")
                retrieve="SELECT a, n FROM t" update="t")
            data({})
            column(name=a band=detail id=1 x="0" y="0" width="60" height="18" tabsequence=10)
            column(name=n band=detail id=2 x="60" y="0" width="60" height="18" tabsequence=20)
            text(name=t1 band=detail text="t" x="120" y="0" width="60" height="18"))"));
        control = rvCreateWindow(u"", u"", RV_STYLE_VISIBLE, 0, 0, 300, 200, nullptr, 0, nullptr, control);
        const auto tell = [](RVHandle, uint32_t, uintptr_t event, intptr_t, void* test) {
            static_cast<NestedEvents*>(test)->hear(static_cast<uint32_t>(event >> 16));
            return 0;
        };
        DS_SetNotifyFunc(control, tell);
    }
    void TearDown() override { rvFree(control); }

    const intptr_t* words() const { return rvGetNotifyArgs(nullptr, control); }
    std::u16string text(int word) const { return reinterpret_cast<const char16_t*>(words()[word]); }

    RVHandle control = nullptr;
    std::function<void(uint32_t event)> hear;
};

}  // namespace

TEST_F(NestedEvents, KeepTheAnswerWhateverTheHandlerDoesNext) {
    hear = [this](uint32_t event) {
        if (event != RV_EVENT_UPDATE_START && event != RV_EVENT_ITEM_CHANGED) return;
        rvSetRC(nullptr, 1, control);
        rvSetRow(control, rvGetRow(control) + 1);
    };
    EXPECT_EQ(rvUpdate(control, 0, 0), -9);  // refused
    rvSetRow(control, 1);
    rvSetCurrentText(control, u"typed");
    EXPECT_NE(rvAcceptText(control), 1);
    char16_t item[9] = {};
    rvGetItemString(control, 1, 1, item, 9, RV_PRIMARY, 0);
    EXPECT_EQ(std::u16string(item), u"x1");  // moving to another row doesn't accept the refused text either
}

TEST_F(NestedEvents, KeepTheirArguments) {
    std::vector<std::pair<intptr_t, intptr_t>> ways;
    intptr_t row = 0;
    std::u16string object;
    hear = [&](uint32_t event) {
        if (event == RV_EVENT_ROW_CHANGING) ways.emplace_back(words()[0], words()[1]);
        if (event != RV_EVENT_CLICKED) return;
        rvStgFree(control, rvModify(control, u"destroy t1"));
        rvSetCurrentRowCol(control, 5, 0);
        row = words()[2];
        object = text(3);
    };
    const intptr_t onText = 130 | 5 << 16;
    rvSendMessage(control, 0x201, 1, onText);
    rvSendMessage(control, 0x202, 0, onText);
    EXPECT_THAT(ways, testing::ElementsAre(testing::Pair(1, 5), testing::Pair(5, 1)));
    EXPECT_EQ(row, 1);
    EXPECT_EQ(object, u"t1");
}
