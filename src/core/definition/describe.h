#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/definition/syntax_context.h"

// Reading the properties of a running report by name.

namespace rowvane {

class AttributeTable;
class RVObject;

// Answers "rowvane.units t1.text #2.type evaluate('a + b', 1)", one value a line. The first item that fails
// ends the answer with "!".
std::u16string describeProperties(RVInstance&, std::u16string_view request);
// Of a crosstab, the definition after which its columns are made answers for its objects and columns.
std::u16string describeProperties(RVInstance& crosstab, RVInstance* definition, std::u16string_view request);

// --- What the folders above answer ---

// The part of a report that a prefix names: "detail", "table", "export.xml"; or null. In host/.
RVObject* reportPart(RVInstance&, std::u16string_view prefix);
// Attributes of a table column that are reached without an object, by its name or number. In objects/.
Answer describeColumn(RVDescribeContext&, int column, std::u16string_view property);
Answer modifyColumn(RVSyntaxContext&, int column, std::u16string_view property);
// The value of an expression on a row (from 1, held inside the rows there are), as text. In data/.
std::optional<std::u16string> evaluateText(RVInstance&, std::u16string_view expression, int row);
// The settings of the report and, beside them, what tells about its rows, pages and scrolling. The holder is
// the instance. In host/.
const AttributeTable& reportProperties();

// The name of the printer that the report would print on; none without one. In layout/.
std::optional<std::u16string> printerInUse(RVInstance&);

}  // namespace rowvane
