#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "control/cell_choices.h"
#include "core/rows/row_reference.h"
#include "data/editing/drop_down_report.h"
#include "platform/window/window.h"

namespace rowvane {

class RVRowvaneCtrl;

// The list that hangs below a drop-down cell while people choose: the texts of the column, or the other
// report from whose rows its values come. It belongs to one cell, and is gone as soon as people are
// elsewhere.
class DropDown {
 public:
    explicit DropDown(RVRowvaneCtrl& control) : control_(control) {}
    ~DropDown() { close(); }
    DropDown(const DropDown&) = delete;
    DropDown& operator=(const DropDown&) = delete;

    bool isOpen() const { return isWindow(list_) && isWindowVisible(list_); }

    // Below the current cell, unless the owner refuses.
    void open();
    // What is marked in it stays chosen.
    void close();
    // The same for one that doesn't always show, since people have chosen or turn to something else. False
    // when there was none.
    bool hide();
    // As hide, but the value comes back that the cell had when the list was opened.
    bool takeBack();
    // All that people chose since they came to the cell is taken back, or the text that they are typing.
    void takeBackAll();
    // Whether it is open, or was last, below the current cell.
    bool isOfThisCell() const { return currentCell() == cell_; }
    // When people may be elsewhere, or the cell offers other values by now.
    void closeElsewhere();
    // A list that always shows comes and goes with its cell.
    void keepToCell();
    // The window went to another place on the screen.
    void windowMoved();

    // WM_COMMAND of a list: false when it isn't this one.
    bool handleCommand(WindowHandle from, unsigned notification);
    // People begin to choose, or go on.
    void choosing();
    // A letter chooses the entry that it begins, also while the list is closed: those that come quickly are
    // searched together. False when there is none.
    bool letter(const RVColumnGob&, char16_t unit);
    // The entry that people are typing is marked, or at least in sight.
    void showTyped(std::u16string_view text);
    void mark(int entry);
    // As a click on the entry with this text. False when there is none.
    bool choose(std::u16string_view text);
    void wheel(int distance);

 private:
    // What a list was opened for.
    struct Cell {
        std::uint32_t row = 0;  // its id
        const void* object = nullptr;
        std::u16string values;
        bool operator==(const Cell&) const = default;
    };
    Cell currentCell() const;
    void openTexts(const RVColumnGob&);
    void openReport(const RVColumnGob&);
    void place(Size);
    void markReportRow(int row);

    // As long as people stay in a cell.
    struct Visit {
        Cell cell;
        ItemBefore before;
    };

    RVRowvaneCtrl& control_;
    WindowHandle list_;
    Visit visit_;
    Cell cell_, refused_;
    ItemBefore before_;
    Size size_;  // of its inside
    std::vector<DropDownReport::Choice> entries_;
    std::uint32_t report_ = 0;  // that is shown in place of texts
};

}  // namespace rowvane
