/*
 * Applies random changes to random reports in a window and checks that the picture after the
 * ordinary, partial update equals the one after everything is laid out and painted again. One
 * generator makes both the definition and the changes from a single random engine, so every draw
 * influences the later ones and a seed stands for a whole run. Changes collect until messages are
 * dispatched. A failure prints the seed, the changes so far and the definition.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "control/control.h"
#include "control/window_procedure.h"
#include "core/definition/compile.h"
#include "core/definition/modify.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/editing/current_cell.h"
#include "data/editing/item.h"
#include "data/editing/row_edit.h"
#include "platform/text/text.h"
#include "platform/window/message_queue.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// Generates random reports and random changes of their rows. The same seed repeats them.
class AnyReport {
 public:
    explicit AnyReport(unsigned seed) : random_(seed) {}

    std::string definition() {
        const bool grows = happens(2), hasGroups = happens(3);
        const std::string autosize = grows ? "height.autosize=yes" : "";
        const std::string headerColor = maybe("color", color()), height = std::to_string(20 + 10 * below(3)),
                          detailColor = maybe("color", color());
        // The report starts with this row and gets 0 to 19 more, so it isn't empty at first.
        // Further rows bring their own leading comma, which is why the first one stands apart.
        std::string rows = R"(1,"a")";
        for (int row = below(20); row > 0; --row) rows += withValues({number(), words()}, R"(,{},"{}")");
        std::string text = withValues({headerColor, height, autosize, detailColor, rows}, R"(
            release 10.5; rowvane(units=1) header(height=20 {}) detail(height={} {} {}) summary(height=20)
            footer(height=18)
            table(column=(type=number name=n dbname="n") column=(type=char(99) name=t dbname="t"))
            data({}))");
        if (hasGroups) text += R"(group(level=1 header.height=15 trailer.height=15 by=("n")))";
        int x = 0, y = 0;
        for (int object = 0; object < 3; ++object) {
            // Both alternatives leave their parenthesis open; the statement below adds the name,
            // position and look and then closes it.
            text += happens(2) ? withValues({std::to_string(1 + below(2))}, "column(id={} tabsequence=10")
                               : withValues({expression()}, R"(compute(expression="{}")");
            // Only an object with an earlier line above it (y > 0) or another object before it in
            // its line (x > 0) may get the attribute for sliding that way.
            text += " name=o" + std::to_string(object) + " band=detail" + place(x, y) + look() +
                    (grows ? maybe(" height.autosize=yes") : "") + (y > 0 ? maybe(" slideup=allabove") : "") +
                    (x > 0 ? maybe(" slideleft=yes") : "") + ")";
            // One time in three the next object starts a new line, otherwise it goes to the right.
            // With the size of 60 by 16 from place(), the steps of 62 and 20 leave gaps of 2 and
            // 4.
            happens(3) ? (x = 0, y += 20) : x += 62;
        }
        for (const char* band : {"header", "summary", "footer"})
            text += withValues({band, expression(), place(0, 0), look()},
                               R"(compute(band={} expression="{}"{}{}))");
        return text;
    }

    // Makes a random change, and returns its description.
    std::string change(RVInstance& report, WindowHandle window) {
        // Rows count from 1 here. Deleting or filtering can leave no rows, and max() then keeps
        // below() from dividing by zero; the row is 1 in that case although it doesn't exist.
        const int row = 1 + below(std::max(report.table->rowCount(), 1));
        switch (below(9)) {
            case 0:
                setItemFromText(report, {row, 1}, fromUtf8(number()));
                return "a number in row " + std::to_string(row);
            case 1:
                setItemFromText(report, {row, 2}, fromUtf8(words()));
                return "a text in row " + std::to_string(row);
            case 2:
                rvTableInsertRow(report, row, RVBuffer::Primary);
                return "a new row " + std::to_string(row);
            case 3:
                rvTableDeleteRow(report, row, RVBuffer::Primary);
                return "without row " + std::to_string(row);
            case 4:
                rvSetCurrentRow(report, row - 1);
                return "in row " + std::to_string(row);
            case 5:
                // Without rows, min() makes the range 0 to 0 instead of 0 to 1. The last argument
                // is random too, but the description doesn't show it.
                selectRows(report, row - 1, std::min(row, report.table->rowCount()), happens(2));
                return "selected row " + std::to_string(row);
            case 6:
                rvFilterSet(report, happens(2) ? u"n > 3" : u"");
                rvTableFilter(report);
                return "filtered";
            case 7:
                moveWindow(window, 0, 0, 100 + below(100), 60 + below(100));
                return "another size";
            default: {
                const std::string statement = oneOf(
                    {"o0.color=\"200\"", "o0.width=\"40\"", "o1.x=\"5\"", "o0.visible=\"0\"",
                     "o1.font.height=\"-12\"", "o1.border=\"2\"", "rowvane.zoom=150", "rowvane.zoom=100",
                     "rowvane.verticalscrollposition=30", "rowvane.horizontalscrollposition=30"});
                modifyProperties(report, fromUtf8(statement));
                return statement;
            }
        }
    }
    bool happens(int onceIn) { return below(onceIn) == 0; }

 private:
    // Gives 0 to end - 1, so end must be positive. The standard fixes the numbers of std::mt19937
    // but not the results of its distributions, so the plain remainder gives the same draws with
    // every library.
    int below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }
    // Keeps the text one time in four. The caller has already made the text, so its draws are used
    // up even if it is dropped.
    std::string maybe(const std::string& text) { return happens(4) ? text : std::string(); }
    std::string maybe(std::string_view attribute, std::string_view value) {
        return maybe(withValues({attribute, value}, R"( {}="{}")"));
    }
    std::string oneOf(std::initializer_list<const char*> all) {
        return all.begin()[below(static_cast<int>(all.size()))];
    }
    std::string number() { return std::to_string(below(9)); }
    std::string words() { return oneOf({"", "a", "two words", "a text that goes over several lines"}); }
    // Many of these results depend on more than the row's own data: the row before, the current
    // row, the selection or a total. A change in one row can therefore alter the picture of
    // others, which the partial update has to notice.
    std::string expression() {
        return oneOf({"n", "len(t)", "n[-1]", "getrow()", "currentrow()", "rowcount()", "sum(n for all)",
                      "sum(n for group 1)", "cumulativesum(n for all)", "if(isselected(), 1, 2)"});
    }
    std::string color() {
        return oneOf({"255", "0~tif(n > 3, 255, 0)", "0~tif(getrow() = currentrow(), 255, 0)",
                      "0~tif(isselected(), 255, 0)", "0~tif(n > avg(n for all), 255, 0)"});
    }
    std::string place(int x, int y) {
        return withValues({std::to_string(x), maybe("~tn * 3"), std::to_string(y)},
                          R"( x="{}{}" y="{}" width="60" height="16")");
    }
    std::string look() {
        return maybe("color", color()) +
               maybe("visible", oneOf({"1~tif(n > 3, 1, 0)", "1~tif(getrow() = currentrow(), 1, 0)"})) +
               maybe("background.mode=\"0\" background.color", color()) +
               maybe("font.height", "-8~tif(n > 5, -14, -8)") +
               maybe("border", oneOf({"1", "2", "5", "0~tif(n > 3, 2, 0)"}));
    }

    std::mt19937 random_;
};

}  // namespace

// After a change, the window looks the same as after a complete layout and repaint.
TEST(Repaint, CoversEverythingThatAChangeAffects) {
    for (unsigned seed = 1; seed <= 200; ++seed) {
        AnyReport any(seed);
        const std::string definition = any.definition();
        std::u16string error;
        auto report = compileDefinition(fromUtf8(definition), &error);
        ASSERT_NE(report, nullptr) << definition << toUtf8(error);
        // The reference stays in use after release() below has ended the smart pointer's
        // ownership. The window gets the instance's id as its creation parameter.
        RVInstance& instance = *report;
        const WindowHandle window =
            createWindow({.className = controlWindowClass(),
                          .style = WS_VISIBLE | WS_VSCROLL | WS_HSCROLL,
                          .width = 200,
                          .height = 120,
                          .parameter = reinterpret_cast<void*>(std::uintptr_t{report.release()->id})});
        setFocus(window);
        dispatchMessages();
        std::string changes;
        // HasFailure() covers the whole test, so after the first difference neither the later
        // steps nor the later seeds make changes, and the printed list ends with the change that
        // revealed it.
        for (int step = 0; step < 10 && !testing::Test::HasFailure(); ++step) {
            changes += any.change(instance, window) + "; ";
            if (any.happens(3)) continue;  // several at once
            dispatchMessages();
            const Image after = windowImage(window);
            // The image above must be taken before this, because these three calls lay out and
            // paint everything again for the comparison.
            rvInstanceGetCtrl(instance)->rowsReplaced();
            invalidateWindow(window, Erase::Yes);
            dispatchMessages();
            // Comparing to a bool keeps a failure from printing the pixels of both images.
            EXPECT_EQ(after.pixels == windowImage(window).pixels, true)
                << "seed " << seed << ": " << changes << "\n"
                << definition;
        }
        destroyWindow(window);
    }
}
