#pragma once

#include <cstdint>
#include <vector>

#include "layout/sliding_object.h"

namespace rowvane {

// Reports in the rich-text style have texts for bands: the document of a row, and what stands above and below
// it on every page. Implemented in richtext/.

// The space that the texts are set for from now on, in pixels.
struct RichTextSpace {
    std::int32_t width = 0;
    std::int32_t pageHeight = 0;  // 0: in a window
    FontSource fonts = FontSource::Installed;
};
void beginRichText(RVInstance&, const RichTextSpace&);

// How high the text of a band is for a row. That of a document on paper is a whole number of pages.
std::int32_t richTextHeight(RVInstance&, const RVBand&, std::int32_t row);
// Where the columns stand in it that people may type into.
void placeFields(RVInstance&, const RVBand&, std::int32_t row, std::vector<PlacedObject>&);

}  // namespace rowvane
