#pragma once

#include <string_view>

#include "core/object.h"
#include "core/rows/table_block.h"

namespace rowvane {

class AttributeTable;

// Returns the attributes of an RVTableSource, which the statement can contain in addition to its columns.
const AttributeTable& sourceAttributes();
// Reads the statement "table(…)" after its opening parenthesis, and replaces the data source of the control.
// If there is an error, the control keeps its previous data source.
bool readTable(RVSyntaxContext&);
// Resolves the names in a data source. Returns false if its text refers to an argument that isn't declared.
bool completeTable(RVTableBlock&);

// Returns the report whose sort keys and filter are written to this definition: for the definition from which
// the columns of a crosstab are generated, this is the crosstab. In crosstab/.
const RVInstance& arrangedReport(const RVInstance&);

// The data source as an object of the report, with properties such as "rowvane.table.sort".
class RVTable : public RVObject {
 public:
    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;
};

}  // namespace rowvane
