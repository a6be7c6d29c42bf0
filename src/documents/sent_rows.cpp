#include "documents/sent_rows.h"

#include <algorithm>
#include <numeric>

#include "data/aggregates.h"
#include "expr/value_kinds.h"
#include "objects/ole_gob.h"
#include "richtext/rtf_text.h"

namespace rowvane {

namespace {

using Operands = std::vector<RVExprNode>;

const Operands& operandsOf(const RVAttribute& list) {
    static const Operands none;
    return list && list->tree ? list->tree->operands : none;
}

struct Cell {
    std::u16string text;
    bool isNumber;
};
using Line = std::vector<Cell>;

// Returns the rows that each line combines.
std::vector<std::vector<std::int32_t>> linesOf(RVInstance& instance, const RVOleGob& gob, RowSpan span,
                                               int form) {
    std::vector<std::int32_t> rows(static_cast<std::size_t>(span.end - span.first));
    std::iota(rows.begin(), rows.end(), span.first);
    // Spreadsheets compute totals themselves.
    const bool sumsUp = form != RV_ROWS_CELLS && !operandsOf(gob.groupBy).empty() &&
                        std::ranges::any_of(operandsOf(gob.target), rvExprHasAggregate);
    std::vector<std::vector<std::int32_t>> lines;
    auto isBefore = [&](std::int32_t a, std::int32_t b) { return compareSentRows(instance, gob, a, b) < 0; };
    if (sumsUp) std::ranges::stable_sort(rows, isBefore);
    for (std::int32_t row : rows) {
        if (!sumsUp || lines.empty() || compareSentRows(instance, gob, lines.back().front(), row) != 0)
            lines.emplace_back();
        lines.back().push_back(row);
    }
    return lines;
}

std::vector<Line> valuesOf(RVInstance& instance, const RVOleGob& gob, RowSpan span, int form) {
    std::vector<Line> table;
    for (const auto& rows : linesOf(instance, gob, span, form)) {
        const ObjectRows object(instance, rows);
        Line& line = table.emplace_back();
        for (const RVExprNode& target : operandsOf(gob.target)) {
            const RVExprType type = rvExprStaticType(target);
            line.push_back({rvExprEvalText(instance, target, rows.front()), type == RVExprType::Number});
        }
    }
    return table;
}

// Quotes in the text aren't escaped, because programs that read this format don't expect it.
std::u16string tabbedText(const std::vector<Line>& table) {
    std::u16string text;
    for (const Line& line : table) {
        for (const Cell& cell : line) {
            if (&cell != &line.front()) text += u'\t';
            text += cell.isNumber ? cell.text : u'"' + cell.text + u'"';
        }
        text += u"\r\n";
    }
    return text;
}

constexpr std::string_view rtfStart =
    "{\\rtf1\\ansi \\deff4\\deflang1033{\\fonttbl{\\f4\\froman\\fcharset0\\fprq2 Times New Roman;}}"
    "{\\colortbl;\\red0\\green0\\blue0;\\red0\\green0\\blue255;\\red0\\green255\\blue255;"
    "\\red0\\green255\\blue0;\\red255\\green0\\blue255;\\red255\\green0\\blue0;\\red255\\green255\\blue0;"
    "\\red255\\green255\\blue255;\\red0\\green0\\blue128;\\red0\\green128\\blue128;\\red0\\green128\\blue0;"
    "\\red128\\green0\\blue128;\\red128\\green0\\blue0;\\red128\\green128\\blue0;"
    "\\red128\\green128\\blue128;\\red192\\green192\\blue192;}{\\stylesheet{\\f4\\fs20 \\snext0 Normal;}"
    "{\\*\\cs10 \\additive Default Paragraph Font;}}{\\info{\\version1}{\\edmins1}{\\nofpages0}{\\nofwords0}"
    "{\\nofchars0}{\\vern49203}}\\widowctrl\\ftnbj\\aenddoc\\formshade \\fet0\\sectd \\linex0\\endnhere "
    "{\\*\\pnseclvl1\\pnucrm\\pnstart1\\pnindent720\\pnhang{\\pntxta .}}"
    "{\\*\\pnseclvl2\\pnucltr\\pnstart1\\pnindent720\\pnhang{\\pntxta .}}"
    "{\\*\\pnseclvl3\\pndec\\pnstart1\\pnindent720\\pnhang{\\pntxta .}}"
    "{\\*\\pnseclvl4\\pnlcltr\\pnstart1\\pnindent720\\pnhang{\\pntxta )}}"
    "{\\*\\pnseclvl5\\pndec\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}"
    "{\\*\\pnseclvl6\\pnlcltr\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}"
    "{\\*\\pnseclvl7\\pnlcrm\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}"
    "{\\*\\pnseclvl8\\pnlcltr\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}"
    "{\\*\\pnseclvl9\\pnlcrm\\pnstart1\\pnindent720\\pnhang{\\pntxtb (}{\\pntxta )}}";

std::string rtfTable(const std::vector<Line>& table) {
    constexpr int firstEdge = 1157, columnWidth = 1500;
    std::string rtf(rtfStart);
    for (const Line& line : table) {
        const bool isFirst = &line == &table.front();
        if (!isFirst) rtf += ' ';
        rtf += "\\trowd \\trgaph108\\trleft-108 ";
        for (std::size_t column = 0; column < line.size(); ++column)
            rtf += " \\cellx" + std::to_string(firstEdge + columnWidth * std::int64_t(column));
        rtf += isFirst ? " \\pard\\plain \\intbl \\f4\\fs20 " : " \\pard \\intbl ";
        for (const Cell& cell : line) {
            appendRtfText(rtf, cell.text);
            rtf += "\\cell ";
        }
        rtf += "\\pard \\intbl \\row";
    }
    return rtf + " \\pard \\par }";
}

}  // namespace

int compareSentRows(RVInstance& instance, const RVOleGob& gob, std::int32_t first, std::int32_t second) {
    TextBuffer ofFirst, ofSecond;
    for (const RVExprNode& key : operandsOf(gob.groupBy)) {
        const int order = withValuesOf(rvExprStaticType(key), [&]<typename Kind>(Kind) {
            const auto a = Kind::of(key, RVExprEvalContext(instance, first), ofFirst);
            const auto b = Kind::of(key, RVExprEvalContext(instance, second), ofSecond);
            if (Kind::isNull(a) || Kind::isNull(b)) return int{Kind::isNull(b)} - int{Kind::isNull(a)};
            return Kind::order(a, b);
        });
        if (order != 0) return order;
    }
    return 0;
}

void sendRows(RVInstance& instance, const RVOleGob& gob, RowSpan span, ProgramDocument& document) {
    const RVDocumentServer& server = document.server();
    if (server.rows == RV_ROWS_NONE || !server.takeRows) return;
    const std::vector<Line> table = valuesOf(instance, gob, span, server.rows);
    RVDocumentRows rows{.form = server.rows,
                        .rowCount = static_cast<std::int32_t>(table.size()),
                        .columnCount = static_cast<std::int32_t>(operandsOf(gob.target).size())};
    std::u16string text;
    std::string rtf;
    std::vector<const char16_t*> cells;
    if (server.rows == RV_ROWS_RTF) {
        rtf = rtfTable(table);
        rows.rtf = rtf.c_str();
    } else if (server.rows == RV_ROWS_CELLS) {
        for (const Line& line : table)
            for (const Cell& cell : line) cells.push_back(cell.text.empty() ? nullptr : cell.text.c_str());
        rows.cells = cells.data();
    } else {
        text = (server.rows == RV_ROWS_CHART ? u"\r\n" : u"") + tabbedText(table);
        rows.text = text.c_str();
    }
    document.ask(instance, server.takeRows, &rows);
}

}  // namespace rowvane
