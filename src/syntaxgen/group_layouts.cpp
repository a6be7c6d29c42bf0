/*
 * Writes the layouts in which rows are grouped: a table with a subtotal for each group and a grand
 * total, and a tree with or without grid lines. Both first compute the heights of the bands, write
 * the bands and the group statement, and then walk once through the columns while moving x to the
 * right. Sizes from the fonts and the screen are pixels and are converted with toX() and toY(),
 * whereas margins and spreads are already in report units. The heights must leave room for what
 * the later loop places in the bands.
 */
#include <algorithm>

#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "syntaxgen/definition_writer.h"
#include "syntaxgen/generated_text.h"

// Writes reports with groups: tables with subtotals, and trees.

namespace rowvane {

void DefinitionWriter::groupStatement(int headerHeight, int trailerHeight) {
    // Writes the only group level, which is why other code refers to it as "header.1" and
    // "trailer.1".
    StatementWriter statement(out_, u"group");
    statement.number(u"level", 1)
        .number(u"header.height", std::max(headerHeight, 0))
        .number(u"trailer.height", trailerHeight)
        .yesNo(u"newpage", style_.newPage)
        .yesNo(u"resetpagecount", style_.resetPageCount);
    std::u16string by;
    // Group columns count from 1. With the columns dept and name, the numbers 2 and 1 give
    // by=("name" "dept"). Each number must be between 1 and the number of columns, because it is
    // used as an index here without a check.
    for (int number : style_.groupColumns) {
        if (!by.empty()) by += u' ';
        by.append(u"\"").append(columns_[static_cast<std::size_t>(number) - 1].name) += u'"';
    }
    statement.word(u"by", u"(" + by + u")");
}

// Writes two lines across the header, above and below the headings.
void DefinitionWriter::rules(int first, int second, int width) {
    // Both positions and the width are in report units. The thickness is a twentieth of an inch,
    // which is 4 pixels at 96 dpi, and at least one pixel.
    constexpr int windowText = 553648127;
    for (int y : {first, second})
        StatementWriter(out_, u"rectangle")
            .word(u"band", u"header")
            .quoted(u"x", 0)
            .quoted(u"y", y)
            .quoted(u"height", toY(std::max(scale_.screen.dpiY * 5 / 100, 1)))
            .quoted(u"width", width)
            .quoted(u"brush.hatch", 6)
            .quoted(u"brush.color", 0)
            .quoted(u"pen.style", 5)
            .quoted(u"pen.width", 10)
            .quoted(u"pen.color", windowText)
            .quoted(u"background.mode", 1)
            .quoted(u"background.color", windowText);
}

void DefinitionWriter::group() {
    const int dpi = scale_.screen.dpiY;
    const int line = lineHeight(style_.text), height = highestField();
    // Counts the lines of the title and one more for the date below it. "Sales" gives 2, a title
    // with one line break gives 3, and without a title only the line of the date remains.
    const int titleLines =
        style_.title.empty() ? 1 : static_cast<int>(std::ranges::count(style_.title, u'\n')) + 2;
    // A column that forms the groups gets no total, even if it is marked as summed. The loop below
    // applies the same condition.
    const bool hasTotals = std::ranges::any_of(
        columns_, [&](const ResultColumn& column) { return column.isSummed && !isGroupColumn(column); });
    const int totalHeight = toY(line) * 3 / 2;
    const int headerHeight = toY((titleLines + headingLines()) * line) + toY(8 * dpi / 100) +
                             style_.headerTop + style_.headerBottom;

    if (hasTotals) band(u"summary", totalHeight);
    band(u"footer", totalHeight);
    const std::u16string page = stringOrNotice(text_id::Page), of = stringOrNotice(text_id::Of);
    // Measured with five digits for both numbers, so the field is wide enough for reports of up to
    // 99999 pages.
    const Size pageSize = measure(style_.text, page + u" 99999 " + of + u" 99999");
    compute(u"footer", u"'" + page + u" ' + page() + ' " + of + u" ' + pagecount()",
            {toX(1), toY(1), pageSize.height, pageSize.width}, Left);
    band(u"header", headerHeight);
    // Without totals, the trailer has no height, and the summary band isn't written at all.
    groupStatement(style_.headerTop + style_.headerBottom + toY(line), hasTotals ? totalHeight : 0);
    band(u"detail", style_.detailTop + height + style_.detailBottom);

    const int headingY = toY(titleLines * line) + toY(dpi / 16) + style_.headerTop;
    int x = style_.leftMargin;
    for (const ResultColumn& result : columns_) {
        const bool isGroup = isGroupColumn(result);
        // The totals use the same place as the field in the detail band, so they stand exactly
        // below their column. Group columns also keep their x, although they are in the group
        // header.
        const Place place{x, style_.detailTop, fieldHeight(result), fieldWidth(result)};
        const Alignment alignment = result.isNumber ? Right : Left;
        column(isGroup ? u"header.1" : u"detail", result, place, alignment);
        if (result.isSummed && !isGroup) {
            compute(u"trailer.1", u"sum(" + result.name + u" for group 1)", place, Right, result.format);
            compute(u"summary", u"sum(" + result.name + u" for all)", place, Right, result.format);
        }
        const Size heading = measure(style_.text, result.heading);
        // A heading that is wider than its field also pushes the next column to the right.
        const int width = std::max(heading.width, place.width);
        this->heading(u"header", result.heading, result, {x, headingY, heading.height, width}, alignment);
        x += style_.horizontalSpread + width;
    }
    // The first line is one pixel below the title and date. The second begins 5 pixels above the
    // bottom of the header at 96 dpi, which leaves about one pixel below its 4.
    rules(toY(titleLines * line) + toY(1), headerHeight - toY(dpi * 5 / 100 + 1), x);
    if (!style_.title.empty()) {
        // The size is measured with the ordinary text look, but the title is written in bold.
        // Twice the width leaves room for this.
        const Size title = measure(style_.text, style_.title);
        text(u"header", style_.title, {0, toY(1), title.height, title.width * 2}, Left, {}, bold);
    }
    // The sample text only determines the size of the field. The field itself shows the current
    // date in the last of the title lines.
    const Size date = measure(style_.text, u"January 16, 1992         ");
    compute(u"header", u"today()", {0, toY((titleLines - 1) * line + 1), date.height, date.width}, Left,
            u"[shortdate]");
}

void DefinitionWriter::tree() {
    const bool isGrid = style_.processing == RVPresentationStyle::GridTree;
    const int dpi = scale_.screen.dpiY, line = lineHeight(style_.text), height = highestField();
    const int indent = toX(32);
    StatementWriter(out_, u"tree")
        .number(u"type", 1)
        .yesNo(u"showconnectlines", true)
        .yesNo(u"showleafnodeconnectlines", true)
        .yesNo(u"showtreenodeicon", false)
        .number(u"indent", indent)
        .number(u"defaultexpandtolevel", 1)
        .number(u"stateiconalignmode", 0);

    const int headerHeight = toY(headingLines() * line) + style_.headerTop + style_.headerBottom +
                             (isGrid ? 0 : toY(8 * dpi / 100));
    // With grid lines, the group columns are below each other, and each needs a line in the group
    // header. Otherwise they share one line.
    const int groupLines = isGrid ? static_cast<int>(style_.groupColumns.size()) : 1;
    // In a tree with grid lines, a title needs a header of its own, as in a grid.
    const int headers = isGrid ? std::max(style_.headers, 1) : 1;
    const std::u16string lastHeader = headers > 1 ? headerBand(headers) : u"header";
    if (headers > 1)
        pageHeaders(headers, headerHeight);
    else
        band(u"header", headerHeight);
    groupStatement(style_.headerTop + style_.headerBottom + groupLines * std::max(toY(line), height), 0);
    band(u"detail", style_.detailTop + height + style_.detailBottom);

    // To the right of the boxes and lines of the tree nodes.
    const int first = style_.leftMargin + indent + toX(32);
    const int headingY = style_.headerTop + (isGrid ? 0 : toY(dpi / 16));
    // Fields in the detail band begin one indent further right than the first heading, to make
    // room for the tree. Group columns have their own position, which doesn't move the other
    // columns.
    int groupX = first, groupY = style_.detailTop, x = first + indent, headingX = first;
    for (const ResultColumn& result : columns_) {
        const Size heading = measure(style_.text, result.heading);
        int width = fieldWidth(result);
        if (isGroupColumn(result)) {
            column(u"header.1", result, {groupX, groupY, fieldHeight(result), width}, Left);
            if (isGrid)
                groupY += height;
            else
                groupX += style_.horizontalSpread + width;
            continue;
        }
        width = std::max(width, heading.width);
        // Group columns skip the end of the loop, so this is true for the first column in the
        // detail band, wherever it is in the list. It is aligned to the left even if it is a
        // number.
        const bool isFirst = headingX == first;
        column(u"detail", result, {x, style_.detailTop, fieldHeight(result), width},
               result.isNumber && !isFirst ? Right : Left);
        // The first heading also covers the indent. Without a left margin, and with 32 pixels for
        // the indent, a width of 100 and a spread of 4, the field covers 96 to 196 and the heading
        // 64 to 196. Both then continue at 200, so all later headings are exactly above their
        // fields.
        const int headingWidth = width + (isFirst ? indent : 0);
        this->heading(lastHeader, result.heading, result, {headingX, headingY, heading.height, headingWidth},
                      result.isNumber && !isFirst ? Right : Left);
        x += style_.horizontalSpread + width;
        headingX += style_.horizontalSpread + headingWidth;
    }
    if (!isGrid) rules(toY(1), headerHeight - toY(dpi * 5 / 100 + 1), headingX);
}

}  // namespace rowvane
