/*
 * Drives the prompt for retrieval criteria with a scripted user, against an in-memory database.
 * The fixture builds a report over a small table, and a test stores a callback in user.does before
 * it makes the call that opens the dialog, because the callback runs inside that call. The
 * callback finds the grid through its child window, which is a report instance of its own, and
 * types criteria into its cells. The tests then compare the retrieved rows, the returned criteria
 * text or the messages shown. The last test opens the same grid as a property page, without the
 * scripted callback.
 */
#include "dialogs/criteria_dialog.h"

#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "data/retrieve/retrieve.h"
#include "layout/control_setup.h"
#include "platform/window/message_queue.h"
#include "platform/window/property_page.h"
#include "platform/window/window_messages.h"
#include "tests/dialogs/simulated_user.h"
#include "tests/support/compile_report.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

namespace {

constexpr int reportId = 111;

// Replaces the criterion in a cell of the grid.
void typeInto(WindowHandle dialog, int row, int column, std::u16string_view text) {
    RVInstance& report = *instanceOfWindow(childWithId(dialog, reportId));
    acceptText(report);
    // Goes to the next row first, so that the following call is a real change of cell even if the
    // target is already current. RestrictsTheRetrievedRows needs this: cell (0, 2) is current when
    // it types there.
    rvSetEditCell(report, row + 1, column);
    rvSetEditCell(report, row, column);
    setFocus(WindowHandle{report.window});
    dispatchMessages();
    // Selects the whole text (0 to -1), so that the typed characters replace the old criterion
    // instead of being added to it.
    sendMessage(focusWindow(), EM_SETSEL, 0, -1);
    typeText(text);
}

class CriteriaDialog : public testing::Test {
 protected:
    void SetUp() override {
        // A :memory: database lives only as long as its connection, so the report has to be bound
        // to this object and cannot connect again.
        std::shared_ptr<Database> database = std::move(*connectDatabase({.database = u":memory:"}));
        for (const char16_t* statement :
             {u"CREATE TABLE emp (name TEXT, town TEXT, pay REAL)",
              u"INSERT INTO emp VALUES ('Ann', 'Rome', 1), ('Bob', 'Oslo', 2), ('O''Hara', 'Rome', 4)"}) {
            auto cursor = database->openCursor();
            // A failed assertion here leaves SetUp, and the test body is then not run against half
            // a table.
            ASSERT_TRUE(cursor->prepare(statement) && cursor->execute());
        }
        // The WHERE clause mixes OR with partial parentheses on purpose. AND binds tighter than
        // OR, so criteria appended without parentheses around the whole clause would let Ann
        // through, since her pay of 1 meets pay < 2 alone.
        report = compileReport(uR"(
            release 10.5; detail(height=20)
            table(column=(type=char(9) name=name dbname="emp.name" criteria.dialog=yes)
                column=(type=char(9) name=town dbname="emp.town" criteria.dialog=yes
                    values="Roma~tRome/Oslo~tOslo")
                column=(type=number name=pay dbname="emp.pay")
                retrieve="SELECT name, town, pay FROM emp WHERE (pay < 2) OR pay > 1")
            column(band=detail id=1 x="0" y="0" width="50" height="20")
            column(band=detail id=2 x="0" y="0" width="50" height="20" ddlb.limit=0 ddlb.allowedit=no
                criteria.required=yes))");
        report->table->transaction.bound = database;
        setUpDataStore(*report);
        report->noUserPrompt = false;
    }

    SimulatedUser user;
    // Declared after user, which it refers to, and before report, so the report is destroyed while
    // both still exist.
    UserInterfaceScope here{user};
    std::unique_ptr<RVInstance> report;
};

}  // namespace

