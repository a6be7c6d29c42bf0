#include "data/query_criteria.h"

namespace rowvane {

// Controls have no query mode yet, so there is no criterion that could be valid.
bool rvQueryCriterionParse(RVInstance&, std::u16string_view, int, int) {
    return false;
}

}  // namespace rowvane
