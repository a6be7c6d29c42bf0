#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// Executes a command of a program that tests a control from outside. `command` is 1 to describe a property, 2
// to read an item, and 3 to save the rows. The file "hlqarvi.ini" contains the details, and the name of the
// file for the result, which is written as UTF-16. It is in the folder of the user's settings file, or in the
// current folder. Returns 0, RV_ERR_HANDLE if the file is incomplete, or another error.
std::int32_t RunTestAutomation(RVInstance&, std::int32_t command);

}  // namespace rowvane
