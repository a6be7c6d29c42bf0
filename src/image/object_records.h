#pragma once

#include <cstdint>
#include <memory>

#include "core/gob.h"
#include "image/record_layout.h"
#include "objects/shared_attributes.h"

// The records of the objects in bands.

namespace rowvane {

inline constexpr std::size_t gobHeadSize = 36;

// Writes an object with all attributes of its class. The caller links it to its neighbors and its band.
RVImageSaveContext::Block rvGobImageOut(ExpressionWriter&, RVInstance&, RVGob&);
// Returns whether the report generated the object, and will generate it again.
bool isGeneratedCopy(const ImageRecord&);
// Returns null after an error.
std::unique_ptr<RVGob> rvGobImageIn(RVImageLoadContext&, const ImageRecord&);

// The target of a link on a web page.
std::uint32_t rvImageOutHtmlLink(ExpressionWriter&, const RVHtmlLink&);
void rvImageInHtmlLink(RVImageLoadContext&, std::uint32_t number, RVHtmlLink&);

}  // namespace rowvane
