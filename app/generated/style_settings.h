#pragma once

#include <map>
#include <string>

// Returns the settings in a --style with their names in lowercase, such as "style.type" or
// "rowvane.print.margin.left". If a setting is repeated, the last one applies. The value of "title" keeps its
// quotes.
std::map<std::string, std::string> settingsOf(const std::string& style);
