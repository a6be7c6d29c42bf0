#pragma once

#include <string_view>

#include "richtext/document.h"

namespace rowvane {

// Parses a document in Rich Text Format. Any other text becomes plain text. Invalid or unsupported parts are
// skipped.
RichDocument readRtf(std::u16string_view);
// Parses the content of a file in Rich Text Format.
RichDocument readRtfFile(std::string_view bytes);

}  // namespace rowvane
