#pragma once

#include <string>

namespace rowvane {

// All statements with their attributes, and all functions of expressions, as a page for people.
std::u16string reference();

}  // namespace rowvane
