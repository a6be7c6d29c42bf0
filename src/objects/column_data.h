#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/types.h"

namespace rowvane {

class RVColumnGob;
class RVInstance;
struct RVDescribeContext;
struct RVSyntaxContext;

// Functions that column objects need to access the rows and the data source. They are implemented in data/.

// Get and set an attribute of a column of the data source, such as dbname, key, validation or coltype.
Answer describeTableColumn(RVDescribeContext&, int column, std::u16string_view property);
Answer modifyTableColumn(RVSyntaxContext&, int column, std::u16string_view property);

// Appends the text of a column's cell: the value after its code table or mask and its display format have
// been applied, or asterisks for a password. `row` is a row of the primary buffer, from 0, and must be the
// evaluation row. Returns the color that the format specifies, or 0.
std::uint32_t rvCellText(std::u16string& out, const RVInstance&, const RVColumnGob&, int row);

// Returns the object of the current cell, or null if there is no current cell.
RVColumnGob* currentColumnObject(const RVInstance&);

}  // namespace rowvane
