#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <string_view>

// Returns the settings in a --style or --modify with their names in lowercase, such as "style.type" or
// "rowvane.print.margin.left". If a setting is repeated, the last one applies. The value of "title" keeps its
// quotes.
std::map<std::string, std::string> settingsOf(const std::string& text);

// Returns the end of a value or of an attribute list: the position of the first character in `ends` that
// isn't inside quotes or parentheses.
std::size_t endOf(const std::string& text, std::size_t at, std::string_view ends);

std::string unquoted(const std::string& value);
