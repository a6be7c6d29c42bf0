#pragma once

#include <cstdint>
#include <optional>

namespace rowvane {

class RVInstance;

// The cell in which the user types. Rows from 0, columns from 1.

// Goes to a cell: for column 0 to the first in the row that the tab key reaches, for row -1 nowhere. From a
// cell that is hidden or protected on to the next one that is open; to the row alone when there is none.
// False when the owner wants to stay in the row. What was typed and not accepted is lost.
bool rvSetEditCell(RVInstance&, int row, int column = 0);

// Goes to another row in the same column, or in one that is open there. False when the owner wants to stay.
bool rvSetCurrentRow(RVInstance&, int row);

// The current row has another number, or is gone for -1; nobody is asked or told.
void renumberCurrentRow(RVInstance&, int row);

// A column that the user can go into: this one, or for 0 the first that the tab key reaches. 0 when there is
// none. Where a detail band shows several rows, each has cells of its own. Implemented in column/.
int enterableColumn(const RVInstance&, int column, int rowInDetail);
// The nearest cell that is neither hidden nor protected on the way of the tab key, which goes on from line to
// line. Implemented in column/.
struct EditCell {
    int row = -1, column = 0;
    bool operator==(const EditCell&) const = default;
};
enum class TabWay : std::uint8_t { HereOrNext, Next, Prior };
std::optional<EditCell> openCell(RVInstance&, EditCell from, TabWay);
bool isOpenCell(RVInstance&, EditCell);
// The column in which the user goes on in the current row when some may be hidden or protected by now: the
// same one, if it can be. Implemented in column/.
int columnStillOpen(RVInstance&);

}  // namespace rowvane
