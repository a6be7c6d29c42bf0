#pragma once

#include <cstdint>
#include <functional>

#include "html/page_scope.h"

namespace rowvane {

class RVBand;
class RVGob;
class RVInstance;

struct BandOnRow {
    const RVBand& band;
    std::int32_t row;           // for which it is shown, from 0
    bool isRepeated;            // it belongs to the rows
    std::int32_t rowCount = 1;  // that share a detail band

    // An empty band takes only its height.
    bool hasObjects() const;
    // Several rows may share a detail band.
    std::int32_t rowOf(const RVGob&) const;
};

// Hands out the bands of a report in the order in which a page shows them: headers, then for each line of
// rows the headers of the groups that start there, the detail and the trailers of those that end, last the
// summary and the footer. Each page begins with the headers of all its groups, and only the last one has the
// summary.
void walkReport(const RVInstance&, RowsOnPage, std::int32_t rowsInLine,
                const std::function<void(const BandOnRow&)>& show);

// How many rows a detail band shows that has no objects for the others: one, unless the definition says so.
std::int32_t rowsPerDetail(const RVInstance&);
// The same where labels stand as on paper: all of a sheet are one line.
std::int32_t rowsInLine(const RVInstance&);

}  // namespace rowvane
