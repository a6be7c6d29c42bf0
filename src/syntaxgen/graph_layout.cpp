/*
 * Writes a definition with an empty detail band and a single graph in the background. All
 * attributes go into one open graph statement, which is passed by reference to the helpers for
 * axes and texts. These build each attribute name from a prefix, so the same code serves three
 * axes and eight texts. The expressions for categories and values are left empty.
 */
#include "platform/text/string_table.h"
#include "syntaxgen/definition_writer.h"
#include "syntaxgen/generated_text.h"

// Writes a report that consists of one graph. The user specifies later what it shows.

namespace rowvane {

namespace {

constexpr int windowText = 553648127, plain = 536870912, paper = 556870912;

// The look of one text in the graph. The name is a prefix for attributes, and its final period
// matters: "title." gives "title.dispattr.backcolor", but "series.label" gives
// "series.labeldispattr.backcolor".
struct TextLook {
    std::u16string_view name;
    int backColor, alignment;
    // Most texts omit these two and get normal weight and horizontal letters.
    int weight = 400, escapement = 0;
};

// Only the colors of the background, the alignment, the weight and the angle differ between texts.
// Everything else is the same for all of them.
void writeText(StatementWriter& graph, const TextLook& look) {
    const std::u16string name = std::u16string(look.name) + u"dispattr.";
    graph.quoted(name + u"backcolor", look.backColor)
        .quoted(name + u"alignment", look.alignment)
        .quoted(name + u"autosize", 1)
        .quoted(name + u"font.charset", 0)
        .quoted(name + u"font.escapement", look.escapement)
        .quoted(name + u"font.face", u"Tahoma")
        .quoted(name + u"font.family", 2)
        .quoted(name + u"font.height", 1)
        .quoted(name + u"font.italic", 0)
        .quoted(name + u"font.orientation", 0)
        .quoted(name + u"font.pitch", 2)
        .quoted(name + u"font.strikethrough", 0)
        .quoted(name + u"font.underline", 0)
        .quoted(name + u"font.weight", look.weight)
        .quoted(name + u"format", u"[general]")
        .quoted(name + u"textcolor", 0);
}

// The axis is the prefix without a period, so "values" gives "values.autoscale". The two flags are
// written as "1" or "0", since a bool converts to the number that quoted() expects.
void writeAxis(StatementWriter& graph, std::u16string_view axis, bool hasOriginLine, bool hasShadedEdge) {
    const std::u16string name = std::u16string(axis) + u'.';
    graph.quoted(name + u"autoscale", 1)
        .quoted(name + u"droplines", 0)
        .quoted(name + u"frame", 1)
        .quoted(name + u"label", stringOrNotice(text_id::None))
        .quoted(name + u"majordivisions", 0)
        .quoted(name + u"majorgridline", 0)
        .quoted(name + u"majortic", 3)
        .quoted(name + u"minordivisions", 0)
        .quoted(name + u"minorgridline", 0)
        .quoted(name + u"minortic", 1)
        .quoted(name + u"originline", hasOriginLine)
        .quoted(name + u"primaryline", 1)
        .quoted(name + u"roundto", 0)
        .quoted(name + u"scaletype", 1)
        .quoted(name + u"scalevalue", 1)
        .quoted(name + u"secondaryline", 0)
        .quoted(name + u"shadebackedge", hasShadedEdge);
}

}  // namespace

void DefinitionWriter::graph() {
    band(u"detail", 0);
    // The writer closes the statement when the method returns. Until then, nothing but attributes
    // of the graph may be appended to the string.
    StatementWriter graph(out_, u"graph");
    graph.word(u"band", u"background").word(u"name", u"gr_1");
    for (std::u16string_view side : {u"x", u"y", u"height", u"width"}) graph.quoted(side, 1);
    graph.quoted(u"graphtype", 7)
        .quoted(u"perspective", 2)
        .quoted(u"rotation", -20)
        .quoted(u"elevation", 20)
        .quoted(u"depth", 100)
        .quoted(u"color", 0)
        .quoted(u"backcolor", 16777215)
        .quoted(u"shadecolor", 8355711)
        .quoted(u"border", 3)
        .quoted(u"overlappercent", 0)
        .quoted(u"spacing", 100)
        .quoted(u"plotnulldata", 0)
        .number(u"range", 0)
        .number(u"resizeable", 0)
        .number(u"moveable", 0)
        .number(u"sizetodisplay", 1)
        .quoted(u"category", u"")
        .quoted(u"values", u"")
        .quoted(u"title", stringOrNotice(text_id::Title))
        .quoted(u"legend", 4);
    // Only the category axis has no origin line, and only it has a shaded back edge.
    writeAxis(graph, u"series", true, false);
    writeAxis(graph, u"category", false, true);
    writeAxis(graph, u"values", true, false);
    // The label of the values axis is turned by 900 tenths, which is 90 degrees. Its entry repeats
    // the default weight of 400 only because the angle comes after it.
    constexpr int bold = 700, upwards = 900;  // `upwards` is an angle in tenths of a degree
    constexpr TextLook texts[] = {
        {u"title.", windowText, 2, bold}, {u"legend.", plain, 0},
        {u"series.", plain, 0},           {u"series.label", windowText, 2},
        {u"category.", paper, 2},         {u"category.label", paper, 2},
        {u"values.", paper, 1},           {u"values.label", windowText, 2, 400, upwards}};
    for (const TextLook& look : texts) writeText(graph, look);
}

}  // namespace rowvane
