#pragma once

#include <string>

namespace rowvane {

// XSL-FO formatters only have a few built-in fonts. This function adds fonts to the document for all
// characters that these fonts don't contain. Returns the configuration that tells the formatter where the
// font files are.
std::string nameFormatterFonts(std::u16string& document);

// Returns the URL of a file, such as "file:///tmp/a%20b.png".
std::u16string fileAddress(const std::string& file);

}  // namespace rowvane
