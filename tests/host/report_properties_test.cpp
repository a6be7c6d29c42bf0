#include <gtest/gtest.h>

#include "control/window_procedure.h"
#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/current_cell.h"
#include "data/retrieve/retrieve.h"
#include "layout/control_setup.h"
#include "platform/database/database.h"
#include "platform/text/text.h"
#include "platform/window/window_messages.h"
#include "rowvane/file_formats.h"
#include "rowvane/window.h"
#include "saveas/save_as.h"
#include "tests/support/compile_report.h"

using namespace rowvane;

namespace {

constexpr std::uint32_t canSplit = 0x1;

// 12 rows of 20 pixels below a header of 20, 560 pixels wide, in a window of 300 by 200.
constexpr std::u16string_view rowsOf20 = uR"(
    release 10.5; rowvane(units=1) header(height=20) detail(height=20)
    table(column=(type=long name=id dbname="id") retrieve="select id from t")
    data(1,2,3,4,5,6,7,8,9,10,11,12,)
    column(name=id band=detail id=1 x="0" y="0" width="560" height="16"))";
const std::u16string grouped = std::u16string(rowsOf20) + u" group(level=1 header.height=0 by=(\"id > 4\"))";

constexpr std::u16string_view labels =
    u"release 10.5; rowvane(processing=2) table(column=(type=long name=id dbname=\"id\"))";
constexpr std::u16string_view crosstab = uR"(
    release 10.5; rowvane(processing=4)
    table(column=(type=char(9) name=a dbname="a") column=(type=number name=n dbname="n"))
    crosstab(band=foreground columns="a"))";

class ReportWindow {
 public:
    explicit ReportWindow(std::u16string_view definition) {
        auto compiled = compileReport(definition);
        instance = compiled.get();
        window_ = createWindow({.className = controlWindowClass(),
                                .style = WS_VISIBLE | canSplit,
                                .width = 300,
                                .height = 200,
                                .parameter = reinterpret_cast<void*>(std::uintptr_t{instance->id})});
        (void)compiled.release();
    }
    ~ReportWindow() { destroyWindow(window_); }

    std::string ask(std::u16string_view request) const {
        return toUtf8(describeProperties(*instance, request));
    }
    bool change(std::u16string_view statements) const {
        return modifyProperties(*instance, statements).empty();
    }

    RVInstance* instance;

 private:
    WindowHandle window_;
};

}  // namespace

TEST(ReportProperties, ScrollWithinTheReport) {
    const struct {
        const char16_t* change;
        const char16_t* request;
        const char* answer;
    } cases[] = {
        {u"", u"rowvane.verticalscrollmaximum rowvane.horizontalscrollmaximum rowvane.lastrowonpage",
         "80\n260\n8"},
        // A row is never cut off at the top of the window.
        {u"rowvane.verticalscrollposition=45", u"rowvane.verticalscrollposition rowvane.firstrowonpage",
         "40\n3"},
        {u"rowvane.verticalscrollposition=9999", u"rowvane.verticalscrollposition rowvane.lastrowonpage",
         "80\n12"},
        {u"rowvane.verticalscrollposition=-5", u"rowvane.verticalscrollposition", "0"},
        {u"rowvane.horizontalscrollposition=9999", u"rowvane.horizontalscrollposition", "260"},
        {u"rowvane.horizontalscrollsplit=150 rowvane.horizontalscrollposition2=30",
         u"rowvane.horizontalscrollsplit rowvane.horizontalscrollposition2 rowvane.horizontalscrollposition",
         "149\n30\n0"},
        {u"rowvane.horizontalscrollsplit=150 rowvane.horizontalscrollsplit=1",
         u"rowvane.horizontalscrollsplit rowvane.horizontalscrollmaximum2", "0\n0"},
    };
    for (auto& c : cases) {
        ReportWindow control(rowsOf20);
        EXPECT_TRUE(control.change(c.change)) << toUtf8(c.change);
        EXPECT_EQ(control.ask(c.request), c.answer) << toUtf8(c.change);
    }
}

