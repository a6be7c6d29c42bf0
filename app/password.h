#pragma once

#include <optional>
#include <string>

// Asks for a password at the terminal, without showing it. Returns nothing if there is no terminal.
std::optional<std::string> askPassword(const std::string& question);
