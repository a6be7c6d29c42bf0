#pragma once

namespace rowvane {

class RVInstance;
struct RVQueryCriterion;

// What strangers who look for something have to keep to.

// Whether a criterion asks for one whole value: whoever does has to know it.
bool asksForOneValue(const RVInstance&, const RVQueryCriterion&, int column);

// The first column that needs a criterion and hasn't one in every alternative that the criteria leave; 0 for
// none.
int columnLeftOpen(const RVInstance&);

}  // namespace rowvane
