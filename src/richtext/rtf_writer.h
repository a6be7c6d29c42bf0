#pragma once

#include <string>

#include "richtext/document.h"

namespace rowvane {

// A document in Rich Text Format, all ASCII. Word processors know its fields as merge fields.
std::string writeRtf(const RichDocument&);

}  // namespace rowvane