constexpr std::u16string_view numbers = uR"(
    release 10.5; rowvane(units=1) detail(height=20)
    table(column=(type=long name=n dbname="n") retrieve.asneeded=yes
        retrieve="WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 25)
            SELECT n FROM numbers"))";

// There are 25 rows, which are retrieved as needed. Nine fit into the window.
struct NumbersWindow : ReportWindow {
    NumbersWindow() : ReportWindow(numbers) {
        instance->table->transaction.bound = std::move(*connectDatabase({.database = u":memory:"}));
        EXPECT_EQ(rvTableRetrieve(*instance), 10);
    }
};

TEST(ReportProperties, RetrieveMoreRowsAtTheEnd) {
    NumbersWindow control;
    for (int rows : {20, 25, 25}) {
        EXPECT_TRUE(control.change(u"rowvane.verticalscrollposition=9999"));
        EXPECT_EQ(control.instance->table->rowCount(), rows);
    }
}

TEST(ReportProperties, RetrieveAllRowsForAFile) {
    NumbersWindow control;
    const auto saved = saveRowsAs(*control.instance, {.code = RV_SAVE_CLIPBOARD});
    EXPECT_EQ(saved ? *saved : -1, 25);
}

TEST(ReportProperties, ContainAllRows) {
    for (const char16_t* property : {u"rowvane.data", u"rowvane.data.xml", u"rowvane.syntax.data"}) {
        NumbersWindow control;
        EXPECT_NE(control.ask(property).find("25"), std::string::npos) << toUtf8(property);
    }
}

TEST(ReportProperties, RetrieveAllRowsForAPreview) {
    NumbersWindow control;
    EXPECT_TRUE(control.change(u"rowvane.print.preview=yes"));
    EXPECT_EQ(control.ask(u"rowvane.lastrowonpage"), "25");
}

TEST(ReportProperties, NotifyTheHostWhenTheyScroll) {
    ReportWindow control(rowsOf20);
    std::vector<std::intptr_t> told;
    control.instance->owner.listener = [&](RVInstance& instance, RVNotifyCode code) {
        if (code == RVNotifyCode::ScrolledHorizontally || code == RVNotifyCode::ScrolledVertically)
            told.insert(told.end(), {static_cast<std::intptr_t>(code), instance.owner.words()[0]});
    };
    control.change(u"rowvane.horizontalscrollposition=10 rowvane.verticalscrollposition=20");
    control.change(u"rowvane.horizontalscrollposition=10 rowvane.verticalscrollposition=20");
    EXPECT_EQ(told, (std::vector<std::intptr_t>{0x90D, 10, 0x90E, 20}));
}

TEST(ReportProperties, ChangeWhatTheReportAllows) {
    const struct {
        std::u16string_view definition;
        const char16_t* change;
        const char16_t* request;
        const char* answer;
        bool fails = false;
    } cases[] = {
        {grouped, u"rowvane.header.1.suppress=yes rowvane.trailer.1.height=4",
         u"rowvane.header.1.suppress rowvane.header.0.suppress rowvane.trailer.1.height", "yes\nyes\n4"},
        {grouped, u"", u"rowvane.header.2.height", "!"},
        {grouped, u"", u"rowvane.bands", "header\tdetail\tsummary\tfooter\theader.1\ttrailer.1"},
        {grouped, u"rowvane.tree.indent=5", u"rowvane.tree.indent rowvane.units", "?\n1", true},
        {grouped, u"rowvane.storagepagesize=huge", u"rowvane.storagepagesize", "default", true},
        {grouped, u"rowvane.storagepagesize=MEDIUM", u"rowvane.storagepagesize", "medium"},
        {grouped, u"rowvane.selected=\"\"", u"rowvane.selected rowvane.selected.data", "\n"},
        {grouped, u"rowvane.selected=\"1/2/id\"", u"rowvane.selected", "1/2/id"},
        {grouped, u"rowvane.queryclear=no", u"rowvane.querymode", "no", true},
        {grouped, u"rowvane.querymode=yes rowvane.querysort=name", u"rowvane.querysort", "name"},
        {grouped, u"rowvane.units=2", u"rowvane.units", "1", true},
        // Definitions can contain such numbers, but changes to invalid values are ignored.
        {grouped, u"rowvane.label.width=40000 rowvane.processing=11 rowvane.print.duplex=7",
         u"rowvane.label.width rowvane.processing rowvane.print.duplex", "0\n0\n0"},
        {grouped, u"rowvane.timer_interval=0", u"rowvane.timer_interval", "60000"},
        {grouped, uR"=(create compute(band=detail expression="now()" x="0" y="0" width="9" height="9"))=",
         u"rowvane.timer_interval", "60000"},
        {grouped, u"rowvane.print.canusedefaultprinter=yes", u"rowvane.print.canusedefaultprinter", "no"},
        {grouped, u"rowvane.printer=\"\"", u"rowvane.print.canusedefaultprinter", "yes"},
        {labels, u"rowvane.print.preview=yes rowvane.print.preview=no", u"rowvane.print.preview", "yes",
         true},

        {crosstab, u"", u"rowvane.crosstab.columns rowvane.crosstab.rows rowvane.objects", "a\n?\na\tn"},
        {crosstab, uR"(rowvane.crosstab.rows="n, a" rowvane.crosstab.sourcenames="x,y")",
         u"rowvane.crosstab.rows rowvane.crosstab.sourcenames", "n, a\nx,y"},
        {crosstab, u"rowvane.crosstab.rows=\"gone\"", u"rowvane.crosstab.rows", "?", true},
        {crosstab, u"rowvane.crosstab.dynamic=yes rowvane.crosstab.dynamic=yes", u"rowvane.syntax.modified",
         "yes", true},
        {crosstab, u"rowvane.processing=1", u"rowvane.processing", "4", true},
        {crosstab, u"destroy column n", u"rowvane.column.count", "2"},
        {crosstab, uR"(create column(name=c id=1 band=detail x="0" y="0" width="9" height="9"))", u"c.width",
         "!", true},

        {grouped, uR"(
            create report(band=detail dataobject="r" x="0" y="0" width="9" height="9")
            rowvane.querymode=yes)",
         u"rowvane.nested rowvane.querymode", "yes\nno", true},
    };
    for (auto& c : cases) {
        ReportWindow control(c.definition);
        EXPECT_EQ(control.change(c.change), !c.fails) << toUtf8(c.change);
        EXPECT_EQ(control.ask(c.request), c.answer) << toUtf8(c.change);
    }
}