TEST_F(CriteriaDialog, RestrictsTheRetrievedRows) {
    user.does = [&](Dialog& dialog) {
        RVInstance& grid = *instanceOfWindow(childWithId(dialog.window(), reportId));
        // The third column has no criteria.dialog setting, so the grid hides it.
        EXPECT_EQ(toUtf8(describeProperties(grid, u"#1.visible #2.visible #3.visible")), "1\n1\n0");
        typeInto(dialog.window(), 0, 1, u"like O%");
        typeKey(VK_RETURN);
        EXPECT_TRUE(dialog.isOpen());
        // Return acts like OK but the required town is empty: the dialog stays open, one message
        // appears and the grid moves to the town cell.
        EXPECT_EQ(std::pair(grid.table->currentRow, grid.table->currentColumn), std::pair(0, 2));
        EXPECT_EQ(user.messages.size(), 1u);
        typeInto(dialog.window(), 0, 2, u"Roma");
        press(dialog, acceptButton);
    };
    EXPECT_EQ(rvTableRetrieve(*report), 1);
    // The user types the display value Roma, yet the row that stores Rome is found, so the code
    // table is applied before the query is built.
    EXPECT_EQ(toUtf8(describeProperties(*report, u"rowvane.data")), "O'Hara\tRoma\t4");
    EXPECT_EQ(user.messages.front(),
              "One or more values for 'town' must be provided. Only equality (=) is allowed.");

    user.does = [](Dialog& dialog) {
        RVInstance& grid = *instanceOfWindow(childWithId(dialog.window(), reportId));
        EXPECT_EQ(grid.table->criteria->rows.primary.size(), 24u);
        rvSetEditCell(grid, 0, 2);
        setFocus(WindowHandle{grid.window});
        dispatchMessages();
        // A second retrieval starts with the criteria accepted in the first, shown as Roma and not
        // as the stored Rome.
        EXPECT_EQ(toUtf8(windowText(focusWindow())), "Roma");
        press(dialog, acceptButton);  // accepts the same criteria again
    };
    EXPECT_EQ(rvTableRetrieve(*report), 1);
}

TEST_F(CriteriaDialog, RetrievesNothingUnlessTheUserAcceptsIt) {
    // Nobody presses OK, so the retrieval must end with an error and not fall back to an
    // unrestricted query.
    user.does = [](Dialog&) {};
    EXPECT_EQ(rvTableRetrieve(*report), RV_ERR_FAILED);
    report->noUserPrompt = true;
    EXPECT_EQ(rvTableRetrieve(*report), RV_ERR_FAILED);
}

TEST_F(CriteriaDialog, AsksForColumnsThatChooseFromAnotherReport) {
    ASSERT_EQ(
        modifyProperties(*report, u"#1.ddrv.name=people #1.ddrv.displaycolumn=name #1.ddrv.datacolumn=name "
                                  u"#1.ddrv.percentwidth=150"),
        u"");
    // Filled inside the callback but compared afterwards, so the test also fails if no dialog
    // opens.
    std::string widths;
    user.does = [&](Dialog& dialog) {
        RVInstance& grid = *instanceOfWindow(childWithId(dialog.window(), reportId));
        widths = toUtf8(describeProperties(grid, u"#1.ddrv.percentwidth #2.visible"));
    };
    rvTableRetrieve(*report);
    EXPECT_EQ(widths, "150\n1");
}

TEST_F(CriteriaDialog, AcceptsOnlyArgumentsThatExist) {
    const std::vector<RVArgument> arguments{{.name = u"least", .type = RVColumnType::Number}};
    user.does = [](Dialog& dialog) {
        typeInto(dialog.window(), 0, 2, u"Rome");
        typeInto(dialog.window(), 0, 3, u"> :most");
        press(dialog, acceptButton);
        EXPECT_TRUE(dialog.isOpen()) << "there is no such argument";
        typeInto(dialog.window(), 0, 3, u"> :least");
        press(dialog, acceptButton);
    };
    const auto criteria = askForCriteria(*report, u"SELECT name, town, pay FROM emp", arguments);
    ASSERT_TRUE(criteria);
    // The criteria are joined by tabs in column order; the leading tab stands for the empty name.
    EXPECT_EQ(toUtf8(*criteria), "\tRome\t> :least");
}

TEST_F(CriteriaDialog, CanBeAPageOfAPropertySheet) {
    int heard = 0;
    CriteriaPage page{*report, u"SELECT name, town, pay FROM emp", {}, [&] { ++heard; }};
    const WindowHandle sheet = createWindow({.className = u"dialog", .width = 400, .height = 300});
    // The page is passed by address, so it must outlive the window; the sheet is destroyed below
    // while page is still in scope.
    const WindowHandle window = openPropertyPage(sheet, {0, 0, 400, 300}, RV_PSXcritDlgProc, &page);
    ASSERT_TRUE(isWindow(page.report));
    EXPECT_FALSE(notifyPage(window, PageNotice::Kind::Apply)) << "a town is required";
    typeInto(window, 0, 2, u"Oslo");
    EXPECT_TRUE(notifyPage(window, PageNotice::Kind::Apply));
    // The refused Apply must not call the listener, so two notices give a count of one.
    EXPECT_EQ(heard, 1);
    EXPECT_EQ(report->lastCriteria, u"\tOslo");
    destroyWindow(sheet);
}
