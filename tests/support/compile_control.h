#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>

#include "rowvane/control.h"

// Compiles a definition as a host program does. If it contains an error, throws an exception with the
// message.
inline RVHandle compileControl(void* host, const std::u16string& definition) {
    char16_t error[256] = {};
    const RVHandle control = rvCompile(definition.c_str(), error, host, nullptr);
    if (!control) throw std::runtime_error(std::filesystem::path(error).string());
    return control;
}
inline RVHandle compileControl(const std::u16string& definition) {
    return compileControl(nullptr, definition);
}
