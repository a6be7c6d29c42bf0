#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/definition/syntax_context.h"
#include "core/rowvane.h"

namespace rowvane {

class HostVm;  // platform/host_vm.h

// Compiles expressions again where names mean something else than before: those that are wanted, those that
// use a field whose type changed by it, and the keys of sorts. Without a meaning an expression keeps its
// default, and waits for the next time. Implemented in host/, like all that follows but the last.
void compileAgain(RVInstance&, const std::function<bool(const RVExprRoot&)>& isWanted);
// Those that use one of these names, in lower case.
void compileAgain(RVInstance&, const std::vector<std::u16string>& names);
// Those that waited for the rest of a definition.
void compileWaiting(RVSyntaxContext&);

// What happens when the whole definition has been read.
bool finishDefinition(RVSyntaxContext&);
std::unique_ptr<RVRowvane> makeRoot(RVInstance&);
// Gives a finished definition its root, and what it takes over from the program.
void completeInstance(RVInstance&, const HostVm*);

}  // namespace rowvane
