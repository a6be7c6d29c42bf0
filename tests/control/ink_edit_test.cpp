#include "control/ink_edit.h"

#include <functional>
#include <tuple>

#include "control/control.h"
#include "control/window_procedure.h"
#include "core/definition/describe.h"
#include "core/instance_registry.h"
#include "core/library_call.h"
#include "core/rows/table_block.h"
#include "data/editing/edited_text.h"
#include "data/editing/row_edit.h"
#include "data/exchange/sharing.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/window_messages.h"
#include "tests/support/compile_report.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

namespace {

// Simulates handwriting software. It keeps the ink until the control requests the text.
struct Pen {
    std::u16string text, ink, factoid;
    int openCells = 0, changes = 0, isWriting = 0;
    WindowHandle closes;  // the next call destroys this window

    void closeWindow() { destroyWindow(std::exchange(closes, {})); }
    static Pen& of(void* ink) { return *static_cast<Pen*>(ink); }
    RVInkControl functions() {
        return {.size = sizeof(RVInkControl),
                .context = this,
                .open = [](void* context, RVHandle, const RVRect*, const RVInkSettings* settings) -> void* {
                    ++of(context).openCells;
                    of(context).factoid = settings->factoid;
                    return context;
                },
                .close =
                    [](void* ink) {
                        --of(ink).openCells;
                        of(ink).closeWindow();
                    },
                .setText =
                    [](void* ink, const char16_t* text) {
                        of(ink).text = text;
                        of(ink).closeWindow();
                    },
                .text = [](void* ink) { return of(ink).text.c_str(); },
                .change =
                    [](void* ink, const RVRect*, const RVInkSettings*) {
                        ++of(ink).changes;
                        of(ink).closeWindow();
                    },
                .status = [](void* ink) { return of(ink).isWriting; },
                .recognize = [](void* ink) { of(ink).text += std::exchange(of(ink).ink, u""); }};
    }
};

class Handwriting : public testing::Test {
 protected:
    void SetUp() override {
        const RVInkControl functions = pen.functions();
        ASSERT_TRUE(InkEdit::use(&functions));
        std::tie(instance, window) = open();
        click(window, {10, 10});
    }
    static std::pair<RVInstance*, WindowHandle> open(int left = 0) {
        auto compiled = compileReport(uR"(
            release 10.5; rowvane(units=1) header(height=0) detail(height=20) footer(height=0)
            table(column=(type=char(10) name=a dbname="a"))
            data("x","y","z")
            column(id=1 name=a band=detail x="0" y="0" width="80" height="18" tabsequence=10 inkedit.limit=5
                inkedit.factoid="DATE+TIME"))");
        const WindowHandle window =
            createWindow({.className = controlWindowClass(),
                          .style = WS_VISIBLE,
                          .x = left,
                          .width = 100,
                          .height = 60,
                          .parameter = reinterpret_cast<void*>(std::uintptr_t{compiled->id})});
        dispatchMessages();
        return {compiled.release(), window};
    }
    void TearDown() override {
        destroyWindow(window);
        EXPECT_EQ(pen.openCells, 0);
        InkEdit::use(nullptr);
    }
    std::u16string item(int row) { return rvItemGetDisplayText(*instance, row - 1, 1); }

    Pen pen;
    RVInstance* instance = nullptr;
    WindowHandle window;
};

}  // namespace

TEST_F(Handwriting, IsConvertedToTextWhenTheUserLeavesTheCell) {
    EXPECT_EQ(pen.openCells, 1);
    EXPECT_EQ(pen.factoid, u"DATE|TIME");
    EXPECT_EQ(pen.text, u"x");
    pen.ink = u"yz and more";
    typeKey(VK_DOWN);
    EXPECT_EQ(item(1), u"xyz a");  // no longer than the column allows
    EXPECT_EQ(instance->table->currentRow, 1);
    EXPECT_EQ(pen.text, u"y");
    EXPECT_EQ(pen.changes, 1);
}

TEST_F(Handwriting, KeepsTheCurrentCellWhileTheUserWrites) {
    pen.isWriting = 3;
    EXPECT_EQ(describeProperties(*instance, u"a.inkedit.status"), u"3");
    typeKey(VK_DOWN);
    click(window, {10, 30});
    EXPECT_EQ(instance->table->currentRow, 0);
}

TEST_F(Handwriting, CanBeCombinedWithTyping) {
    typeText(u"1");
    EXPECT_EQ(pen.text, u"1");
    pen.text = u"new";
    EXPECT_TRUE(rvInstanceGetCtrl(*instance)->editor().takeWriting());
    typeText(u"!");
    typeKey(VK_DOWN);
    EXPECT_EQ(item(1), u"new!");
}

TEST_F(Handwriting, CanDestroyTheControlWhenItCloses) {
    RVRowvaneCtrl& control = *rvInstanceGetCtrl(*instance);
    setFocus({});
    pen.closes = window;
    const LibraryCall call;
    EXPECT_THROW(control.placeEditor(), InstanceDestroyed);
}

TEST_F(Handwriting, CanDestroyAnotherControlThatOwnsTheRows) {
    RVRowvaneCtrl& control = *rvInstanceGetCtrl(*instance);
    const std::function<void()> calls[] = {
        [&] {
            setFocus({});
            control.placeEditor();
        },
        [&] { control.showEditorText(u"new"); },
        [&] {
            click(window, {10, 30});
        },
    };
    for (const auto& call : calls) {
        const auto [owner, ownerWindow] = open(200);
        ASSERT_EQ(shareData(*owner, *instance), 0);
        click(window, {10, 10});
        pen.closes = ownerWindow;
        try {
            call();
        } catch (const InstanceDestroyed& gone) {
            EXPECT_NE(gone.id, instance->id);
        }
        EXPECT_FALSE(isWindow(ownerWindow));
        EXPECT_FALSE(control.input().isPressing());

        rvTableInsertRow(*instance, 0, RVBuffer::Primary);
        click(window, {10, 10});
        EXPECT_EQ(pen.openCells, 1);
        typeText(u"1");
        EXPECT_EQ(pen.text, u"1");
    }
}
