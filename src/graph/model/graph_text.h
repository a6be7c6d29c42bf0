#pragma once

#include <string>

#include "graph/model/appearance.h"
#include "graph/model/graph_codes.h"
#include "platform/draw/font.h"

namespace rowvane {

// How one kind of text in a graph looks, and the expression that makes it.
struct BGRText {
    BGRText();

    // Bold and the like stay; the angle is brought into 0 to 3599 tenths of a degree.
    void setFont(const Font&);
    bool isTransparent() const { return rowvane::isTransparent(attributes.background); }

    BGRTextAlignment alignment = BGRTextAlignment::Left;
    bool autosize = true;  // as large as the graph allows
    Font font;             // heights are pixels of the graph's device
    BGRAttributes attributes;
    std::u16string format = u"[General]";
    std::u16string expression;
};

// A text with its escapes turned into what they mean: "~n" begins a new line, "~"" is a quote, "~065" and
// "~h41" are characters by their number.
std::u16string decodeEscapes(std::u16string_view);

// The expression that a text starts with.
std::u16string_view defaultExpression(BGRTextKind, BGRBaseType);

// What a title or label holds while nobody gave it a text. It shows nothing.
inline constexpr std::u16string_view noLabel = u"(None)";

}  // namespace rowvane
