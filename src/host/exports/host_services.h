#pragma once

#include <functional>
#include <optional>
#include <string>

#include "rowvane/owner.h"

namespace rowvane {

class HostVm;
class RVInstance;

// What a program has set up for the `host` with which it compiles its definitions; null for nothing.
HostVm* servicesOf(void* host);

// Another function that finds files, for all reports of the same program. False for a control without one.
bool setResolveName(RVInstance&, decltype(RVHostServices::resolveName));

// The program's dialog for display formats, which answers none when people cancel it; empty without one.
std::function<std::optional<std::u16string>(RVHandle owner, const std::u16string& format, int kind)>
formatDialogOf(void* host);

// Tells the program of a control that a script failed. Answers what the script gets: the number, or 0 with
// the program's own `value`, if one is wanted.
int chainFailed(RVInstance&, RVHandle control, int number, const std::u16string& message,
                RVFunctionValue* value);

}  // namespace rowvane
