#include "tests/support/compile_report.h"

#include <stdexcept>
#include <string>

#include "core/definition/compile.h"
#include "platform/text/text.h"

using namespace rowvane;

std::unique_ptr<RVInstance> compileReport(std::u16string_view definition) {
    std::u16string error;
    auto report = compileDefinition(definition, &error);
    if (!report) throw std::runtime_error(toUtf8(error));
    return report;
}
