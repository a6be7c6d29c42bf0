#pragma once

#include "image/record_layout.h"
#include "objects/column_gob.h"

namespace rowvane {

// What only columns have in their records: how their cells are edited, with a block for each edit style.
void rvColumnImageOut(ExpressionWriter&, const RVImageSaveContext::Block&, RVColumnGob&);
void rvColumnImageIn(RVImageLoadContext&, const ImageRecord&, RVColumnGob&);

}  // namespace rowvane
