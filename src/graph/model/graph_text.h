#pragma once

#include <string>

#include "graph/model/appearance.h"
#include "graph/model/graph_codes.h"
#include "platform/draw/font.h"

namespace rowvane {

// The style of one kind of text in a graph, and the expression that computes it.
struct BGRText {
    BGRText();

    // Sets the font. The angle is normalized to 0 to 3599 tenths of a degree.
    void setFont(const Font&);
    bool isTransparent() const { return rowvane::isTransparent(attributes.background); }

    BGRTextAlignment alignment = BGRTextAlignment::Left;
    bool autosize = true;  // adjusts the size to that of the graph
    Font font;             // heights are in pixels of the device
    BGRAttributes attributes;
    std::u16string format = u"[General]";
    std::u16string expression;
};

// Replaces the escape sequences in a text: "~n" is a line break, "~"" a quote, and "~065" and "~h41" are
// characters by their number.
std::u16string decodeEscapes(std::u16string_view);

// Returns the expression that a text initially has.
std::u16string_view defaultExpression(BGRTextKind, BGRBaseType);

// The initial value of titles and labels. It isn't shown.
inline constexpr std::u16string_view noLabel = u"(None)";

}  // namespace rowvane
