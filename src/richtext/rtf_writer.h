#pragma once

#include <string>

#include "richtext/document.h"

namespace rowvane {

// Writes a document in Rich Text Format, as ASCII. Its fields become merge fields of word processors.
std::string writeRtf(const RichDocument&);

}  // namespace rowvane
