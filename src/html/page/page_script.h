#pragma once

#include <string>

namespace rowvane {

class ScriptFunctions;
struct PageWork;

// The data of a page for its script, as html/script/README.md describes it.

// Translates the expressions of computed fields. Call this before the rows are written, because such fields
// become inputs.
void translateFields(PageWork&, ScriptFunctions&);
// Returns the functions for expressions, and the call that creates the control in the browser.
std::u16string controlScript(PageWork&, ScriptFunctions&);
// Appends the data of the rows. The page sends `context` back with its next request.
void appendRowScript(std::u16string& out, PageWork&, const ScriptFunctions&, std::u16string_view context);

}  // namespace rowvane
