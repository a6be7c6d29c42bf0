#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/rows/table_source.h"

namespace rowvane {

class RVInstance;

// Gives the source the text of a statement, whose references to arguments (":region") it takes out.
void splitReferences(RVTableSource&, std::u16string_view);
// Finds the arguments that they name. False when one of them isn't declared.
bool resolveReferences(RVTableSource&);
// Does both.
bool setSourceText(RVTableSource&, std::u16string_view);
// The retrieve statement or procedure call with the references written as they were.
std::u16string sourceTextWithReferences(const RVTableSource&);
// The select by which a control gets its rows: a graphic query as SQL, with what the user looks for, once a
// database is there to write it for. Nothing for other sources.
std::optional<std::u16string> rvSelectStatement(RVInstance&);

}  // namespace rowvane
