#pragma once

#include <optional>
#include <string_view>

#include "core/definition/syntax_context.h"
#include "core/rows/table_block.h"

// The columns of a data source: "column=(type=char(20) name=city dbname=…)".

namespace rowvane {

class AttributeTable;

// Returns the attributes of an RVColumnDef.
const AttributeTable& columnAttributes();
// Reads the attributes of one column, up to the closing parenthesis.
std::optional<RVColumnDef> readTableColumn(RVSyntaxContext&);
// Adds the next column of a definition to its data source. A column with an expression becomes a computed
// field.
void addTableColumn(RVSyntaxContext&, RVColumnDef);

// Removes a rule whose text is empty.
void dropIfEmpty(RVAttribute& rule);

}  // namespace rowvane
