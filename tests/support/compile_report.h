#pragma once

#include <memory>
#include <string_view>

#include "core/instance.h"

// Compiles a definition. If it contains an error, throws an exception with the message.
std::unique_ptr<rowvane::RVInstance> compileReport(std::u16string_view definition);
