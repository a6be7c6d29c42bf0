/*
 * Checks a control that is used as a data store without a window: moving the current row, the
 * events this sends, and reading column values, computed fields and column types. Definitions
 * contain their rows in data(), so no database takes part. A handler gets the host pointer that
 * was given to compileControl, fetches the details of an event with rvGetNotifyArgs, and answers
 * with rvSetRC instead of its return value. A handler may move the row again, so calls can be
 * nested.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

namespace {

// The events that an event handler has received, and its answer to a change of the current row.
struct EventHandler {
    // One notification: its code and the first two words of its arguments. The defaulted
    // comparison lets a test compare whole sequences of events.
    struct Event {
        std::uintptr_t code;
        std::intptr_t first, second;
        bool operator==(const Event&) const = default;
    };
    std::vector<Event> events;
    std::int32_t answer = 0;
    // A row to select when a change is reported; 0 leaves the row alone.
    std::int32_t nextRow = 0;
};

constexpr std::uintptr_t rowChanged = RV_EVENT_ROW_CHANGED, rowChanging = RV_EVENT_ROW_CHANGING;

std::int32_t handleEvent(RVHandle control, std::uint32_t message, std::uintptr_t wParam, std::intptr_t,
                         void* host) {
    EXPECT_EQ(message, 0x111u);
    EventHandler& handler = *static_cast<EventHandler*>(host);
    const std::intptr_t* words = rvGetNotifyArgs(nullptr, control);
    handler.events.push_back({wParam >> 16, words[0], words[1]});
    // The answer to a planned change is stored in the control: 1 prevents the move and 0 allows
    // it.
    if (wParam >> 16 == rowChanging) rvSetRC(nullptr, handler.answer, control);
    // This call runs inside the rvSetCurrentRowCol that caused the event, so its own rowChanging
    // is recorded before the outer call returns.
    if (wParam >> 16 == rowChanged && handler.nextRow != 0) rvSetCurrentRowCol(control, handler.nextRow, 0);
    return 7;  // this isn't the answer
}

}  // namespace

TEST(RowFocus, MovesIfTheEventHandlerAgrees) {
    EventHandler handler;
    RVHandle control = compileControl(&handler, uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id"))
        data(1 2 3))");
    // With this setting rvCreateWindow returns null although the control remains usable. The
    // previous setting is kept and restored, so that other tests don't inherit this one.
    std::int32_t before = rvSetDataStoreHWndBehavior(0);
    EXPECT_EQ(rvCreateWindow(nullptr, nullptr, RV_STYLE_DATA_STORE, 0, 0, 0, 0, nullptr, 0, nullptr, control),
              nullptr);
    rvSetDataStoreHWndBehavior(before);
    // Installed after the creation, so the recorded events are those of the moves below.
    DS_SetNotifyFunc(control, handleEvent);

    const std::intptr_t start = rvSendMessage(control, RV_MSG_CURRENT_ROW, 0, 0);
    handler.answer = 1;
    // The call returns 0 even if the handler prevents the move. The current row and the missing
    // rowChanged event show the refusal.
    EXPECT_EQ(rvSetCurrentRowCol(control, 2, 0), 0);
    EXPECT_EQ(rvSendMessage(control, RV_MSG_CURRENT_ROW, 0, 0), start);
    EXPECT_EQ(handler.events, (std::vector<EventHandler::Event>{{rowChanging, start, 2}}));

    handler.events.clear();
    handler.answer = 0;
    EXPECT_EQ(rvSetCurrentRowCol(control, 2, 0), 0);
    EXPECT_EQ(rvSendMessage(control, RV_MSG_CURRENT_ROW, 0, 0), 2);
    EXPECT_EQ(handler.events,
              (std::vector<EventHandler::Event>{{rowChanging, start, 2}, {rowChanged, 2, 0}}));

    // If the event handler selects another row itself, it isn't notified of this change again.
    handler.events.clear();
    handler.nextRow = 3;
    EXPECT_EQ(rvSetCurrentRowCol(control, 1, 0), 0);
    EXPECT_EQ(rvSendMessage(control, RV_MSG_CURRENT_ROW, 0, 0), 3);
    // The move from 2 to 1 is completed and reported, then the handler moves on from 1 to 3. That
    // second move is still announced in advance, but no rowChanged for row 3 follows.
    EXPECT_EQ(handler.events, (std::vector<EventHandler::Event>{
                                  {rowChanging, 2, 1}, {rowChanged, 1, 0}, {rowChanging, 1, 3}}));
    rvFree(control);
}

TEST(Events, ContainTheObjectAndTheTypedText) {
    std::u16string told;
    RVHandle control = compileControl(&told, uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id"))
        data(1 2 3)
        column(name=number band=detail id=1 x="0" y="0" width="9" height="9" tabsequence=10))");
    DS_SetNotifyFunc(control,
                     [](RVHandle teller, std::uint32_t, std::uintptr_t wParam, std::intptr_t, void* host) {
                         if (wParam >> 16 != RV_EVENT_ITEM_CHANGED) return 0;
                         const std::intptr_t* words = rvGetNotifyArgs(nullptr, teller);
                         // The words contain addresses as integers: word 1 is the name of the
                         // object, and word 2 is the typed text.
                         auto text = [&](int word) { return reinterpret_cast<const char16_t*>(words[word]); };
                         static_cast<std::u16string*>(host)->append(text(1)).append(u"=").append(text(2));
                         return 0;
                     });
    EXPECT_EQ(rvSetCurrentRowCol(control, 2, 1), 0);
    EXPECT_EQ(rvSetCurrentText(control, u"17"), 0);
    // Accepting the text makes it the value of the item. The handler appends at each change, so
    // the exact match below also shows that the three calls caused a single event.
    EXPECT_EQ(rvSendMessage(control, RV_MSG_ACCEPT_TEXT, 0, 0), 1);
    EXPECT_EQ(told, u"number=17");
    rvFree(control);
}

TEST(ColumnValues, KeepTheirPositionsWhenOneChanges) {
    // In the definition ~t stands for a tab between the shown text and the stored value, and a
    // slash separates the entries. The list starts with two.
    RVHandle control = compileControl(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=datetime name=d dbname="d" values="Start~t2003-07-04/End~t2003-07-05")))");
    // The first call appends the entry, and the others replace it.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(rvSetColumnValue(control, 1, u"Stop\t2003-07-05", 3), 0);
    char16_t text[32];
    EXPECT_EQ(rvGetColumnValue(control, 1, text, 32, 3), 0);
    EXPECT_EQ(std::u16string(text), u"Stop\t2003-07-05");
    // The list has three entries, so position 5 has no code. After the reset below, even position
    // 1 gives another error, because the column has no list any more.
    EXPECT_EQ(rvGetColumnValueLength(control, 1, 5), RV_ERR_NO_CODE);
    EXPECT_EQ(rvResetColumnValues(control, 1), 0);
    EXPECT_EQ(rvGetColumnValueLength(control, 1, 1), RV_ERR_NO_COLUMN_OBJECT);
    rvFree(control);
}

TEST(ComputedField, IsReadLikeAColumn) {
    RVHandle control = compileControl(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id"))
        data(1 2 null)
        compute(name=half band=detail x="0" y="0" width="9" height="9" format="0.00" expression="id / 2"))");
    // A computed field gets a number like that of a column, so the same functions read both.
    const std::int32_t half = rvGetColumnNumber(control, u"half");
    double value = 0;
    EXPECT_EQ(rvGetItemDouble(control, 1, half, &value, RV_PRIMARY, 0), 0);
    // The id is a whole number, but 1 / 2 keeps its fraction.
    EXPECT_EQ(value, 0.5);
    // Row 3 exists and its id is null, so there is no value to return. Row 4 is past the end, and
    // half + 1 is no column; each case has its own error code.
    EXPECT_EQ(rvGetItemDouble(control, 3, half, &value, RV_PRIMARY, 0), RV_ERR_NAME);
    EXPECT_EQ(rvGetItemDouble(control, 4, half, &value, RV_PRIMARY, 0), RV_ERR_ROW);
    EXPECT_EQ(rvGetItemDouble(control, 1, half + 1, &value, RV_PRIMARY, 0), RV_ERR_COLUMN);
    char16_t text[8];
    // Read as a string, the value 2 / 2 = 1 takes the format of the field, 0.00.
    EXPECT_EQ(rvGetItemString(control, 2, half, text, 8, RV_PRIMARY, 0), 0);
    EXPECT_EQ(std::u16string(text), u"1.00");
    rvFree(control);
}

TEST(ColumnTypes, AreReturnedAsStoredAndAsRead) {
    RVHandle control = compileControl(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=timestamp name=t dbname="t")
            column=(type=blob name=b dbname="b")
            column=(type=ulong name=u dbname="u")))");
    // The last entry is for column 4, which the definition doesn't have, and both functions answer
    // it with -2. A timestamp is read as text, a blob gives -5, and an unsigned long has the same
    // type in both.
    const std::int32_t stored[] = {6, 7, RV_ULONG, -2}, read[] = {RV_TEXT, -5, RV_ULONG, -2};
    for (int column = 1; column <= 4; ++column) {
        EXPECT_EQ(rvGetItemType(control, column), stored[column - 1]) << column;
        EXPECT_EQ(rvGetColumnType(control, column), read[column - 1]) << column;
    }
    rvFree(control);
}
