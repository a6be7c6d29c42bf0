#pragma once

#include <cstdint>
#include <optional>

#include "platform/draw/canvas.h"

namespace rowvane {

class RVInstance;
class RVReportGob;

// Paints the nested report that an object shows in a row. `update` is the part of `place` that must be
// painted. Returns the part of `place` that the report fills, or nothing if there is nothing to show.
std::optional<Rect> paintNestedReport(RVInstance& parent, RVReportGob&, Canvas&, const Rect& place,
                                      const Rect& update, std::int32_t row);

}  // namespace rowvane
