#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/types.h"
#include "platform/values/cell_value.h"

namespace rowvane {

class RVGob;
class RVInstance;
class RVRowRecord;

// The items of a control as hosts name them: rows and columns from 1, buffers by their code. The results are
// those of the interface for hosts: 0 done, -1 no such row, -2 no such column, -4 the column can't give or
// take such a value, -5 no such buffer, -6 there is no value. While the control looks for something, these
// are still items of the data.

struct ItemPlace {
    int row;
    int column;
    int buffer = 0;         // an RVBuffer
    bool original = false;  // the value as it was retrieved
};
inline constexpr int wrongItemType = -4, noItemValue = -6;

// The record of the item's row. The result tells whether column, buffer and row exist, in this order.
int findItem(RVInstance&, const ItemPlace&, RVRowRecord*&);

// The value in the form of its column.
int rvItemGet(RVInstance&, const ItemPlace&, CellValue&);
int rvItemGetDouble(RVInstance&, const ItemPlace&, double&);
int rvItemGetDecimal(RVInstance&, const ItemPlace&, RVDecimal&);
int rvItemGetDateTime(RVInstance&, const ItemPlace&, RVDateTime&);
// The bytes in which a value travels to programs; 0 for texts, and for blobs, which don't.
int valueSize(RVColumnType);
// Characters of a text, bytes of any other value.
int rvItemGetLength(RVInstance&, const ItemPlace&);

// Any value as a text, with the default format of its type.
int rvItemGetText(RVInstance&, const ItemPlace&, std::u16string&);

// --- What computed fields answer
// Reading takes them for columns: their numbers start here. In objects/; rows from 0, -2 without such a
// field.
inline constexpr int firstComputedField = 1001;
int rvComputeItemGetDouble(RVInstance&, int number, int row, double&);
int rvComputeItemGetDecimal(RVInstance&, int number, int row, RVDecimal&);
int rvComputeItemGetDateTime(RVInstance&, int number, int row, RVDateTime&);
// In the display format of the field.
int rvComputeItemGetString(RVInstance&, int number, int row, std::u16string&);
// The most characters that its values take.
int rvComputeItemGetLength(RVInstance&, int number);
// The number by which hosts read what an object shows: of its column or computed field, 0 without either.
int itemNumber(const RVGob&);
// The number of a column by its name or that of the object that shows it, or of a computed field; 0 for none.
int columnNumber(const RVInstance&, std::u16string_view name);

// Changes an item, and all that depends on it.
int rvItemSetTyped(RVInstance&, const ItemPlace&, const CellValue&);
// Takes the value away, of a column that could hold one of this type.
int rvItemSetNull(RVInstance&, const ItemPlace&, RVColumnType);
// The same from a text that is converted without any further check; none for no value. -5 when it isn't a
// date.
int rvSetItemFromText(RVInstance&, const ItemPlace&, std::optional<std::u16string_view>);

// Whether an item was changed (0, 1), or a row (0 no, 1 yes, 2 new, 3 new and changed): what the next update
// writes.
int rvItemGetStatus(RVInstance&, const ItemPlace&);
int rvItemSetStatus(RVInstance&, const ItemPlace&, int status);
int rvRowGetStatus(RVInstance&, int row, int buffer);
int rvRowSetStatus(RVInstance&, int row, int buffer, int status);

}  // namespace rowvane
