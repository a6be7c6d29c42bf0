#pragma once

#include <string>
#include <string_view>

#include "rowvane/types.h"

// Between the UTF-8 of the command line and the UTF-16 of the library.

// Throws a std::runtime_error that tells the name of what isn't UTF-8.
std::u16string toUtf16(const std::string& text, const std::string& name);
std::u16string toUtf16(const std::string& text);
// Half a character, as messages may quote it, becomes a question mark.
std::string toUtf8(const char16_t* text);
// The line that a message names as "Line 3  Column 7", with a mark below the place. Nothing for other
// messages.
std::string placeIn(std::u16string_view text, const std::string& message);
// What a report answers when it is asked for a property.
std::string propertyOf(RVHandle control, const std::string& request);
