#include "control/control.h"

#include "control/window_procedure.h"
#include "core/attributes/colors.h"
#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/instance_registry.h"
#include "core/notify.h"
#include "data/editing/current_cell.h"
#include "data/row_events.h"
#include "layout/control_setup.h"
#include "platform/clock.h"
#include "platform/draw/raster_canvas.h"
#include "platform/text/text.h"
#include "platform/window/message_queue.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"
#include "tests/layout/report.h"
#include "tests/support/source_folder.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// A control in a window of 100 by 100 pixels. The destructor destroys the window.
class ControlWindow {
 public:
    explicit ControlWindow(std::unique_ptr<RVInstance> instance, std::uint32_t style = 0)
        : instance(*instance), id_(instance->id) {
        window = createWindow({.className = controlWindowClass(),
                               .style = WS_VISIBLE | style,
                               .width = 100,
                               .height = 100,
                               .parameter = reinterpret_cast<void*>(std::uintptr_t{id_})});
        if (window) (void)instance.release();
    }
    ~ControlWindow() {
        destroyWindow(window);
        EXPECT_EQ(findInstance(id_), nullptr);
    }

    Image image() const {
        dispatchMessages();
        return windowImage(window);
    }

    RVInstance& instance;
    WindowHandle window;

 private:
    std::uint32_t id_;
};

constexpr std::u16string_view redRows = uR"(
    rowvane(units=1 color=16777215) header(height=0) detail(height=20) footer(height=0)
    rectangle(band=detail name=r x="0~t100 * a" y="0" width="10" height="10" brush.hatch="6" brush.color="255"
        pen.style="5" pen.width="1" pen.color="0"))";
const std::uint32_t red = pixelOf(255), white = pixelOf(0xFFFFFF);

}  // namespace

TEST(Control, ShowsChangesOfItsRows) {
    ControlWindow control(report({0, 1}, redRows));
    Image before = control.image();
    EXPECT_EQ(before.at(5, 5), red);
    EXPECT_EQ(before.at(5, 25), white);

    RVTableBlock& table = *control.instance.table;
    table.rows().storeValue(*table.row(1), 1, 0.0);
    itemChanged(control.instance, 1, 1);
    EXPECT_EQ(control.image().at(5, 25), red);

    table.rows().primary.push_back(table.rows().newRow());
    table.rows().storeValue(*table.row(2), 1, 0.0);
    rowsInserted(control.instance, 2, 1);
    EXPECT_EQ(control.image().at(5, 45), red);
    EXPECT_EQ(table.lastVisibleRow, 2);
}

