#pragma once

#include <cstdint>
#include <string_view>

#include "core/types.h"
#include "expr/node.h"
#include "expr/text_buffer.h"
#include "platform/values/cell_value.h"

// The evaluators, one for each type of result. They report no errors: a value that can't be computed is null.

namespace rowvane {

class RVInstance;
class RVRowRecord;
class RVTableBlock;

// The row for which expressions are evaluated. Reuse one context for a loop over rows.
class RVExprEvalContext {
 public:
    RVExprEvalContext(const RVInstance&, std::int32_t row);
    // For a record that a filter hides.
    RVExprEvalContext(const RVInstance&, const RVRowRecord& hidden);

    void moveTo(std::int32_t row);
    // Returns the record at this distance from the row, or null if it is outside the primary buffer.
    const RVRowRecord* record(std::int16_t offset) const {
        return offset == 0 ? record_ : recordAt(row + offset);
    }

    const RVInstance& instance;
    const RVTableBlock* table;  // null in a definition without data
    std::int32_t row = 0;       // from 0; can be outside the buffer
    std::int32_t firstRow = 0;  // the row for which getrow() returns 1
    CellValue typed;            // in a validation rule: the value of the text that gettext() returns

 private:
    const RVRowRecord* recordAt(std::int32_t row) const;

    const RVRowRecord* record_ = nullptr;
};

double rvExprEvalDouble(const RVExprNode&, const RVExprEvalContext&);
Decimal rvExprEvalDecimal(const RVExprNode&, const RVExprEvalContext&);
DateTime rvExprEvalDateTime(const RVExprNode&, const RVExprEvalContext&);
// Returns 1, 0, or -1 for null. Conditions treat null as true.
int rvExprEvalBoolean(const RVExprNode&, const RVExprEvalContext&);

// Returns a view of a string in the row, in the expression or in the buffer, all of which must outlive it. A
// null value has no data pointer; an empty string has one.
std::u16string_view rvExprEvalString(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);
inline bool isNull(std::u16string_view text) {
    return text.data() == nullptr;
}

// Evaluates a tree of any type. The result of a condition is the string "true" or "false". Strings are views,
// as described above.
CellValue rvExprEvalValue(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);

// Returns the value as it is displayed, like the function of this name for attributes. Implemented in data/.
std::u16string rvExprEvalText(RVInstance&, const RVExprNode&, std::int32_t row);

// Returns the text that is displayed for an item, after applying its code table and display format.
// Implemented in data/.
std::u16string itemDisplayText(RVInstance&, int row, int column);

}  // namespace rowvane
