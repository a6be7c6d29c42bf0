#pragma once

#include <cstdint>
#include <string_view>

#include "core/types.h"
#include "expr/node.h"
#include "expr/text_buffer.h"
#include "platform/values/cell_value.h"

// The evaluators, one for each type of value. They report nothing: what can't be computed is null.

namespace rowvane {

class RVInstance;
class RVRowRecord;
class RVTableBlock;

// The row for which expressions are evaluated. One context serves a whole run over rows.
class RVExprEvalContext {
 public:
    RVExprEvalContext(const RVInstance&, std::int32_t row);

    void moveTo(std::int32_t row);
    // The record that lies so many rows further; null outside the primary buffer.
    const RVRowRecord* record(std::int16_t offset) const {
        return offset == 0 ? record_ : recordAt(row + offset);
    }

    const RVInstance& instance;
    const RVTableBlock* table;  // none in a definition without data
    std::int32_t row = 0;       // from 0; may lie outside the buffer
    std::int32_t firstRow = 0;  // that getrow() calls 1
    CellValue typed;            // what the column under a rule reads in the text of gettext()

 private:
    const RVRowRecord* recordAt(std::int32_t row) const;

    const RVRowRecord* record_ = nullptr;
};

double rvExprEvalDouble(const RVExprNode&, const RVExprEvalContext&);
Decimal rvExprEvalDecimal(const RVExprNode&, const RVExprEvalContext&);
DateTime rvExprEvalDateTime(const RVExprNode&, const RVExprEvalContext&);
// 1, 0 or, for null, -1. A condition takes null for true.
int rvExprEvalBoolean(const RVExprNode&, const RVExprEvalContext&);

// The text is lent: it stands in the row, in the expression or in the buffer, which must therefore live as
// long. Null has no data; an empty text has.
std::u16string_view rvExprEvalString(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);
inline bool isNull(std::u16string_view text) {
    return text.data() == nullptr;
}

// The value of a tree of any type; that of a condition is the text "true" or "false". A text is lent as
// above.
CellValue rvExprEvalValue(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);

// The value as people read it, like that of an attribute in core/expression.h. Implemented in data/.
std::u16string rvExprEvalText(RVInstance&, const RVExprNode&, std::int32_t row);

// The text that people see for an item, through its code table and display format. Implemented in data/.
std::u16string itemDisplayText(RVInstance&, int row, int column);

}  // namespace rowvane
