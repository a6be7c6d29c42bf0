#pragma once

#include <string_view>

#include "richtext/document.h"

namespace rowvane {

// Reads a text in Rich Text Format; one in any other form is taken as it stands. Nothing in it is trusted:
// what makes no sense or has no place here is left out.
RichDocument readRtf(std::u16string_view);
// The same from a file.
RichDocument readRtfFile(std::string_view bytes);

}  // namespace rowvane
