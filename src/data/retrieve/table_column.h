#pragma once

#include <optional>
#include <string_view>

#include "core/definition/syntax_context.h"
#include "core/rows/table_block.h"

// The columns of a data source: "column=(type=char(20) name=city dbname=…)".

namespace rowvane {

class AttributeTable;

// Of an RVColumnDef.
const AttributeTable& columnAttributes();
// Reads what describes one column, up to the closing parenthesis.
std::optional<RVColumnDef> readTableColumn(RVSyntaxContext&);
// Puts the next column of a definition into its data source. One with an expression becomes a computed field.
void addTableColumn(RVSyntaxContext&, RVColumnDef);

// An empty text is no rule, and takes one away.
void dropIfEmpty(RVAttribute& rule);

}  // namespace rowvane
