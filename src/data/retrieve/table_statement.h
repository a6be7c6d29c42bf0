#pragma once

#include <string_view>

#include "core/object.h"
#include "core/rows/table_block.h"

namespace rowvane {

class AttributeTable;

// Of an RVTableSource: what the statement may hold beside its columns.
const AttributeTable& sourceAttributes();
// Reads "table(…)" behind its parenthesis and puts the new data source into the instance. On a fault the
// instance keeps the one it had.
bool readTable(RVSyntaxContext&);
// Finds what the parts of a data source name. False when a text refers to an argument that isn't declared.
bool completeTable(RVTableBlock&);

// The data source as a part of the report: "rowvane.table.sort".
class RVTable : public RVObject {
 public:
    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;
};

}  // namespace rowvane
