#pragma once

#include <string>
#include <string_view>

#include "core/rows/table_block.h"

// How a definition tells that rows are written through a procedure: "insert.method", "insert.arguments", ….

namespace rowvane {

class AttributeTable;
struct RVDescribeContext;

// Of an RVUpdateMethod.
const AttributeTable& deleteMethodAttributes();
const AttributeTable& insertMethodAttributes();
const AttributeTable& updateMethodAttributes();

// Finds the columns that the arguments name.
void resolveMethodColumns(RVTableBlock&);
// Nothing where SQL is generated.
void writeMethod(RVDescribeContext&, std::u16string_view name, const RVUpdateMethod&);

}  // namespace rowvane
