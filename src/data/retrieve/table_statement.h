#pragma once

#include <optional>
#include <string>

#include "core/object.h"
#include "core/rows/table_block.h"

namespace rowvane {

class AttributeTable;

// Of an RVTableSource and an RVColumnDef: what the statement may hold, and each column in it.
const AttributeTable& sourceAttributes();
const AttributeTable& columnAttributes();
// Reads "table(…)" behind its parenthesis and puts the new data source into the instance. On a fault the
// instance keeps the one it had.
bool readTable(RVSyntaxContext&);
// Reads what describes one column, up to the closing parenthesis.
std::optional<RVColumnDef> readTableColumn(RVSyntaxContext&);
// Puts the next column of a definition into its data source. One with an expression becomes a computed field.
void addTableColumn(RVSyntaxContext&, RVColumnDef);
// Finds what the parts of a data source name. False when a text refers to an argument that isn't declared.
bool completeTable(RVTableBlock&);

// The data source as a part of the report: "rowvane.table.sort".
class RVTable : public RVObject {
 public:
    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;
};

// The attributes of a column of the data source: dbname, key, validation, coltype.
Answer describeTableColumn(RVDescribeContext&, int column, std::u16string_view property);
Answer modifyTableColumn(RVSyntaxContext&, int column, std::u16string_view property);

// Gives the source the text of a statement, whose references to arguments (":region") it takes out. False
// when one of them names no declared argument.
bool setSourceText(RVTableSource&, std::u16string_view);
// The retrieve statement or procedure call with the references written as they were.
std::u16string sourceTextWithReferences(const RVTableSource&);
// The select by which a control gets its rows: a graphic query as SQL, with what the user looks for, once a
// database is there to write it for. Nothing for other sources.
std::optional<std::u16string> rvSelectStatement(RVInstance&);

}  // namespace rowvane
