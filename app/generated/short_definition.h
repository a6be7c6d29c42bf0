#pragma once

#include <string>

// Returns a generated definition without the attributes that have their default value, so that users can read
// and edit it. `reference` lists the defaults.
std::string shortDefinition(const std::string& definition, const std::string& reference);
