#pragma once

#include <string>

#include "platform/draw/metafile_canvas.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

struct RVMetafile {
    std::string content;
    Size size;  // in pixels of the screen
};

// Draws all rows of a report on one tall page, as they appear on the screen. The control doesn't change. If
// width and height are given, they replace the size of the report. Both must be less than 32768 pixels.
Result<RVMetafile> reportMetafile(RVInstance&, MetafileForm, Size size = {});

}  // namespace rowvane
