#pragma once

#include <optional>
#include <string>

// What somebody types at the terminal, which doesn't show it. None where there is no terminal.
std::optional<std::string> askPassword(const std::string& question);
