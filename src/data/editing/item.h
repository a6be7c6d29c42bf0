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
    bool original = false;  // the value that was retrieved
};

// Converts a number of the C interface, such as a row or a level, to one that starts at 0. Returns -1 for
// numbers less than 1.
constexpr int countedFrom0(int number) {
    return number > 0 ? number - 1 : -1;
}

// Finds the record that contains an item. Checks the column, the buffer and the row, in this order, and
// returns the error code of the first one that doesn't exist.
int findItem(RVInstance&, const ItemPlace&, RVRowRecord*&);

// Gets a value with the type of its column.
int rvItemGet(RVInstance&, const ItemPlace&, CellValue&);
int rvItemGetDouble(RVInstance&, const ItemPlace&, double&);
int rvItemGetDecimal(RVInstance&, const ItemPlace&, Decimal&);
int rvItemGetDateTime(RVInstance&, const ItemPlace&, DateTime&);
// Returns the number of bytes in which the C interface returns a value. Returns 0 for strings, and for blobs,
// which it can't return as items.
int valueSize(RVColumnType);
// Returns the number of characters of a string, or the number of bytes of any other value.
int rvItemGetLength(RVInstance&, const ItemPlace&);

// Gets any value as a string, with the default format of its type.
int rvItemGetText(RVInstance&, const ItemPlace&, std::u16string&);

// Changes an item, and updates everything that depends on it.
int rvItemSetTyped(RVInstance&, const ItemPlace&, const CellValue&);
// Changes an item to a value that the user has entered. If the database already has this value, the item is
// marked as unchanged.
int setItemFromUser(RVInstance&, const ItemPlace&, const CellValue&);
// Marks an item as unchanged if it has its database value again. `wasChanged` specifies whether the item was
// marked as changed before it got this value.
void forgetChange(RVInstance&, const ItemPlace&, bool wasChanged);
// Sets an item to null. `RVColumnType` is the type that the caller expects; the column must have a similar
// one.
int rvItemSetNull(RVInstance&, const ItemPlace&, RVColumnType);
// Converts a text to the type of the column and sets the item, without checking any rules. Without a text,
// the item becomes null. Returns RV_ERR_HANDLE if the column contains dates and the text isn't one.
int setItemFromText(RVInstance&, const ItemPlace&, std::optional<std::u16string_view>);

// Functions that get or set the RVItemStatus of an item or a row.
int rvItemGetStatus(RVInstance&, const ItemPlace&);
int rvItemSetStatus(RVInstance&, const ItemPlace&, int status);
int rvRowGetStatus(RVInstance&, int row, int buffer);
int rvRowSetStatus(RVInstance&, int row, int buffer, int status);

}  // namespace rowvane
