/*
 * Lets a scripted user rearrange the lists of a crosstab by dragging and checks what the report
 * then shows. Each test gets a fresh crosstab from sales(), sets user.does and then calls
 * runCrosstabDialog, which runs the callback while the dialog is open and returns true only in the
 * test that presses OK. Drags name a list and a position counted from one, so each drag depends on
 * the state left by the one before.
 */
#include "dialogs/crosstab_dialog.h"

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_requests.h"
#include "data/retrieve/retrieve.h"
#include "layout/control_setup.h"
#include "platform/window/window_messages.h"
#include "tests/dialogs/simulated_user.h"
#include "tests/support/compile_report.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

namespace {

constexpr int columns = 111, rows = 112, values = 113, source = 114;

std::unique_ptr<RVInstance> sales() {
    std::shared_ptr<Database> database = std::move(*connectDatabase({.database = u":memory:"}));
    for (const char16_t* statement :
         {u"CREATE TABLE sale (city TEXT, year INTEGER, amount REAL)",
          u"INSERT INTO sale VALUES ('Rome', 2024, 1), ('Oslo', 2025, 2), ('Rome', 2025, 4)"}) {
        auto cursor = database->openCursor();
        // EXPECT is used because ASSERT returns without a value, which a function with a result
        // does not allow.
        EXPECT_TRUE(cursor->prepare(statement) && cursor->execute());
    }
    // The delimiter with the equals sign is needed because the text contains a parenthesis
    // followed by a quote, which would end a plain raw string.
    auto crosstab = compileReport(uR"=(
        release 10.5; rowvane(processing=4 crosstab.dynamic=yes)
        table(retrieve="SELECT * FROM sale")
        crosstab(band=foreground columns="year" rows="city" values="sum(amount for crosstab)"))=");
    crosstab->table->transaction.bound = database;
    setUpDataStore(*crosstab);
    crosstab->noUserPrompt = false;
    return crosstab;
}

}  // namespace

TEST(CrosstabDialog, AppliesTheListsThatTheUserFills) {
    using Texts = std::vector<std::u16string>;
    // Covers both orders: rows retrieved before the dialog must be rearranged by it, and rows
    // retrieved afterwards must follow the new lists.
    for (const bool hasRows : {false, true}) {
        auto crosstab = sales();
        if (hasRows) EXPECT_EQ(rvTableRetrieve(*crosstab), 2);
        SimulatedUser user;
        UserInterfaceScope here{user};
        user.does = [](Dialog& dialog) {
            EXPECT_EQ(itemsOf(dialog, source), (Texts{u"city", u"year", u"amount"}));
            // Moves year behind city in the rows and so empties the columns, which puts OK out of
            // reach.
            dragItem(dialog, columns, 1, rows, 2);
            EXPECT_FALSE(dialog.canReach(acceptButton)) << "there are no columns";
            dragItem(dialog, rows, 1, columns);
            dragItem(dialog, values, 1, rows, 2);
            // Dropped among the rows, the value loses its aggregate and becomes plain amount;
            // dragged back, it becomes a sum again. The text column city becomes a count instead.
            EXPECT_EQ(itemsOf(dialog, rows), (Texts{u"year", u"amount"}));
            dragItem(dialog, rows, 2, values);
            dragItem(dialog, source, 1, values, 2);
            EXPECT_EQ(itemsOf(dialog, values),
                      (Texts{u"sum(amount for crosstab)", u"count(city for crosstab)"}));
            // Dropping on 0 takes the item out of the list, so just the sum is left when OK is
            // pressed.
            dragItem(dialog, values, 2, 0);
            press(dialog, acceptButton);
        };
        EXPECT_TRUE(runCrosstabDialog(*crosstab));
        if (!hasRows) EXPECT_EQ(rvTableRetrieve(*crosstab), 2);
        // Years are now the rows and cities the columns, Oslo before Rome. Oslo has no sale in
        // 2024, hence the empty field before the 1.
        EXPECT_EQ(toUtf8(describeReport(*crosstab, u"rowvane.data")), "2024\t\t1\r\n2025\t2\t4");
    }
}

// No other list accepts the value, so it would be lost.
TEST(CrosstabDialog, KeepsAValueThatNoOtherListAccepts) {
    auto crosstab = sales();
    // Without an aggregate the value cannot be turned into a row, unlike the sum that the previous
    // test drags there.
    modifyReport(*crosstab, u"rowvane.crosstab.values=\"amount\"");
    SimulatedUser user;
    UserInterfaceScope here{user};
    user.does = [](Dialog& dialog) {
        dragItem(dialog, values, 1, rows);
        EXPECT_EQ(itemsOf(dialog, values).size(), 1u);
        EXPECT_EQ(itemsOf(dialog, rows).size(), 1u);
    };
    EXPECT_FALSE(runCrosstabDialog(*crosstab)) << "nobody pressed OK";
    EXPECT_EQ(toUtf8(describeReport(*crosstab, u"rowvane.crosstab.rows")), "city");
}

TEST(CrosstabDialog, CanBeClosedWithKeys) {
    auto crosstab = sales();
    SimulatedUser user;
    UserInterfaceScope here{user};
    user.does = [](Dialog& dialog) {
        // The limit of 20 ends the loop if a list swallows Tab, so the test fails at the next
        // check instead of hanging.
        for (int key = 0; key < 20 && windowId(focusWindow()) != acceptButton; ++key) typeKey(VK_TAB);
        EXPECT_EQ(windowId(focusWindow()), acceptButton) << "the lists keep the key";
        while (windowId(focusWindow()) != source) typeKey(VK_TAB);
        typeKey(VK_ESCAPE);
        EXPECT_FALSE(dialog.isOpen());
    };
    EXPECT_FALSE(runCrosstabDialog(*crosstab));
}
