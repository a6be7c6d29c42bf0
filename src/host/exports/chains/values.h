#pragma once

#include <optional>
#include <string_view>

#include "core/rows/row_memory.h"
#include "core/rows/row_set.h"
#include "core/types.h"
#include "rowvane/chains.h"

// Values of chains: the items of rows as programs get them, and what programs give as items.

namespace rowvane {

// Where the lists and texts of one value stand, until rvFreeValue.
class ValueMemory {
 public:
    RVFunctionValue* list(std::size_t count);
    const char16_t* text(std::u16string_view);

 private:
    RowMemory memory_;
};

RVFunctionValue listValue(const RVFunctionValue* items, std::size_t count);
RVFunctionValue textValue(std::u16string_view, ValueMemory&);
// With all that it points to.
RVFunctionValue copyOf(const RVFunctionValue&, ValueMemory&);
RVFunctionValue cellValue(const RowSet&, const RVRowRecord&, int column, CellVersion, ValueMemory&);

inline bool isPlain(const RVFunctionValue& value) {
    return value.type != RV_LIST && value.type != RV_STRUCTURE && value.type != RV_OBJECT;
}
// For an item of this type; a text is lent. None when the column doesn't take such a value.
std::optional<CellValue> itemValue(const RVFunctionValue&, RVColumnType);

}  // namespace rowvane
