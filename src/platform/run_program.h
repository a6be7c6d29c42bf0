#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

namespace rowvane {

// Runs a program with these arguments, without a shell, and waits until it ends. The program is searched in
// PATH. Returns its output, including error messages, but at most the last 64 KB. Returns an error if the
// program can't be started, or if its exit code isn't 0.
Result<std::string> runProgram(const std::string& program, const std::vector<std::string>& arguments);

}  // namespace rowvane
