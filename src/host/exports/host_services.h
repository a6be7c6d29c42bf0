#pragma once

#include <functional>
#include <optional>
#include <string>

#include "rowvane/owner.h"

namespace rowvane {

class HostVm;
class RVInstance;

// Returns the services that a program has set for the `host` with which it compiles definitions, or null if
// there are none.
HostVm* servicesOf(void* host);

// Replaces the function that finds files, for all reports of the same program. Returns false if the control
// has no program with services.
bool setResolveName(RVInstance&, decltype(RVHostServices::resolveName));

// Returns the dialog of the program for display formats, or an empty function. The dialog returns nothing if
// the user cancels it.
std::function<std::optional<std::u16string>(RVHandle owner, const std::u16string& format, int kind)>
formatDialogOf(void* host);

// Notifies the host program that a chain of a script has failed. Returns the error for the script: `number`,
// or 0 if the host program ignores the error or provides a `value` of its own.
int chainFailed(RVInstance&, RVHandle control, int number, const std::u16string& message,
                RVFunctionValue* value);

}  // namespace rowvane
