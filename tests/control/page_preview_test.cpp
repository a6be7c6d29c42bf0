#include "control/page_preview.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "control/control.h"
#include "control/print_dialog.h"
#include "control/scroll_actions.h"
#include "control/window_procedure.h"
#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/instance_registry.h"
#include "data/arrange.h"
#include "paint/print_job.h"
#include "platform/window/cursor.h"
#include "platform/window/dialogs.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/update_region.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"
#include "tests/layout/report.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

namespace {

class PagePreviewTest : public testing::Test {
 protected:
    ~PagePreviewTest() override { destroyWindow(window_); }

    // Opens a report in a window that shows a whole sheet.
    RVInstance& open(int rows, std::u16string_view statements) {
        std::vector<double> values;
        for (int i = 0; i < rows; ++i) values.push_back(i + 1);
        auto instance = report(values, statements);
        arrangeRows(*instance);
        id_ = instance->id;
        window_ = createWindow({.className = controlWindowClass(),
                                .style = WS_VISIBLE,
                                .width = 1000,
                                .height = 1200,
                                .parameter = reinterpret_cast<void*>(std::uintptr_t{id_})});
        RVInstance& control = *instance.release();  // the window owns it
        modify(control, u"rowvane.print.preview=yes");
        return control;
    }
    static void modify(RVInstance& control, std::u16string_view change) {
        EXPECT_EQ(modifyProperties(control, change), u"");
    }
    Image image() const {
        dispatchMessages();
        return windowImage(window_);
    }

    WindowHandle window_;
    std::uint32_t id_ = 0;
};

constexpr std::u16string_view tenToAPage = uR"=(
    rowvane(units=1 print.margin.top=28 print.margin.bottom=28) header(height=0) detail(height=99)
    footer(height=0)
    compute(band=detail name=p expression="page() * 100 + pagecount()" x="0" y="0" width="90" height="20"))=";

}  // namespace

TEST_F(PagePreviewTest, DoesNotReplaceAnErrorMessage) {
    RVInstance& control = open(1, uR"(rowvane(units=1) detail(height=20)
        bitmap(band=detail x="0" y="0" width="9" height="9" filename="none.png"))");
    control.messageText = u"The row was changed by another user.";
    image();
    EXPECT_EQ(control.messageText, u"The row was changed by another user.");
}

TEST_F(PagePreviewTest, ShowsASheetWithRulersAroundIt) {
    RVInstance& control = open(3, u"rowvane(units=1) header(height=0) detail(height=20) footer(height=0)");
    modify(control, u"rowvane.print.preview.rulers=yes rowvane.print.preview.outline=no");
    const std::uint32_t black = pixelOf(0), white = pixelOf(0xFFFFFF),
                        beside = pixelOf(GetSysColor(COLOR_BTNFACE));
    struct {
        std::u16string_view zoom;
        int right, bottom;
    } cases[] = {{u"100", 834, 1074}, {u"50", 426, 546}};
    for (const auto& [zoom, right, bottom] : cases) {
        modify(control, u"rowvane.print.preview.zoom=" + std::u16string(zoom));
        const Image shown = image();
        for (const Point corner : {Point{18, 18}, Point{right, 18}, Point{18, bottom}, Point{right, bottom}})
            EXPECT_EQ(shown.at(corner.x, corner.y), black) << corner.x << ',' << corner.y;
        EXPECT_EQ(shown.at(right - 5, bottom - 5), white);
        EXPECT_EQ(shown.at(right + 25, bottom - 5), beside);
    }
}

TEST_F(PagePreviewTest, ShowsThePagesEvenIfTheWindowIsPaintedDuringTheSearchForThePrinter) {
    struct Desktop : UserInterface {
        std::optional<PaperBorder> findPrinter(const std::u16string&, const Paper&, PrinterLookup) override {
            dispatchMessages();
            return PaperBorder();
        }
    } desktop;
    const UserInterfaceScope here{desktop};
    RVInstance& control = open(3, tenToAPage);
    modify(control, u"rowvane.print.printername='office'");
    const Image first = image();
    invalidateWindow(window_, Erase::No);
    EXPECT_TRUE(std::ranges::equal(first.pixels, image().pixels));
}

TEST_F(PagePreviewTest, HasTheSamePagesAsThePrintout) {
    RVInstance& control = open(45, tenToAPage);
    RVRowvaneCtrl& view = *rvInstanceGetCtrl(control);
    ASSERT_EQ(view.preview()->sheets(), 5);
    EXPECT_EQ(rvPrintPageCount(control), 5);
    // The size of the window doesn't change the number of sheets.
    moveWindow(window_, 0, 0, 300, 200);
    EXPECT_EQ(view.preview()->sheets(), 5);

    scroll(control, ScrollAction::NextPage, 0);
    EXPECT_EQ(view.preview()->sheet(), 1);
    EXPECT_EQ(control.table->firstVisibleRow, 10);
    EXPECT_EQ(describeProperties(control, u"evaluate('p',11)"), u"205");
    scroll(control, ScrollAction::ToRow, 44);
    EXPECT_EQ(view.preview()->sheet(), 4);
    scroll(control, ScrollAction::NextPage, 0);
    EXPECT_EQ(view.preview()->sheet(), 4);

    // Scrolling by rows moves through a sheet that is higher than the window, and then to the next sheet.
    scroll(control, ScrollAction::FirstCell, 0);
    int steps = 0;
    for (; view.preview()->sheet() == 0 && steps < 100; ++steps) scroll(control, ScrollAction::NextRow, 0);
    EXPECT_GT(steps, 3);
    EXPECT_EQ(view.preview()->position(), view.preview()->positionOf(1));

    modify(control, u"rowvane.print.preview=no");
    EXPECT_EQ(view.preview(), nullptr);
    EXPECT_EQ(control.table->firstVisibleRow, 10);  // continues with the rows of the sheet
}

