#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/result.h"

namespace rowvane {

// Receives the parts of a document in their order. All strings are UTF-8 and only valid during the call. A
// long text can arrive in several parts.
class XmlEvents {
 public:
    using Attributes = std::vector<std::pair<std::string_view, std::string_view>>;

    virtual ~XmlEvents() = default;
    virtual void open(std::string_view name, const Attributes& attributes) = 0;
    virtual void close() = 0;
    virtual void text(std::string_view text, bool isCData) = 0;
    // Not called if the document has no declaration. `standalone` is empty, "yes" or "no".
    virtual void declaration(std::string_view /*version*/, std::string_view /*standalone*/) {}
    virtual void comment(std::string_view) {}
    virtual void instruction(std::string_view /*target*/, std::string_view /*data*/) {}
    virtual void documentType(std::string_view /*name*/) {}
};

// Fills the buffer and returns the number of bytes; 0 at the end.
using XmlSource = std::function<std::size_t(std::span<char>)>;

// Parses a well-formed document. `encoding` overrides the one that the document declares.
//
// Never loads external files, and only supports the five predefined entities. The error message contains the
// line. After an error, ignore the events received so far.
Status readXml(const XmlSource& source, XmlEvents& events, const char* encoding = nullptr);
// Parses a string. Its encoding declaration is ignored, since this only applies to files.
Status readXml(std::u16string_view text, XmlEvents& events);

// Returns the character of an HTML entity such as "nbsp"; 0 if it doesn't exist.
char16_t htmlCharacter(std::u16string_view name);

}  // namespace rowvane
