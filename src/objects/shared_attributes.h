#pragma once

#include <string>
#include <vector>

#include "core/attribute_table.h"

// Groups of attributes that several classes of objects have. Each is a plain member of the object with a
// table of its own, which the class's table takes in as a part.

namespace rowvane {

struct RVFont {
    RVAttribute charset, face, family, height, italic, pitch, strikethrough, weight, width, underline,
        escapement, orientation;
};
const AttributeTable& fontAttributes();

struct RVBackground {
    RVAttribute mode, color;
};
const AttributeTable& backgroundAttributes();

struct RVPen {
    RVAttribute style, width, color;
};
const AttributeTable& penAttributes();

struct RVBrush {
    RVAttribute hatch, color;
};
const AttributeTable& brushAttributes();

// Where a click on the object leads on a web page: html.link, html.linkargs and html.linktarget.
struct RVHtmlLink {
    struct Argument {
        std::u16string name;
        RVAttribute value;
    };

    RVAttribute link, target;
    std::u16string argumentText;  // name="expression" pairs with "|" between them
    std::vector<Argument> arguments;
};
const AttributeTable& htmlLinkAttributes();

// How a value enters a web page.
struct HtmlValue {
    RVAttribute isHtml, appended;
};
const AttributeTable& htmlValueAttributes();

}  // namespace rowvane
