#pragma once

#include <cstdint>
#include <optional>

#include "platform/draw/canvas.h"

namespace rowvane {

class RVInstance;
class RVReportGob;

// Paints the report inside another that an object shows on a row. `update` is what has to be painted of its
// place. The part of the place that the report takes; none when there is nothing to show.
std::optional<Rect> paintNestedReport(RVInstance& parent, RVReportGob&, Canvas&, const Rect& place,
                                      const Rect& update, std::int32_t row);

}  // namespace rowvane
