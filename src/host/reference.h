#pragma once

#include <string>

namespace rowvane {

// Returns a text that describes all statements with their attributes, and all functions for expressions.
std::u16string reference();

}  // namespace rowvane
