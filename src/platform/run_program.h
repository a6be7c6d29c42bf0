#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

namespace rowvane {

// Runs a program, found through the PATH, with these arguments and without a shell, and waits for its end.
// What it says on its error output, at most the last 64 KB. An error when it can't be started or didn't end
// with 0.
Result<std::string> runProgram(const std::string& program, const std::vector<std::string>& arguments);

}  // namespace rowvane
