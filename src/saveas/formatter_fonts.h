#pragma once

#include <string>

namespace rowvane {

// Formatters of XSL-FO know a few families without a font file. Names fonts for all other letters in such a
// document, and answers the settings that tell the formatter where these are.
std::string nameFormatterFonts(std::u16string& document);

// "file:///tmp/a%20b.png"
std::u16string fileAddress(const std::string& file);

}  // namespace rowvane
