/*
 * Reads, tests and changes single items of a control by row and column number. Reads run in
 * askControl and changes in withRows. Typed reads share getItem, lengths of texts share lengthOf,
 * and typed writes share rvSetItem, which turns the host's pointer into a CellValue. Column
 * numbers from firstComputedField on mean computed fields, which have no cell in the table and are
 * evaluated instead; prepareToRead brings their groups up to date.
 */
#include <bit>
#include <optional>
#include <utility>

#include "core/attributes/value_text.h"
#include "core/control_view.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "host/api_frame.h"
#include "objects/column_gob.h"

// Reading and changing the items of a control.

using namespace rowvane;

// Records of the interface and of the library have the same layout.

namespace {

// Updates the groups before a computed field is read, because it may contain sums of groups.
void prepareToRead(RVInstance& instance, const ItemPlace& place) {
    // Table columns don't depend on groups, so only computed fields pay for the update. An
    // instance without a view skips it.
    if (place.column >= firstComputedField && instance.view) instance.view->bringUpToDate();
}

// Reads with `get` into the library's type and hands the result over in the type of the interface.
// Value is deduced from the getter and Given from the host's pointer, so a new typed read needs
// only one line.
template <typename Value, typename Given>
int32_t getItem(RVHandle control, const ItemPlace& place, Given* given,
                int (*get)(RVInstance&, const ItemPlace&, Value&)) {
    return askControl(control, [&](RVInstance& instance) -> int32_t {
        if (!given) return RV_ERR_HANDLE;
        prepareToRead(instance, place);
        Value value;
        int answer = get(instance, place, value);
        // Written only on success. After any other answer, RV_ERR_NULL included, the host's
        // variable keeps its old content, so the host must look at the answer first.
        if (answer == 0) *given = std::bit_cast<Given>(value);
        return answer;
    });
}

// Returns the value to which a host program points. Returns nothing if `type` isn't a type of values.
std::optional<CellValue> givenValue(int32_t type, const void* value) {
    // `type` decides how many bytes are read: 4 for RV_REAL but 8 for RV_NUMBER. It must therefore
    // name the type that the pointer really has. The pointer itself isn't null, because rvSetItem
    // handles null before it calls this.
    switch (type) {
        case RV_TEXT:
            return textOf(static_cast<const char16_t*>(value));
        case RV_NUMBER:
            return *static_cast<const double*>(value);
        // The three types share one struct, so a date or a time alone is passed as a whole
        // RVDateTime too.
        case RV_DATETIME:
        case RV_DATE:
        case RV_TIME:
            return std::bit_cast<rowvane::DateTime>(*static_cast<const ::RVDateTime*>(value));
        case RV_DECIMAL:
            return std::bit_cast<rowvane::Decimal>(*static_cast<const ::RVDecimal*>(value));
        case RV_REAL:
            return *static_cast<const float*>(value);
        case RV_LONG:
            return *static_cast<const std::int32_t*>(value);
        case RV_ULONG:
            return *static_cast<const std::uint32_t*>(value);
        default:
            return std::nullopt;
    }
}

// Returns an item in a display format. Without one, uses the format of the object that shows the column.
int formattedText(RVInstance& instance, const ItemPlace& place, const char16_t* format,
                  std::u16string& text) {
    // Computed fields aren't looked up as column objects, so without a `format` from the caller
    // they come back as plain text.
    const RVColumnGob* object =
        place.column < firstComputedField ? findColumnObject(instance, place.column) : nullptr;
    // Below this line there is a format: if `format` is null, `object` and its format exist. The
    // choice of `chosen` relies on that.
    if (!format && (!object || !object->format)) return rvItemGetText(instance, place, text);
    CellValue value;
    const int answer = rvItemGet(instance, place, value);
    // Null goes on, because a format can have a text for null. The answer stays RV_ERR_NULL, so
    // the caller gets both the text and the news that the item is null.
    if (answer != 0 && answer != RV_ERR_NULL) return answer;
    // Rows count from 1 in the interface and from 0 here: item row 5 is row index 4. This must
    // come before the object's format is evaluated, since that is an expression which may depend
    // on the row.
    const AtRow at(instance, place.row - 1);
    const std::u16string chosen = format ? format : rvExprEvalStringAttr(instance, object->format);
    text.clear();
    rvValueFormatText(text, value, instance.table->column(place.column).type, chosen);
    return answer;
}

// Returns the length of a text, or an error, which is RV_ERR_NULL for null.
template <typename Read>
int32_t lengthOf(RVHandle control, const ItemPlace& place, Read read) {
    return askControl(control, [&](RVInstance& instance) -> int32_t {
        prepareToRead(instance, place);
        std::u16string text;
        const int answer = read(instance, text);
        // Counts UTF-16 units without a terminating null, so a character outside the basic plane
        // counts as 2, and a buffer for the text needs room for one unit more.
        return answer == 0 ? static_cast<int32_t>(text.size()) : answer;
    });
}

}  // namespace

