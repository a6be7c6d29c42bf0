#pragma once

#include <memory>

#include "core/definition/syntax_context.h"
#include "core/rowvane.h"

namespace rowvane {

class HostVm;  // platform/host_vm.h

// Compiles the attributes that waited for the rest of the definition, again and again while that helps. Those
// that never compile keep their default.
void retryPlaceholders(RVSyntaxContext&);

// What happens when the whole definition has been read. Implemented in host/, where every folder is known.
bool finishDefinition(RVSyntaxContext&);
std::unique_ptr<RVRowvane> makeRoot(RVInstance&);
// Gives a finished definition its root, and what it takes over from the program.
void completeInstance(RVInstance&, const HostVm*);

}  // namespace rowvane
