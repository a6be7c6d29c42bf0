#pragma once

#include <string>
#include <string_view>

#include "core/rows/table_block.h"

// The attributes that specify procedures for writing rows: "insert.method", "insert.arguments", ….

namespace rowvane {

class AttributeTable;
struct RVDescribeContext;

// Return the attributes of an RVUpdateMethod.
const AttributeTable& deleteMethodAttributes();
const AttributeTable& insertMethodAttributes();
const AttributeTable& updateMethodAttributes();

// Finds the columns to which the arguments refer.
void resolveMethodColumns(RVTableBlock&);
// Writes a method, or nothing if SQL is generated.
void writeMethod(RVDescribeContext&, std::u16string_view name, const RVUpdateMethod&);

}  // namespace rowvane
