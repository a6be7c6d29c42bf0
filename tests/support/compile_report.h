#pragma once

#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

#include "core/definition/compile.h"
#include "core/instance.h"
#include "platform/text/text.h"

// Compiles a definition. If it contains an error, throws an exception with the message.
inline std::unique_ptr<rowvane::RVInstance> compileReport(rowvane::HostVm* host,
                                                          std::u16string_view definition) {
    std::u16string error;
    auto report = rowvane::compileDefinition(definition, &error, host);
    if (!report) throw std::runtime_error(rowvane::toUtf8(error));
    return report;
}
inline std::unique_ptr<rowvane::RVInstance> compileReport(std::u16string_view definition) {
    return compileReport(nullptr, definition);
}
