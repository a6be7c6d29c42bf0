#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// For programs that test a control from outside: does what the file "hlqarvi.ini" asks for and writes the
// answer into the file that it names, as UTF-16. It stands beside the settings file of the user, or in the
// current folder. The command is 1 for a Describe, 2 for an item, 3 to save the rows. 0, -5 when the file
// doesn't say what is meant, or a failure.
std::int32_t RunTestAutomation(RVInstance&, std::int32_t command);

}  // namespace rowvane
