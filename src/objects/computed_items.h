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

// These functions read computed fields as items for host programs. `number` is at least firstComputedField,
// and `row` begins with 0. They return 0, RV_ERR_NULL, RV_ERR_ROW, or RV_ERR_COLUMN if there is no such
// field.
inline constexpr int firstComputedField = 1001;

// Returns null if there is no field with this number.
const RVComputeGob* rvComputeItemFind(const RVInstance&, int number);
int rvComputeItemGetDouble(RVInstance&, int number, int row, double&);
int rvComputeItemGetDecimal(RVInstance&, int number, int row, Decimal&);
int rvComputeItemGetDateTime(RVInstance&, int number, int row, DateTime&);
// Returns the value in the display format of the field.
int rvComputeItemGetString(RVInstance&, int number, int row, std::u16string&);
// Returns the maximum number of characters of the values, or RV_ERR_COLUMN.
int rvComputeItemGetLength(RVInstance&, int number);

// Returns the number by which host programs read the value of an object, which is a column or a computed
// field. Returns 0 for other objects.
int itemNumber(const RVGob&);
// Returns the number of a column or a computed field. `name` is the name of the column or of the object that
// shows it. Returns 0 if there is none.
int columnNumber(const RVInstance&, std::u16string_view name);

}  // namespace rowvane
