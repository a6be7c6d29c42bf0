#pragma once

#include <cstdint>
#include <memory>

#include "core/gob.h"
#include "image/record_layout.h"
#include "objects/shared_attributes.h"

// The stored records of what stands in bands.

namespace rowvane {

inline constexpr std::size_t gobHeadSize = 36;

// Writes the object with all that its class has; the links to its neighbours and its band are the caller's.
RVImageSaveContext::Block rvGobImageOut(ExpressionWriter&, RVInstance&, RVGob&);
// Whether the report made the object itself, and will do so again.
bool isGeneratedCopy(const ImageRecord&);
// Null after a fault.
std::unique_ptr<RVGob> rvGobImageIn(RVImageLoadContext&, const ImageRecord&);

// Where a click leads on a web page.
std::uint32_t rvImageOutHtmlLink(ExpressionWriter&, const RVHtmlLink&);
void rvImageInHtmlLink(RVImageLoadContext&, std::uint32_t number, RVHtmlLink&);

}  // namespace rowvane
