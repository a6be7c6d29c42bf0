#include "syntaxgen/definition_writer.h"

#include <algorithm>

#include "core/attributes/units.h"
#include "core/definition/describe_write.h"
#include "platform/draw/system_table.h"
#include "platform/draw/text_layout.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

namespace {

void writeLook(StatementWriter& statement, const GeneratedLook& look, int dotsPerInch, int weight) {
    const Font& font = look.font;
    const int pitch = font.pitchAndFamily & 3;
    statement.quoted(u"font.face", font.face)
        .quoted(u"font.height", -shrFontPointSize(font, dotsPerInch))
        .quoted(u"font.weight", weight)
        .quoted(u"font.charset", font.charSet)
        .quoted(u"font.pitch", pitch == 3 ? 0 : pitch)
        .quoted(u"font.family", font.pitchAndFamily >> 4)
        .quoted(u"font.underline", font.underline)
        .quoted(u"font.italic", font.italic)
        .quoted(u"font.strikethrough", font.strikeOut)
        .quoted(u"border", look.border)
        .quoted(u"color", look.color)
        .quoted(u"background.mode", look.backgroundMode)
        .quoted(u"background.color", look.backgroundColor);
}

}  // namespace

// --- Measuring

int DefinitionWriter::toX(int pixels) const {
    return rvPixelsToUnitsX(scale_, pixels);
}
int DefinitionWriter::toY(int pixels) const {
    return rvPixelsToUnitsY(scale_, pixels);
}

int DefinitionWriter::lineHeight(const GeneratedLook& look) const {
    const FontMetrics metrics = shrFontCreate(look.font)->metrics();
    return metrics.height + metrics.externalLeading;
}

Size DefinitionWriter::measure(const GeneratedLook& look, std::u16string_view text) const {
    const auto font = shrFontCreate(look.font);
    const Size pixels = measureText({.font = font.get()}, text, 0, DT_NOPREFIX);
    return {toX(pixels.width), toY(pixels.height)};
}

int DefinitionWriter::fieldWidth(const ResultColumn& column) const {
    const int screen = GetSystemMetrics(SM_CXSCREEN), most = toX(screen * 3 / 4);
    const int characters = std::min(column.characters, screen);
    const int width = column.width > 0
                          ? column.width
                          : toX(characters * shrFontCreate(style_.column.font)->metrics().averageWidth);
    return std::max(std::min(width, most), style_.isQuery ? toX(scale_.screen.dpiX) : 0);
}

int DefinitionWriter::fieldHeight(const ResultColumn& column) const {
    return heights_.column > 0 ? heights_.column : toY(lineHeight(style_.column) * column.lines + 3);
}

int DefinitionWriter::highestField() const {
    int highest = fieldHeight({});
    for (const ResultColumn& column : columns_) highest = std::max(highest, fieldHeight(column));
    return highest;
}

bool DefinitionWriter::isGroupColumn(const ResultColumn& column) const {
    return std::ranges::count(style_.groupColumns, &column - columns_.data() + 1) > 0;
}

int DefinitionWriter::headingLines() const {
    std::ptrdiff_t lines = 1;
    for (const ResultColumn& column : columns_)
        lines = std::max(lines, std::ranges::count(column.heading, u'\n') + 1);
    return static_cast<int>(lines);
}

std::u16string DefinitionWriter::copyName(std::u16string name, int copy) const {
    return style_.rowsPerDetail > 1 ? name + u'_' + numberText(copy + 1) : name;
}

std::u16string DefinitionWriter::headingName(const ResultColumn& column) const {
    std::u16string name = column.name + u"_t";
    while (std::ranges::find(columns_, name, &ResultColumn::name) != columns_.end())
        name.insert(column.name.size(), 1, u'_');
    return name;
}

// --- Statements

void DefinitionWriter::band(std::u16string_view name, int height) {
    StatementWriter(out_, name).number(u"height", std::max(height, 0));
}

void DefinitionWriter::pageHeaders(int count, int height) {
    for (int number = 1; number <= count; ++number) {
        const RVBand* same = heights_.bands ? heights_.bands->header(number) : nullptr;
        if (!same && heights_.bands) same = heights_.bands->header(1);
        band(count > 1 ? headerBand(number) : u"header", same ? same->height : height);
    }
}

void DefinitionWriter::column(std::u16string_view band, const ResultColumn& column, const Place& place,
                              Alignment alignment, int copy) {
    if (column.number == 0) {
        compute(band, column.expression, place, alignment, column.format, copyName(column.name, copy),
                column.attributes);
        return;
    }
    StatementWriter statement(out_, u"column");
    statement.word(u"band", band)
        .number(u"id", column.number)
        .quoted(u"x", place.x)
        .quoted(u"y", place.y)
        .quoted(u"height", place.height)
        .quoted(u"width", place.width);
    if (style_.rowsPerDetail > 1) statement.number(u"row_in_detail", copy + 1);
    if (column.canBeEntered) statement.number(u"tabsequence", tabSequence_ += 10);
    const bool isPlainEdit = !namesEditStyle(column.attributes);
    if (column.limit > 0 && isPlainEdit) statement.number(u"edit.limit", column.limit);
    if (!column.format.empty()) statement.quoted(u"format", column.format);
    statement.quoted(u"alignment", alignment);
    writeLook(statement, style_.column, scale_.screen.dpiY, style_.column.font.weight);
    if (isPlainEdit)
        statement.yesNo(u"edit.autoselect", style_.column.autoSelect != 0)
            .yesNo(u"edit.autohscroll", style_.column.autoHScroll != 0)
            .yesNo(u"edit.autovscroll", style_.column.autoVScroll != 0)
            .yesNo(u"edit.focusrectangle", style_.column.focusRectangle != 0);
    statement.word(u"name", copyName(column.name, copy)).attributes(column.attributes);
}