TEST_F(PagePreviewTest, TurnsOnePageForEachNotchOfTheWheel) {
    RVInstance& control = open(40, tenToAPage);
    dispatchMessages();
    moveMouse({500, 500});
    const PagePreview& preview = *rvInstanceGetCtrl(control)->preview();
    for (int sheet : {1, 2, 3, 3}) {
        turnWheel(-120);
        EXPECT_EQ(preview.sheet(), sheet);
    }
    turnWheel(120);
    EXPECT_EQ(preview.sheet(), 2);
}

TEST_F(PagePreviewTest, MeasuresScrollPositionsOnPaper) {
    RVInstance& control = open(45, tenToAPage);
    for (std::u16string_view zoom : {u"100", u"50"}) {
        modify(control, u"rowvane.print.preview.zoom=" + std::u16string(zoom));
        scroll(control, ScrollAction::ToRow, 25);
        EXPECT_EQ(describeProperties(control, u"rowvane.verticalscrollposition"),
                  u"2112");  // two sheets of 11 inches
        modify(control, u"rowvane.verticalscrollposition=1056");
        EXPECT_EQ(rvInstanceGetCtrl(control)->preview()->sheet(), 1);
    }
    moveWindow(window_, 0, 0, 1000, 528);
    modify(control, u"rowvane.print.preview.zoom=-1");
    EXPECT_EQ(describeProperties(control, u"rowvane.print.preview.zoom"), u"50");
}

TEST_F(PagePreviewTest, MarginsAreDraggedInTheRulers) {
    RVInstance& control =
        open(3, u"rowvane(units=1 print.margin.left=96) header(height=0) detail(height=20)");
    modify(control, u"rowvane.print.preview.rulers=yes rowvane.print.preview.zoom=50");
    dispatchMessages();
    const Point margin{18 + 48, 5};
    moveMouse(clientToScreen(window_, margin));
    EXPECT_EQ(currentCursor().id, 3);
    drag(window_, margin, {18 + 100, 5});
    EXPECT_NEAR(control.print.marginLeft, 200, 3);
    drag(window_, {18 + 100, 5}, {990, 5});  // no further than the other margin
    EXPECT_NEAR(control.print.marginLeft, 816 - 24, 3);
}

TEST_F(PagePreviewTest, ThePrintDialogOffersTheVisiblePage) {
    struct SimulatedUser : UserInterface {
        void answerDialog(Dialog& dialog) override {
            canChoose = dialog.canReach(3113);
            press(dialog, 3113);
            type(dialog, 3111, u"2");
            press(dialog, 1);
        }
        bool canChoose = false;
    } user;
    UserInterfaceScope here(user);
    RVInstance& control = open(45, tenToAPage);
    scroll(control, ScrollAction::ToRow, 25);
    const std::optional<PrintOptions> job = rvPrintDialog(control);
    ASSERT_TRUE(job);
    EXPECT_TRUE(user.canChoose);
    EXPECT_EQ(job->settings->pageRange, u"3");
    EXPECT_EQ(job->settings->copies, 2);
    modify(control, u"rowvane.print.preview=no");
    rvPrintDialog(control);
    EXPECT_FALSE(user.canChoose);
}

TEST_F(PagePreviewTest, ThePrintDialogUsesAllSettingsThatAreChosenWithThePrinter) {
    struct SimulatedUser : UserInterface {
        void answerDialog(Dialog& dialog) override {
            press(dialog, 3117);
            press(dialog, 1);
        }
        bool setUpPrinter(PrintRequest& request) override {
            request.orientation = 1;
            request.duplex = 3;
            request.sheet = {.width = 14800, .height = 21000};
            request.moreSettings = "tray 2";
            return true;
        }
    } user;
    UserInterfaceScope here(user);
    RVInstance& control = open(1, tenToAPage);
    const std::optional<PrintOptions> job = rvPrintDialog(control);
    ASSERT_TRUE(job);
    EXPECT_EQ(job->desktopSettings, "tray 2");
    EXPECT_EQ(job->settings->duplex, 3);
    EXPECT_EQ(describeProperties(control, u"rowvane.print.orientation rowvane.print.paper.size"), u"1\n11");
}

TEST_F(PagePreviewTest, IsAlwaysShownForReportsWithNestedReports) {
    RVInstance& control = open(3, tenToAPage);
    modify(control, u"rowvane.print.preview=no");
    EXPECT_EQ(describeProperties(control, u"rowvane.print.preview"), u"no");
    modify(control, uR"(create report(band=detail name=inside x="0" y="30" width="90" height="20"))");
    EXPECT_EQ(describeProperties(control, u"rowvane.print.preview"), u"yes");
}

TEST_F(PagePreviewTest, IsReplacedByTheRowsAfterPrinting) {
    struct SimulatedUser : UserInterface {
        bool setUpPrint(PrintRequest& request) override {
            currentPage = request.currentPage;
            return true;
        }
        int currentPage = 0;
    } user;
    UserInterfaceScope here(user);
    RVInstance& control = open(45, tenToAPage);
    scroll(control, ScrollAction::ToRow, 25);
    const Image preview = image();
    const auto folder = std::filesystem::temp_directory_path() / ("preview-" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    control.print.fileName = (folder / "out.pdf").u16string();
    EXPECT_TRUE(runDesktopPrintDialog(control));
    EXPECT_EQ(user.currentPage, 3);
    EXPECT_TRUE(printReport(control));
    std::filesystem::remove_all(folder);
    EXPECT_NE(image().at(0, 0), preview.at(0, 0));  // the edge of the sheet
}
