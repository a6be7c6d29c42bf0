#pragma once

#include <cstdint>
#include <functional>

namespace rowvane {

class RVBand;
class RVGob;
class RVInstance;

// Hands out the bands of a report in the order in which a page without end shows them: headers, then for each
// line of rows the headers of the groups that start there, the detail and the trailers of those that end,
// last the summary and the footer. Empty bands are left out.
struct BandOnRow {
    const RVBand& band;
    std::int32_t row;  // for which it is shown, from 0
    bool isRepeated;   // it belongs to the rows

    // Several rows may share a detail band.
    std::int32_t rowOf(const RVGob&) const;
};
void walkReport(const RVInstance&, const std::function<void(const BandOnRow&)>& show);

}  // namespace rowvane
