#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/types.h"
#include "objects/computed_items.h"
#include "platform/values/cell_value.h"

namespace rowvane {

class RVInstance;
class RVRowRecord;

// Reads and changes the items of a control for host programs. Rows and columns begin with 1. The functions
// return 0 or an RVApiResult, see rowvane/items.h. In query mode, they still refer to the data, not to the
// criteria. Functions that read items accept computed fields as columns.

struct ItemPlace {
    int row;
    int column;
    int buffer = 0;         // an RVBuffer
    bool original = false;  // the value as it was retrieved
};

// What programs count from 1, rows and levels, as everybody else does; -1 for what is no such number, however
// far off.
constexpr int countedFrom0(int number) {
    return number > 0 ? number - 1 : -1;
}

// The record of the item's row. The result tells whether column, buffer and row exist, in this order.
int findItem(RVInstance&, const ItemPlace&, RVRowRecord*&);

// The value in the form of its column.
int rvItemGet(RVInstance&, const ItemPlace&, CellValue&);
int rvItemGetDouble(RVInstance&, const ItemPlace&, double&);
int rvItemGetDecimal(RVInstance&, const ItemPlace&, Decimal&);
int rvItemGetDateTime(RVInstance&, const ItemPlace&, DateTime&);
// The bytes in which a value travels to programs; 0 for texts, and for blobs, which don't.
int valueSize(RVColumnType);
// Characters of a text, bytes of any other value.
int rvItemGetLength(RVInstance&, const ItemPlace&);

// Any value as a text, with the default format of its type.
int rvItemGetText(RVInstance&, const ItemPlace&, std::u16string&);

// Changes an item, and all that depends on it.
int rvItemSetTyped(RVInstance&, const ItemPlace&, const CellValue&);
// The same for a value that people give: where it is the one that the database has, there is nothing to save.
int setItemFromUser(RVInstance&, const ItemPlace&, const CellValue&);
// The same for an item that has got its value back. `wasChanged` tells whether it had another one before.
void forgetChange(RVInstance&, const ItemPlace&, bool wasChanged);
// Takes the value away, of a column that could hold one of this type.
int rvItemSetNull(RVInstance&, const ItemPlace&, RVColumnType);
// Converts a text to the type of the column and sets the item, without checking any rules. Without a text,
// the item becomes null. Returns RV_ERR_HANDLE if the column contains dates and the text isn't one.
int setItemFromText(RVInstance&, const ItemPlace&, std::optional<std::u16string_view>);

// An RVItemStatus of an item or a row.
int rvItemGetStatus(RVInstance&, const ItemPlace&);
int rvItemSetStatus(RVInstance&, const ItemPlace&, int status);
int rvRowGetStatus(RVInstance&, int row, int buffer);
int rvRowSetStatus(RVInstance&, int row, int buffer, int status);

}  // namespace rowvane