TEST(Control, MovesRowsWhenOthersGrow) {
    ControlWindow control(report({1, 2, 1, 3, 1}, uR"(
        rowvane(units=1) header(height=0) detail(height=10 height.autosize=yes) footer(height=0)
        rectangle(band=detail x="0" y="0" width="10" height="0~t10 * a" brush.hatch="6" brush.color="255"
            pen.style="5" pen.width="1" pen.color="0"))"));
    const ReportView& view = rvInstanceGetCtrl(control.instance)->view();
    const std::int64_t before = view.layout.line(4)->top;
    RVTableBlock& table = *control.instance.table;
    auto insert = [&](int row, double value) {
        auto* added = table.rows().newRow();
        table.rows().storeValue(*added, 1, value);
        table.rows().primary.insert(table.rows().primary.begin() + row, added);
        rowsInserted(control.instance, row, 1);
    };
    insert(1, 2);
    table.rows().storeValue(*table.row(4), 1, 4.0);
    itemChanged(control.instance, 4, 1);
    insert(0, 1);
    EXPECT_EQ(rvInstanceGetCtrl(control.instance)->view().layout.line(6)->top, before + 40);
}

TEST(Control, GrowsARowWhenAnotherFormatNeedsMoreLines) {
    ControlWindow control(report({1, 2}, uR"(
        rowvane(units=1) header(height=0) detail(height=20 height.autosize=yes) footer(height=0)
        compute(band=detail name=c x="0" y="0" width="40" height="18" height.autosize=yes expression="a"))"));
    RVRowvaneCtrl& shown = *rvInstanceGetCtrl(control.instance);
    EXPECT_EQ(shown.view().layout.line(1)->top, 20);
    EXPECT_EQ(modifyProperties(control.instance, u"c.format='0 \"and and and and\"'"), u"");
    EXPECT_GT(shown.view().layout.line(1)->top, 20);
}

TEST(Control, UpdatesTheGroupsWhenARowChanges) {
    ControlWindow control(report({1, 1, 2}, uR"=(
        rowvane(units=1) detail(height=10)
        group(level=1 by=("a"))
        compute(name=s band=detail x="0" y="0" width="9" height="9" expression="sum(a for group 1)"))="));
    RVInstance& instance = control.instance;
    rvInstanceGetCtrl(instance)->view();
    instance.table->rows().storeValue(*instance.table->row(1), 1, 2.0);
    itemChanged(instance, 1, 1);
    instance.view->bringUpToDate();
    EXPECT_EQ(instance.groupBreaks.firstLevelThatBreaks(1), 0);
    EXPECT_EQ(instance.groupBreaks.firstLevelThatBreaks(2), -1);
    EXPECT_EQ(evaluateText(instance, u"sum(a for group 1)", 3), u"4");
}

TEST(Control, LaysOutAgainAfterChangesOfItsDefinitionAndSize) {
    ControlWindow control(report(50, redRows));
    ReportView& view = rvInstanceGetCtrl(control.instance)->view();
    view.scrollY = 200;
    rvVisibleRowsCompute(view);
    EXPECT_EQ(modifyProperties(control.instance, u"rowvane.detail.height=30"), u"");
    rvInstanceGetCtrl(control.instance)->bringUpToDate();
    EXPECT_EQ(control.instance.table->firstVisibleRow, 10);
    EXPECT_EQ(control.image().at(5, 35), red);

    moveWindow(control.window, 0, 0, 100, 200);
    control.image();
    EXPECT_EQ(control.instance.table->lastVisibleRow, 15);
}

TEST(Control, MovesTheCurrentCell) {
    ControlWindow control(report(3, withValues({redRows}, uR"({}
        column(band=detail id=1 name=a x="20" y="0" width="40" height="20" tabsequence=10))")));
    std::vector<std::intptr_t> told;
    control.instance.owner.listener = [&](RVInstance& teller, RVNotifyCode code) {
        if (code == RVNotifyCode::ItemFocusChanged) told = {teller.owner.words()[0], teller.owner.words()[2]};
    };
    rvInstanceGetCtrl(control.instance)->SetRowFocusIndicator(1, {});
    control.image();
    rvSetEditCell(control.instance, 1, 1);
    EXPECT_EQ(told, (std::vector<std::intptr_t>{2, 1}));
    EXPECT_EQ(control.instance.table->currentRow, 1);
    EXPECT_FALSE(updateRegion(control.window).isEmpty());
    control.image();
    rvSetEditCell(control.instance, -1);
    EXPECT_EQ(control.instance.table->currentColumn, 0);
}

TEST(Control, SelectsTheCurrentRowOfAList) {
    constexpr std::uint32_t list = 4;
    ControlWindow control(report(3, redRows), list);
    RVInstance& instance = control.instance;
    rvSetEditCell(instance, 1);
    rvSetEditCell(instance, 2);
    EXPECT_FALSE(instance.selectedRows.contains(instance.table->row(1)->id));
    EXPECT_TRUE(instance.selectedRows.contains(instance.table->row(2)->id));
}

TEST(Control, PlaysAnimatedPictures) {
    systemClock().set({});
    const std::u16string picture = fromUtf8(sourceFolder() + "/tests/platform/draw/pictures/moving.gif");
    ControlWindow control(report(1, withValues({picture}, uR"(
        rowvane(units=1) header(height=0) detail(height=20) footer(height=0)
        bitmap(band=detail name=p filename="{}" x="0" y="0" width="40" height="20"))")));
    const std::uint32_t blue = pixelOf(0xFF0000);
    auto rightHalf = [&] { return control.image().at(30, 10); };
    EXPECT_EQ(rightHalf(), red);
    systemClock().advance(std::chrono::milliseconds(199));
    EXPECT_EQ(rightHalf(), red);
    systemClock().advance(std::chrono::milliseconds(1));
    EXPECT_EQ(rightHalf(), blue);
    systemClock().advance(std::chrono::milliseconds(300));
    EXPECT_EQ(rightHalf(), red);
    EXPECT_EQ(modifyProperties(control.instance, u"destroy p"), u"");
    systemClock().advance(std::chrono::milliseconds(500));
    EXPECT_EQ(rightHalf(), white);
    systemClock().followMachine();
}

TEST(Control, NotifiesItsParentWindow) {
    static std::vector<std::uintptr_t> told;
    registerWindowClass(
        {.name = u"owner of a control",
         .procedure = [](WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
             if (message == WM_COMMAND) told.push_back(wParam);
             return defaultWindowProcedure(window, message, wParam, lParam);
         }});
    WindowHandle parent = createWindow({.className = u"owner of a control", .width = 200, .height = 200});
    auto instance = report(1, redRows).release();  // the window owns it
    WindowHandle window = createWindow({.className = controlWindowClass(),
                                        .style = WS_CHILD | WS_VISIBLE,
                                        .width = 100,
                                        .height = 60,
                                        .parent = parent,
                                        .id = 7,
                                        .parameter = reinterpret_cast<void*>(std::uintptr_t{instance->id})});
    told.clear();
    moveWindow(window, 0, 0, 50, 60);
    EXPECT_EQ(told, std::vector<std::uintptr_t>{0x0910'0007});
    told.clear();
    setFocus(window);
    setFocus(parent);
    EXPECT_EQ(told, (std::vector<std::uintptr_t>{0x0906'0007, 0x0905'0007}));
    destroyWindow(parent);
}

TEST(Control, CanBeDestroyedWhileItProcessesAMessage) {
    auto instance = report(1, redRows);
    std::uint32_t id = instance->id;
    instance->owner.listener = [](RVInstance& control, RVNotifyCode code) {
        if (code == RVNotifyCode::HitTest) destroyWindow(static_cast<WindowHandle>(control.window));
    };
    WindowHandle window = createWindow({.className = controlWindowClass(),
                                        .width = 100,
                                        .height = 100,
                                        .parameter = reinterpret_cast<void*>(std::uintptr_t{id})});
    (void)instance.release();
    EXPECT_EQ(sendMessage(window, WM_CLOSE), 0);
    EXPECT_TRUE(isWindow(window));
    EXPECT_EQ(sendMessage(window, WM_NCHITTEST), -1);
    EXPECT_FALSE(isWindow(window));
    EXPECT_EQ(findInstance(id), nullptr);
}

TEST(Control, FindsItsReportByTheTextOfTheWindow) {
    auto make = [](std::u16string_view text, void* parameter = nullptr) {
        return createWindow({.className = controlWindowClass(),
                             .text = text,
                             .width = 50,
                             .height = 50,
                             .parameter = parameter});
    };
    WindowHandle list = make(u"typ(crosstab)");
    ASSERT_NE(instanceOfWindow(list), nullptr);
    EXPECT_NE(instanceOfWindow(list)->findObject(u"r1"), nullptr);

    int stranger = 0;
    for (WindowHandle empty : {make(u"typ(nothing)"), make(u""), make(u"(", &stranger)}) {
        EXPECT_TRUE(isWindow(empty));
        EXPECT_EQ(instanceOfWindow(empty), nullptr);
        destroyWindow(empty);
    }
    destroyWindow(list);
}
