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

// What a column object asks of the rows and their source, which stand above it. Implemented in data/.

// The attributes of a column of the data source: dbname, key, validation, coltype.
Answer describeTableColumn(RVDescribeContext&, int column, std::u16string_view property);
Answer modifyTableColumn(RVSyntaxContext&, int column, std::u16string_view property);

// Appends what a column's cell shows for a row of the primary buffer, from 0, which has to be the evaluation
// row: the value through the column's list or mask and its display format, or stars for a password. Answers
// the colour that the format chose, 0 for none.
std::uint32_t rvCellText(std::u16string& out, const RVInstance&, const RVColumnGob&, int row);

// The object in whose cell people type. Null when there is only a current row.
RVColumnGob* currentColumnObject(const RVInstance&);

}  // namespace rowvane