TEST(ReportProperties, WriteAllSettingsOfARunningControl) {
    auto compiled = compileReport(rowsOf20);
    EXPECT_EQ(describeProperties(*compiled, u"rowvane.syntax").find(u"export.pdf("), std::u16string::npos);
    setUpDataStore(*compiled);
    const std::u16string written = describeProperties(*compiled, u"rowvane.syntax");
    EXPECT_NE(written.find(u"export.pdf(method=0 )\r\n"), written.npos);
    auto again = compileReport(written);
    EXPECT_EQ(toUtf8(describeProperties(*again, u"rowvane.syntax")), toUtf8(written));
}

TEST(ReportProperties, TheCurrentCellLeavesADestroyedOrProtectedColumn) {
    ReportWindow control(
        std::u16string(rowsOf20) +
        uR"( column(name=b band=detail id=1 tabsequence=1 x="0" y="0" width="9" height="9"))");
    control.change(uR"(
        create tablecolumn(type=long name=n dbname="n")
        create column(name=n band=detail id=2 tabsequence=2 x="0" y="0" width="9" height="9"))");
    rvSetEditCell(*control.instance, 0, 2);
    ASSERT_EQ(control.instance->table->currentColumn, 2);
    for (auto [closes, opens] : {std::pair(u"n.tabsequence=0", u"n.tabsequence=2"),
                                 std::pair(u"n.protect=\"1\"", u"n.protect=\"0\""),
                                 std::pair(u"n.visible=\"0\"", u"n.visible=\"1\"")}) {
        EXPECT_TRUE(control.change(closes));
        EXPECT_EQ(control.instance->table->currentColumn, 1);
        EXPECT_TRUE(control.change(opens));
        rvSetEditCell(*control.instance, 0, 2);
    }
    EXPECT_TRUE(control.change(u"destroy column n destroy column #2 destroy column gone"));
    EXPECT_EQ(control.instance->table->currentColumn, 1);
}
