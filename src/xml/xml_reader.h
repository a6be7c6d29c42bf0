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

// Hears what a document is made of, in its order. All texts are UTF-8 and last for the call; a long one may
// come in pieces.
class XmlEvents {
 public:
    using Attributes = std::vector<std::pair<std::string_view, std::string_view>>;

    virtual ~XmlEvents() = default;
    virtual void open(std::string_view name, const Attributes& attributes) = 0;
    virtual void close() = 0;
    virtual void text(std::string_view text, bool isCData) = 0;
    // Not for a document without one; `standalone` is empty, "yes" or "no".
    virtual void declaration(std::string_view /*version*/, std::string_view /*standalone*/) {}
    virtual void comment(std::string_view) {}
    virtual void instruction(std::string_view /*target*/, std::string_view /*data*/) {}
    virtual void documentType(std::string_view /*name*/) {}
};

// Fills the buffer and answers how many bytes came; 0: the end.
using XmlSource = std::function<std::size_t(std::span<char>)>;

// Reads a well-formed document in the encoding that it names, or in this one. Nothing outside it is ever
// loaded, and no entities but the five of XML are known. An error names its line; the events until then don't
// count.
Status readXml(const XmlSource& source, XmlEvents& events, const char* encoding = nullptr);
// The text says what it is itself: the encoding that it declares is meant for files.
Status readXml(std::u16string_view text, XmlEvents& events);

// The character that HTML has under this name, as "nbsp"; 0 when there is none.
char16_t htmlCharacter(std::u16string_view name);

}  // namespace rowvane
