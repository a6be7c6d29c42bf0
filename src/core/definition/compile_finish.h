#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/definition/syntax_context.h"
#include "core/rowvane.h"

namespace rowvane {

class HostVm;  // platform/host_vm.h

// Compiles expressions again after names have changed their meaning: the expressions for which `isWanted`
// returns true, expressions that use a field whose type changes by this, and all sort keys. If an expression
// is no longer valid, it keeps its default, and is compiled again the next time. All functions in this file
// except completeInstance are implemented in host/.
void compileAgain(RVInstance&, const std::function<bool(const RVExprRoot&)>& isWanted);
// Compiles the expressions again that use one of these names (in lower case).
void compileAgain(RVInstance&, const std::vector<std::u16string>& names);
// Compiles all expressions again. Returns false if there are fewer valid ones than before.
bool compileAll(RVInstance&);
// Compiles the expressions that couldn't be compiled while the definition was incomplete.
void compileWaiting(RVSyntaxContext&);
// Adds a note to the message of the control if its sort keys or its filter are invalid. Those of a crosstab
// can use generated columns, so call this after the columns have been generated.
void noteWrongOrder(RVInstance&);

// Completes the instance after the whole definition has been read.
bool finishDefinition(RVSyntaxContext&);
std::unique_ptr<RVRowvane> makeRoot(RVInstance&);
// Creates the root object of a compiled definition, and applies the settings of the host program.
void completeInstance(RVInstance&, const HostVm*);

}  // namespace rowvane
