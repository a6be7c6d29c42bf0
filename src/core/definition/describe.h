#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/definition/syntax_context.h"

// Functions that read the properties of a report by name.

namespace rowvane {

class AttributeTable;
class RVObject;

// Returns the values for a request such as "rowvane.units t1.text #2.type evaluate('a + b', 1)", one on each
// line. At the first item that fails, the result ends with "!".
std::u16string describeProperties(RVInstance&, std::u16string_view request);
// Returns the properties of a crosstab. Those of its objects and columns are read from the definition from
// which its columns are generated.
std::u16string describeProperties(RVInstance& crosstab, RVInstance* definition, std::u16string_view request);

// --- Implemented in higher folders

// Returns the part of a report with this name, such as "detail", "table" or "export.xml", or null. In host/.
RVObject* reportPart(RVInstance&, std::u16string_view prefix);
// These functions read and change attributes of a column that is addressed by its own name or number, not by
// that of an object. In objects/.
Answer describeColumn(RVDescribeContext&, int column, std::u16string_view property);
Answer modifyColumn(RVSyntaxContext&, int column, std::u16string_view property);
// Evaluates an expression for a row and returns the value as text. `row` begins at 1. If it is outside the
// existing rows, the nearest row is used. In data/.
std::optional<std::u16string> evaluateText(RVInstance&, std::u16string_view expression, int row);
// Returns the properties of the report, including those that describe its rows, pages and scrolling. The
// holder is the instance. In host/.
const AttributeTable& reportProperties();

// Returns the name of the printer on which the report would be printed, or nothing if there is none. In
// layout/.
std::optional<std::u16string> printerInUse(RVInstance&);

}  // namespace rowvane
