#pragma once

#include <string>
#include <vector>

#include "core/expression.h"
#include "core/rows/table_source.h"
#include "platform/values/cell_value.h"

// Passes values of a row as arguments to the report that is nested in it.

namespace rowvane {

// Returns whether an expression of this kind can be the value of an argument.
bool fitsArgument(RootKind expression, RVColumnType argument);
RVArgumentValue argumentOf(const CellValue&, const RVArgument& declared);
// Returns a key that identifies these argument values.
std::string keyOf(const std::vector<RVArgumentValue>&);
// Returns whether rows that were saved with the first arguments are valid for the second ones. Lists aren't
// saved.
bool areSameArguments(const std::vector<RVArgumentValue>& stored, const std::vector<RVArgumentValue>& wanted);

}  // namespace rowvane