int32_t rvGetItemDouble(RVHandle control, int32_t row, int32_t column, double* value, int32_t buffer,
                        int32_t original) {
    // Any nonzero `original` counts as true, here and in the other functions.
    return getItem(control, {row, column, buffer, original != 0}, value, rvItemGetDouble);
}
int32_t rvGetItemDecimal(RVHandle control, int32_t row, int32_t column, ::RVDecimal* value, int32_t buffer,
                         int32_t original) {
    // The getter fills a rowvane::Decimal and the host gets an ::RVDecimal; the cast in getItem
    // compiles only while both have the same size.
    return getItem(control, {row, column, buffer, original != 0}, value, rvItemGetDecimal);
}
int32_t rvGetItemDateTime(RVHandle control, int32_t row, int32_t column, ::RVDateTime* value, int32_t buffer,
                          int32_t original) {
    return getItem(control, {row, column, buffer, original != 0}, value, rvItemGetDateTime);
}

int32_t rvGetItemStringLong(RVHandle control, int32_t row, int32_t column, char16_t* text, int32_t length,
                            int32_t buffer, int32_t original) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        // Refused before anything is read, since there must be room for at least one unit.
        if (!text || length < 1) return RV_ERR_HANDLE;
        const ItemPlace place{row, column, buffer, original != 0};
        prepareToRead(instance, place);
        std::u16string found;
        int answer = rvItemGetText(instance, place, found);
        // Null also writes to the buffer, so that the host doesn't take an earlier text for the
        // current one. Other errors leave the buffer as it was.
        if (answer == 0 || answer == RV_ERR_NULL) copyText(found, text, length);
        return answer;
    });
}
// Differs from rvGetItemStringLong in its name only.
int32_t rvGetItemString(RVHandle control, int32_t row, int32_t column, char16_t* text, int32_t length,
                        int32_t buffer, int32_t original) {
    return rvGetItemStringLong(control, row, column, text, length, buffer, original);
}

int32_t rvGetItemLengthLong(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original) {
    return askControl(control, [=](RVInstance& instance) {
        return rvItemGetLength(instance, {row, column, buffer, original != 0});
    });
}
int32_t rvGetItemLength(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original) {
    return rvGetItemLengthLong(control, row, column, buffer, original);
}

int32_t rvGetItemFormattedString(RVHandle control, int32_t row, int32_t column, char16_t* text,
                                 int32_t length, int32_t buffer, const char16_t* format) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        if (!text || length < 1) return RV_ERR_HANDLE;
        const ItemPlace place{row, column, buffer};
        prepareToRead(instance, place);
        std::u16string found;
        const int answer = formattedText(instance, place, format, found);
        // Copies for null as well, because formattedText may have produced the format's text for
        // null.
        if (answer == 0 || answer == RV_ERR_NULL) copyText(found, text, length);
        return answer;
    });
}
int32_t rvGetItemFormattedLength(RVHandle control, int32_t row, int32_t column, int32_t buffer,
                                 const char16_t* format) {
    const ItemPlace place{row, column, buffer};
    return lengthOf(control, place, [=](RVInstance& instance, std::u16string& text) {
        return formattedText(instance, place, format, text);
    });
}
// Accepts computed fields as well as table columns, unlike rvGetItemTextLength, which is built on
// it.
int32_t rvGetItemOrComputeTextLength(RVHandle control, int32_t row, int32_t column, int32_t buffer,
                                     int32_t original) {
    const ItemPlace place{row, column, buffer, original != 0};
    return lengthOf(control, place, [=](RVInstance& instance, std::u16string& text) {
        return rvItemGetText(instance, place, text);
    });
}
int32_t rvGetItemTextLength(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original) {
    const int32_t length = rvGetItemOrComputeTextLength(control, row, column, buffer, original);
    // Computed fields are refused, but only after the call, so that an invalid control is still
    // reported as such: a computed field gives RV_ERR_HANDLE for a bad control and RV_ERR_COLUMN
    // for a good one.
    return column >= firstComputedField && length != RV_ERR_HANDLE ? int32_t{RV_ERR_COLUMN} : length;
}

