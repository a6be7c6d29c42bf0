#pragma once

#include <string>
#include <string_view>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"
#include "rowvane/codes.h"

namespace rowvane {

class RVComputeGob;
class RVGob;
class RVInstance;

// Reads computed fields as items for host programs. Their column numbers begin with firstComputedField, rows
// begin with 0. The functions return 0, RV_ERR_NULL, or RV_ERR_COLUMN if there is no such field.
inline constexpr int firstComputedField = 1001;

// The field with this number; null when there is none.
const RVComputeGob* rvComputeItemFind(const RVInstance&, int number);
int rvComputeItemGetDouble(RVInstance&, int number, int row, double&);
int rvComputeItemGetDecimal(RVInstance&, int number, int row, Decimal&);
int rvComputeItemGetDateTime(RVInstance&, int number, int row, DateTime&);
// In the display format of the field.
int rvComputeItemGetString(RVInstance&, int number, int row, std::u16string&);
// The most characters that its values take.
int rvComputeItemGetLength(RVInstance&, int number);

// The number by which hosts read what an object shows: of its column or computed field, 0 without either.
int itemNumber(const RVGob&);
// The number of a column by its name or that of the object that shows it, or of a computed field; 0 for none.
int columnNumber(const RVInstance&, std::u16string_view name);

}  // namespace rowvane
