#pragma once

#include <string>

// Returns the root folder of the source code. Only one file is compiled with this path, so that the others
// are the same in every folder and can be cached.
std::string sourceFolder();
