#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "data/query/query_criteria.h"
#include "platform/database/database.h"

namespace rowvane {

class RVInstance;

// How the text of a select grows by what the user looks for: SQL, or a graphic query.

// What the select makes of a cell; none for an empty one, or where people don't see it. Without values for a
// text that can't be looked for: that equals nothing.
std::optional<RVQueryCriterion> soughtAt(const RVInstance&, int column, int row);

// The condition that the criteria make, and the order that the sort row asks for, in the form of the
// statement. Empty without any.
std::u16string rvCriteriaBuildWhere(RVInstance&, const Database&);
std::u16string rvQuerySortBuildOrder(RVInstance&, const Database&);

// Whether the select sums up rows for a column: criteria choose them before.
bool isSummedUp(const RVInstance&, int column);

// The statement of the control with both.
std::u16string retrieveTextWithCriteria(RVInstance&, const Database&);

// The statement with a condition or an order added to it.
std::u16string rvRetrieveApplyCriteria(std::u16string_view statement, std::u16string_view condition);
std::u16string rvRetrieveApplySort(std::u16string_view statement, std::u16string_view order);

}  // namespace rowvane
