#pragma once

#include <map>
#include <string>

// What people say in a --style, in small letters: "style.type", "rowvane.print.margin.left". Of two words for
// one thing the later one holds. "title" keeps its quotes and letters.
std::map<std::string, std::string> settingsOf(const std::string& style);
