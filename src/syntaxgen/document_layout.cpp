/*
 * Writes the body of a report whose content is a document. One method leaves the detail band empty
 * and puts an embedded object in the background. The other builds a rich text document with a
 * paragraph for each column, writes it as the text of the detail band, and then declares the
 * columns and computed fields that the document refers to by name.
 */
#include "platform/text/text.h"
#include "richtext/rtf_writer.h"
#include "syntaxgen/definition_writer.h"
#include "syntaxgen/generated_text.h"

// Writes reports that consist of a document: an embedded document, or rich text with fields for the columns.

namespace rowvane {

namespace {

// Sizes are in half points, so a 12-point font gives 24. Weights from 700 upwards count as bold.
TextLook documentLook(const GeneratedLook& look, int dotsPerInch) {
    constexpr int bold = 700;
    const Font& font = look.font;
    return {.face = font.face,
            .halfPoints = 2 * shrFontPointSize(font, dotsPerInch),
            .isBold = font.weight >= bold,
            .isItalic = font.italic,
            .isUnderlined = font.underline,
            .isStruckOut = font.strikeOut,
            .color = static_cast<std::uint32_t>(look.color)};
}

// Removes the "&" that marks a shortcut key.
std::u16string withoutKeys(std::u16string_view label) {
    // Skips an "&" and copies the character after it, so "&Name" gives "Name" and "A && B" gives
    // "A & B". An "&" at the very end marks nothing and is kept.
    std::u16string text;
    for (std::size_t i = 0; i < label.size(); ++i) {
        if (label[i] == u'&' && i + 1 < label.size()) ++i;
        text += label[i];
    }
    return text;
}

}  // namespace

void DefinitionWriter::document() {
    band(u"detail", 0);
    // This statement stays open until the method returns, so the band must be written before it.
    StatementWriter document(out_, u"ole");
    document.word(u"band", u"background");
    for (std::u16string_view side : {u"x", u"y", u"height", u"width"}) document.quoted(side, 1);
    document.number(u"sizetodisplay", 1);
}

// Writes one line for each column, with its label and a field.
void DefinitionWriter::richText() {
    const TextLook label = documentLook(style_.text, scale_.screen.dpiY),
                   value = documentLook(style_.column, scale_.screen.dpiY);
    RichDocument document;
    for (const ResultColumn& result : columns_) {
        const std::u16string name = toUpper(result.name);
        document.body.push_back(Paragraph{.pieces = {{label, TextPiece{withoutKeys(result.label) + u' '}},
                                                     {value, FieldPiece{.name = name, .result = name}}},
                                          .endLook = value});
    }
    StatementWriter(out_, u"detail").quoted(u"text", fromUtf8(writeRtf(document)));

    for (const ResultColumn& result : columns_) {
        // Results with a number above 0 are columns with an id. The others have only an expression
        // and become computed fields.
        StatementWriter statement(out_, result.number > 0 ? u"column" : u"compute");
        statement.word(u"name", result.name);
        if (result.number > 0)
            statement.number(u"id", result.number).number(u"tabsequence", result.canBeEntered ? 1 : 0);
        else
            statement.quoted(u"expression", result.expression);
        if (!result.format.empty()) statement.quoted(u"format", result.format);
        statement.attributes(result.attributes);
    }
}

}  // namespace rowvane
