#pragma once

#include <string>
#include <vector>

#include "core/expression.h"
#include "core/rows/table_source.h"
#include "platform/values/cell_value.h"

// Values of a row as arguments of the report that is nested in it.

namespace rowvane {

// Whether an expression of this kind can give such an argument.
bool fitsArgument(RootKind expression, RVColumnType argument);
RVArgumentValue argumentOf(const CellValue&, const RVArgument& declared);
// Equal for equal values only.
std::string keyOf(const std::vector<RVArgumentValue>&);
// Whether rows that were stored with the first arguments are those for the others. Lists aren't stored.
bool areSameArguments(const std::vector<RVArgumentValue>& stored, const std::vector<RVArgumentValue>& wanted);

}  // namespace rowvane
