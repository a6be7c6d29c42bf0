#pragma once

#include <optional>
#include <string_view>

#include "core/rows/row_memory.h"
#include "core/rows/row_set.h"
#include "core/types.h"
#include "rowvane/chains.h"

// Conversion between the items of rows and the values that chains exchange with host programs.

namespace rowvane {

// The memory for the lists and strings of one value, which is freed by rvFreeValue.
class ValueMemory {
 public:
    RVFunctionValue* list(std::size_t count);
    const char16_t* text(std::u16string_view);

 private:
    RowMemory memory_;
};

RVFunctionValue listValue(const RVFunctionValue* items, std::size_t count);
RVFunctionValue textValue(std::u16string_view, ValueMemory&);
// Copies a value with everything that it points to.
RVFunctionValue copyOf(const RVFunctionValue&, ValueMemory&);
RVFunctionValue cellValue(const RowSet&, const RVRowRecord&, int column, CellVersion, ValueMemory&);

inline bool isPlain(const RVFunctionValue& value) {
    return value.type != RV_LIST && value.type != RV_STRUCTURE && value.type != RV_OBJECT;
}
// Returns a value for an item of this type, or nothing if the column can't store it. Strings aren't copied.
std::optional<CellValue> itemValue(const RVFunctionValue&, RVColumnType);

}  // namespace rowvane
