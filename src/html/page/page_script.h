#pragma once

#include <string>

namespace rowvane {

class ScriptFunctions;
struct PageWork;

// What a page tells its script, as html/script/README.md describes it.

// Translates all that the page may compute again: fields, formats, rules. Comes before the rows are written,
// which have inputs for such fields.
void translateFields(PageWork&, ScriptFunctions&);
// The functions, the control and its definition.
std::u16string controlScript(PageWork&, ScriptFunctions&);
// Appends the rows of the page, with the text that it sends back.
void appendRowScript(std::u16string& out, PageWork&, const ScriptFunctions&, std::u16string_view context);

}  // namespace rowvane
