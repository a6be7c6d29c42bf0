#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "rowvane/types.h"

// Conversion between UTF-8 on the command line and UTF-16 in the library.

// Throws a std::runtime_error if the string isn't valid UTF-8. Its message contains `name`.
std::u16string toUtf16(const std::string& text, const std::string& name);
std::u16string toUtf16(const std::string& text);
// Replaces an unpaired surrogate, which a truncated message can contain, by a question mark.
std::string toUtf8(const char16_t* text);
// Converts the letters A to Z.
std::string toLower(std::string text);
// Returns the value of a property of the report.
std::string propertyOf(RVHandle control, const std::string& request);
// Returns false if the property doesn't exist or is empty.
bool hasProperty(RVHandle control, const std::string& request);
// Returns the value of an expression in the first row.
std::string evaluated(RVHandle control, const std::string& expression);
// Returns a setting of the section [intl] in the user's settings file.
std::string settingOf(RVHandle control, const std::string& key, const std::string& otherwise);
// Returns the names in a property that contains a list, such as "rowvane.objects".
std::vector<std::string> namesIn(RVHandle control, const std::string& request);