void DefinitionWriter::text(std::u16string_view band, std::u16string_view text, const Place& place,
                            int alignment, std::u16string_view name, int weight,
                            std::u16string_view attributes) {
    StatementWriter statement(out_, u"text");
    statement.word(u"band", band)
        .quoted(u"text", text)
        .quoted(u"x", place.x)
        .quoted(u"y", place.y)
        .quoted(u"height", place.height)
        .quoted(u"width", place.width);
    writeLook(statement, style_.text, scale_.screen.dpiY, weight > 0 ? weight : style_.text.font.weight);
    statement.quoted(u"alignment", alignment);
    if (!name.empty()) statement.word(u"name", name);
    statement.attributes(attributes);
}

void DefinitionWriter::heading(std::u16string_view band, std::u16string_view text, const ResultColumn& column,
                               const Place& place, int alignment, int copy) {
    this->text(band, text, place, alignment, copyName(headingName(column), copy), 0,
               column.headingAttributes);
}

void DefinitionWriter::compute(std::u16string_view band, std::u16string_view expression, const Place& place,
                               Alignment alignment, std::u16string_view format, std::u16string_view name,
                               std::u16string_view attributes) {
    StatementWriter statement(out_, u"compute");
    statement.word(u"band", band)
        .quoted(u"x", place.x)
        .quoted(u"y", place.y)
        .quoted(u"height", place.height)
        .quoted(u"width", place.width)
        .quoted(u"alignment", alignment)
        .quoted(u"expression", expression);
    if (!format.empty()) statement.quoted(u"format", format);
    writeLook(statement, style_.column, scale_.screen.dpiY, bold);
    if (!name.empty()) statement.word(u"name", name);
    statement.attributes(attributes);
}

// --- Layouts

void DefinitionWriter::tabular() {
    const int headers = std::max(style_.headers, 1);
    int highest = toY(lineHeight(style_.text));
    for (const ResultColumn& result : columns_)
        highest = std::max(highest, measure(style_.text, result.heading).height);
    pageHeaders(headers, headingHeight(highest) + style_.headerTop + style_.headerBottom);
    const RVBand* same = heights_.bands ? heights_.bands->detail.get() : nullptr;
    band(u"detail", same ? same->height : style_.detailTop + highestField() + style_.detailBottom);

    const std::u16string lastHeader = headers > 1 ? headerBand(headers) : u"header";
    const bool showsHeadings =
        style_.processing == RVPresentationStyle::Grid || style_.processing == RVPresentationStyle::Crosstab;
    int x = style_.leftMargin;
    for (int copy = 0; copy < style_.rowsPerDetail; ++copy) {
        for (const ResultColumn& result : columns_) {
            const Size heading = measure(style_.text, result.heading);
            int width = fieldWidth(result);
            if (showsHeadings) width = std::max(width, heading.width);
            column(u"detail", result, {x, style_.detailTop, fieldHeight(result), width},
                   result.isNumber && !style_.isQuery ? Right : Left, copy);
            width = std::max(width, heading.width);
            this->heading(lastHeader, result.heading, result,
                          {x, style_.headerTop, headingHeight(heading.height), width}, style_.text.alignment,
                          copy);
            x += style_.horizontalSpread + width;
        }
        x += style_.leftMargin;
    }
}

void DefinitionWriter::form() {
    const int most = style_.verticalSize < 1 ? INT32_MAX : style_.verticalSize;
    int x = style_.leftMargin, bottom = 0;
    for (int copy = 0; copy < style_.rowsPerDetail; ++copy) {
        // Several blocks next to each other. The widest label determines the width of the labels in its
        // block.
        for (std::size_t next = 0; next < columns_.size();) {
            const std::size_t first = next;
            int y = style_.detailTop, labelWidth = 0, width = 0;
            for (; next < columns_.size() && (y < most || next == first); ++next) {
                const Size label = measure(style_.text, columns_[next].label);
                labelWidth = std::max(labelWidth, label.width);
                width = std::max(width, fieldWidth(columns_[next]));
                y += style_.verticalSpread + std::max(fieldHeight(columns_[next]), label.height);
            }
            bottom = std::max(bottom, y);
            y = style_.detailTop;
            for (std::size_t i = first; i < next; ++i) {
                const ResultColumn& result = columns_[i];
                const int labelHeight = measure(style_.text, result.label).height;
                heading(u"detail", result.label, result, {x, y, labelHeight, labelWidth},
                        style_.text.alignment, copy);
                column(u"detail", result,
                       {x + labelWidth + style_.horizontalSpread / 2, y, fieldHeight(result),
                        fieldWidth(result)},
                       result.isNumber ? Right : Left, copy);
                y += style_.verticalSpread + std::max(fieldHeight(result), labelHeight);
            }
            x += style_.horizontalSpread + width + labelWidth;
        }
        x += style_.leftMargin;
    }
    band(u"detail", style_.detailBottom + bottom);
}

Size DefinitionWriter::labelSize() const {
    Size size{0, style_.detailTop + style_.detailBottom};
    for (const ResultColumn& result : columns_) {
        size.width = std::max(size.width, 2 * style_.leftMargin + fieldWidth(result));
        size.height += style_.verticalSpread + fieldHeight(result);
    }
    return size;
}

void DefinitionWriter::fields() {
    int y = 0;
    for (const ResultColumn& result : columns_) {
        column(u"detail", result,
               {style_.leftMargin, style_.detailTop + y, fieldHeight(result), fieldWidth(result)},
               result.isNumber ? Right : Left);
        y += style_.verticalSpread + fieldHeight(result);
    }
    band(u"detail", y);
}

}  // namespace rowvane
