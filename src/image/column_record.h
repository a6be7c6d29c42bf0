#pragma once

#include "image/record_layout.h"
#include "objects/column_gob.h"

namespace rowvane {

// The parts of an object record that only columns have: the edit style and its settings.
void rvColumnImageOut(ExpressionWriter&, const RVImageSaveContext::Block&, RVColumnGob&);
void rvColumnImageIn(RVImageLoadContext&, const ImageRecord&, RVColumnGob&);

}  // namespace rowvane
