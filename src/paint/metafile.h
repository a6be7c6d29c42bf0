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

// All rows of a report as one tall page, as they look on the screen. The control stays as it is. A size of
// which both sides are given takes the place of the report's own; 32768 pixels are too many.
Result<RVMetafile> reportMetafile(RVInstance&, MetafileForm, Size size = {});

}  // namespace rowvane
