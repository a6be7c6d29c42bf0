#pragma once

namespace rowvane {

class RVInstance;
struct RVQueryCriterion;

// Restrictions on the criteria that users of web pages can enter.

// Returns whether a criterion requires one complete value. The user must then know this value.
bool asksForOneValue(const RVInstance&, const RVQueryCriterion&, int column);

// Returns the first column that requires a criterion, but lacks one with a complete value in one of the
// alternatives. Returns 0 if there is none.
int columnLeftOpen(const RVInstance&);

}  // namespace rowvane
