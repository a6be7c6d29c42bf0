#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Replaces the select of a control by another one with the same columns. If the control can be updated, the
// database must accept the new select. Updates then write to the table that it reads, if it is only one.
// Returns 1, or RV_ERR_FAILED if the control keeps its previous select.
int setSelectStatement(RVInstance&, std::u16string_view);

}  // namespace rowvane
