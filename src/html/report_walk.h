#pragma once

#include <cstdint>
#include <functional>

#include "html/page_scope.h"

namespace rowvane {

class RVBand;
class RVGob;
class RVInstance;

// A band, and the row for which it is shown.
struct BandOnRow {
    const RVBand& band;
    std::int32_t row;           // from 0
    bool isRepeated;            // it is a detail band, or a header or trailer of a group
    std::int32_t rowCount = 1;  // how many rows share the detail band

    // Returns false for an empty band, which only has a height.
    bool hasObjects() const;
    // Returns the row that the object shows. Several rows can share a detail band.
    std::int32_t rowOf(const RVGob&) const;
};

// Calls `show` for each band of a page, in the order of the page: the headers, then the rows, the summary and
// the footer. Each line of rows consists of the headers of groups that start there, the detail band, and the
// trailers of groups that end there. Each page begins with the headers of all its groups, and only the last
// page has the summary.
void walkReport(const RVInstance&, RowsOnPage, std::int32_t rowsInLine,
                const std::function<void(const BandOnRow&)>& show);

// Returns how many rows share a detail band: one, unless the definition specifies more.
std::int32_t rowsPerDetail(const RVInstance&);
// Returns how many rows share a line if labels are arranged as on paper. All labels of a sheet are one line.
std::int32_t rowsInLine(const RVInstance&);

}  // namespace rowvane