int32_t rvIsItemNull(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        const ItemPlace place{row, column, buffer, original != 0};
        prepareToRead(instance, place);
        // A computed field has no record to ask, so it is evaluated and RV_ERR_NULL becomes 1.
        // Success is 0, which already means "not null", and other errors pass through.
        if (column >= firstComputedField) {
            std::u16string text;
            const int answer = rvItemGetText(instance, place, text);
            return answer == RV_ERR_NULL ? 1 : answer;
        }
        RVRowRecord* record = nullptr;
        // `record` may be used only if findItem reports no fault.
        if (const int fault = findItem(instance, place, record)) return fault;
        const CellVersion version = original ? CellVersion::Original : CellVersion::Current;
        return instance.table->data().isNull(*record, column, version);
    });
}

int32_t rvGetItemStatus(RVHandle control, int32_t row, int32_t column, int32_t buffer) {
    return askControl(control, [=](RVInstance& instance) {
        // Column 0 stands for the row as a whole, since table columns count from 1.
        // rvSetItemStatus follows the same rule.
        return column == 0 ? rvRowGetStatus(instance, row, buffer)
                           : rvItemGetStatus(instance, {row, column, buffer});
    });
}
int32_t rvSetItemStatus(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t status) {
    return withRows(control, [=](RVInstance& instance) {
        return column == 0 ? rvRowSetStatus(instance, row, buffer, status)
                           : rvItemSetStatus(instance, {row, column, buffer}, status);
    });
}

int32_t rvSetItem(RVHandle control, int32_t type, int32_t row, int32_t column, int32_t buffer,
                  const void* value) {
    return withRows(control, [=](RVInstance& instance) -> int32_t {
        const ItemPlace place{row, column, buffer};
        // A null pointer means "set to null" and isn't an error. `type` then only says which type
        // of null is meant.
        if (!value) return rvItemSetNull(instance, place, static_cast<RVColumnType>(type));
        const auto given = givenValue(type, value);
        // With an unknown type, nothing is changed.
        return given ? rvItemSetTyped(instance, place, *given) : RV_ERR_TYPE;
    });
}
int32_t rvSetItemString(RVHandle control, int32_t row, int32_t column, const char16_t* value) {
    // This and the following shorthands write to the primary buffer and fix the type. They inherit
    // the rule for null: rvSetItemLong with a null pointer sets a null of type RV_LONG.
    return rvSetItem(control, RV_TEXT, row, column, RV_PRIMARY, value);
}
int32_t rvSetItemDouble(RVHandle control, int32_t row, int32_t column, const double* value) {
    return rvSetItem(control, RV_NUMBER, row, column, RV_PRIMARY, value);
}
int32_t rvSetItemDateTime(RVHandle control, int32_t row, int32_t column, const ::RVDateTime* value) {
    return rvSetItem(control, RV_DATETIME, row, column, RV_PRIMARY, value);
}
int32_t rvSetItemDecimal(RVHandle control, int32_t row, int32_t column, const ::RVDecimal* value) {
    return rvSetItem(control, RV_DECIMAL, row, column, RV_PRIMARY, value);
}
int32_t rvSetItemReal(RVHandle control, int32_t row, int32_t column, const float* value) {
    return rvSetItem(control, RV_REAL, row, column, RV_PRIMARY, value);
}
int32_t rvSetItemLong(RVHandle control, int32_t row, int32_t column, const int32_t* value) {
    return rvSetItem(control, RV_LONG, row, column, RV_PRIMARY, value);
}
int32_t rvSetItemULong(RVHandle control, int32_t row, int32_t column, const uint32_t* value) {
    return rvSetItem(control, RV_ULONG, row, column, RV_PRIMARY, value);
}

int32_t rvSetItemFromText(RVHandle control, int32_t row, int32_t column, int32_t buffer,
                          const char16_t* text) {
    return withRows(control, [=](RVInstance& instance) {
        // A null pointer becomes an empty optional, which keeps it apart from an empty text.
        return setItemFromText(instance, {row, column, buffer},
                               text ? std::optional<std::u16string_view>(text) : std::nullopt);
    });
}
int32_t rvSetItemNull(RVHandle control, int32_t row, int32_t column) {
    return withRows(control, [=](RVInstance& instance) -> int32_t {
        const RVTableBlock& table = *instance.table;
        // Must come before table.column(column) is used. Columns run from 1 to columnCount(), so
        // computed fields can't be set to null either.
        if (column < 1 || column > table.columnCount()) return RV_ERR_COLUMN;
        // The type of the null comes from the column, whereas rvSetItem takes it from the caller.
        return rvItemSetNull(instance, {row, column}, table.column(column).type);
    });
}
