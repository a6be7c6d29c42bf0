#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "control/cell_choices.h"
#include "core/rows/row_reference.h"
#include "data/editing/drop_down_report.h"
#include "platform/window/window.h"

namespace rowvane {

class RVRowvaneCtrl;

// The list below a drop-down cell. It shows the entries of the column, or the rows of another report. It
// belongs to one cell, and closes when another cell becomes current.
class DropDown {
 public:
    explicit DropDown(RVRowvaneCtrl& control) : control_(control) {}
    ~DropDown() { close(); }
    DropDown(const DropDown&) = delete;
    DropDown& operator=(const DropDown&) = delete;

    bool isOpen() const { return isWindow(list_) && isWindowVisible(list_); }

    // Opens the list below the current cell, unless an event handler refuses.
    void open();
    // Closes the list. The chosen value remains in the cell.
    void close();
    // Closes the list, unless it is always shown with its cell. Returns false if no such list was open.
    bool hide();
    // Closes the list like hide(), and restores the value that the cell had when the list was opened.
    bool cancel();
    // Discards the pending edit. If there is none, restores the value that the cell had before the user first
    // chose one.
    void restoreValue();
    // Returns whether the list that is open, or was open last, belongs to the current cell.
    bool belongsToCurrentCell() const { return currentCell() == cell_; }
    // Closes the list if another cell is current, or if the cell offers other values now.
    void closeIfOutdated();
    // Opens, moves or closes a list that is always shown with its cell.
    void updatePermanentList();
    // Moves or closes the list after the window of the control was moved.
    void windowMoved();

    // Handles the WM_COMMAND notification of a list. Returns false if it isn't this one.
    bool handleCommand(WindowHandle from, unsigned notification);
    // Stores the value of the cell before the user first chooses another one.
    void rememberValue();
    // Chooses the entry that begins with the typed letter, also while the list is closed. Letters that follow
    // each other without a pause are searched as one word. Returns false if there is no such entry.
    bool letter(const RVColumnGob&, char16_t unit);
    // Removes the last typed letter from the search, even if it was refused. Selects no other entry.
    void eraseLetter();
    // Marks the entry with this text. If there is none, scrolls to the first entry that begins with it.
    void showTyped(std::u16string_view text);
    void mark(int entry);
    // Chooses the entry with this text, like a click. Returns false if there is none.
    bool choose(std::u16string_view text);
    void wheel(int distance);

 private:
    // The cell that a list was opened for.
    struct Cell {
        std::uint32_t row = 0;  // id of the record
        const void* object = nullptr;
        std::u16string values;
        bool operator==(const Cell&) const = default;
    };
    Cell currentCell() const;
    void openTexts(const RVColumnGob&);
    void openReport(const RVColumnGob&);
    void place(Size);
    void markReportRow(int row);

    // The value of a cell before the user first chose another one. It is kept until another cell is current.
    struct Visit {
        Cell cell;
        ItemBefore before;
    };

    RVRowvaneCtrl& control_;
    WindowHandle list_;
    Visit visit_;
    // For each letter of the current search, including refused ones: the letters that were searched before.
    std::vector<std::u16string> earlierLetters_;
    std::optional<std::u16string> afterBackspace_;  // the letters that were typed since the last Backspace
    Cell cell_, refused_;
    ItemBefore before_;
    Size size_;  // without its border
    std::vector<DropDownReport::Choice> entries_;
    std::uint32_t report_ = 0;  // id of the report that is shown instead of texts
};

}  // namespace rowvane
