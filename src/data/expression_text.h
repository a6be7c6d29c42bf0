#pragma once

#include <cstdint>
#include <string>

#include "core/expr_root.h"

namespace rowvane {

class RVInstance;

// Appends what a computed field shows for the evaluation row, by its display format. Answers the colour that
// the format chose, 0 for none.
std::uint32_t rvComputeFormatText(const RVInstance&, const RVExprRoot& value, const RVAttribute& format,
                                  std::u16string& out);

}  // namespace rowvane
