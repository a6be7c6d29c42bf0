#pragma once

#include <string>
#include <vector>

#include "core/attributes/attribute_table.h"

// Groups of attributes that several classes of objects have. Each is a plain member of the object with a
// table of its own, which the class's table takes in as a part.

namespace rowvane {

// Rows of attributes that decide how an object looks: a change repaints it.
constexpr Attribute lookRow(const char16_t* name, FieldAccess field, RootKind kind = RootKind::Measure,
                            Axis axis = Axis::None) {
    return {.name = name,
            .field = field,
            .kind = kind,
            .axis = axis,
            .effects = Effect::Repaint | Effect::Dependencies};
}
constexpr Attribute borderRow(FieldAccess field) {
    Attribute row = lookRow(u"border", field);
    row.effects |= Effect::ReportWidth;
    return row;
}
constexpr Attribute switchRow(const char16_t* name, FieldAccess field, bool fallback, Written written) {
    return {.name = name,
            .field = field,
            .form = Form::YesNo,
            .fallback = fallback,
            .written = written,
            .effects = Effect::Repaint};
}
constexpr Attribute numberRow(const char16_t* name, FieldAccess field, std::int32_t fallback = 0) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .fallback = fallback,
            .effects = Effect::Repaint};
}
constexpr Attribute textRow(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::String, .answersEscaped = true};
}

// The display format of a value for which none was given.
RVAttribute rvGobDefaultFormat(RVColumnType);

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
// The same for a page's own address: selflink and selflinkargs.
const AttributeTable& selfLinkAttributes();

// How a value enters a web page.
struct HtmlValue {
    RVAttribute isHtml, appended;
};
const AttributeTable& htmlValueAttributes();

}  // namespace rowvane
