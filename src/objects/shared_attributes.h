#pragma once

#include <string>
#include <vector>

#include "core/attributes/attribute_table.h"

// Groups of attributes that several classes of objects have. Each group is a member of the object. It has its
// own attribute table, which the table of the class includes.

namespace rowvane {

// Creates the table row of an attribute that affects the appearance of an object. Changing it repaints the
// object.
constexpr Attribute appearanceRow(const char16_t* name, FieldAccess field, RootKind kind = RootKind::Measure,
                                  Axis axis = Axis::None) {
    return {.name = name,
            .field = field,
            .kind = kind,
            .axis = axis,
            .effects = Effect::Repaint | Effect::Dependencies};
}
constexpr Attribute borderRow(FieldAccess field) {
    Attribute row = appearanceRow(u"border", field);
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

// Returns the display format for values whose column or field specifies none.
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

// The target of a link on a web page: html.link, html.linkargs and html.linktarget.
struct RVHtmlLink {
    struct Argument {
        std::u16string name;
        RVAttribute value;
    };

    RVAttribute link, target;
    std::u16string argumentText;  // pairs of name="expression", separated by "|"
    std::vector<Argument> arguments;
};
const AttributeTable& htmlLinkAttributes();
// Returns the attributes for the page's own address: selflink and selflinkargs.
const AttributeTable& selfLinkAttributes();

// Determines how a value is written to a web page.
struct HtmlValue {
    RVAttribute isHtml, appended;
};
const AttributeTable& htmlValueAttributes();

}  // namespace rowvane
