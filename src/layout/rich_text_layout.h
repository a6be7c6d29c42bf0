#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "layout/sliding_object.h"
#include "platform/result.h"

namespace rowvane {

// In the rich-text style, the bands contain text instead of objects: the detail band contains the document of
// a row, and each page repeats the texts of header and footer. These functions are implemented in richtext/.

// The space in which the text is laid out, in pixels. It applies until the next call of beginRichText().
struct RichTextSpace {
    std::int32_t width = 0;
    std::int32_t pageHeight = 0;  // 0: in a window
    FontSource fonts = FontSource::Installed;
};
void beginRichText(RVInstance&, const RichTextSpace&);

// Returns the height of a band's text for a row. On paper, the height of a document is a whole number of
// pages.
std::int32_t richTextHeight(RVInstance&, const RVBand&, std::int32_t row);
// Returns the document of a letter whose definition only contains the name of a file. In other reports,
// returns an empty string.
Result<std::u16string> initialRichText(RVInstance&);
// Appends the fields in which the user can edit columns, with their positions in the band.
void placeFields(RVInstance&, const RVBand&, std::int32_t row, std::vector<PlacedObject>&);

}  // namespace rowvane
