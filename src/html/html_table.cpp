#include <cstdio>
#include <numeric>
#include <unordered_map>

#include "core/colors.h"
#include "core/control_view.h"
#include "core/expression.h"
#include "core/table_block.h"
#include "data/edited_text.h"
#include "data/query_mode.h"
#include "html/cell_content.h"
#include "html/markup.h"
#include "html/page_scope.h"
#include "html/report_walk.h"
#include "html/table_grid.h"
#include "layout/nested_report.h"
#include "objects/paint_context.h"
#include "objects/report_gob.h"
#include "paint/repeated_values.h"
#include "platform/text/text.h"
#include "saveas/report_page.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

void appendNumber(std::u16string& out, int number) {
    out += fromUtf8(std::to_string(number));
}

void appendColor(std::u16string& out, Color color) {
    char text[8];
    std::snprintf(text, sizeof text, "#%02x%02x%02x", color & 255, color >> 8 & 255, color >> 16 & 255);
    out += fromUtf8(text);
}

// The family behind the face stands in where it isn't installed.
void appendFont(std::u16string& out, const RealFont& font) {
    const Font& wanted = font.description();
    out += u"font:";
    if (wanted.italic) out += u"italic ";
    if (wanted.weight > 500) out += u"bold ";
    appendNumber(out, font.em());
    out += u"px ";
    std::u16string face;
    for (char16_t unit : wanted.face)
        if (isLetterOrDigit(unit) || unit == u' ' || unit == u'-') face += unit;
    if (!face.empty()) out.append(u"'").append(face).append(u"',");
    constexpr int fixedPitch = 1, roman = 16, modern = 48, families = 0xF0;
    const int family = wanted.pitchAndFamily & families;
    const bool isFixed = family == modern || (wanted.pitchAndFamily & 3) == fixedPitch;
    out += isFixed ? u"monospace" : family == roman ? u"serif" : u"sans-serif";
    if (wanted.underline || wanted.strikeOut) {
        out += u";text-decoration:";
        if (wanted.underline) out += u"underline";
        if (wanted.strikeOut) out += wanted.underline ? u" line-through" : u"line-through";
    }
}

std::u16string_view borderRule(BorderStyle border) {
    switch (border) {
        case BorderStyle::None:
            return {};
        case BorderStyle::ShadowBox:
            return u";border:1px solid;box-shadow:3px 3px #808080";
        case BorderStyle::Underline:
            return u";border-bottom:1px solid";
        case BorderStyle::Lowered:
            return u";border:2px inset";
        case BorderStyle::Raised:
        case BorderStyle::ButtonUp:
            return u";border:2px outset";
        default:
            return u";border:1px solid";
    }
}

// Cells that look the same share a class, also those of reports inside others.
class LookClasses {
 public:
    int number(std::u16string_view look) {
        auto [entry, isNew] = numbers_.try_emplace(std::u16string(look), static_cast<int>(numbers_.size()));
        if (isNew) {
            appendNumber(rules_ += u".rv .c", entry->second);
            rules_.append(u"{").append(look).append(u"}\n");
        }
        return entry->second;
    }
    const std::u16string& rules() const { return rules_; }

 private:
    std::unordered_map<std::u16string, int> numbers_;
    std::u16string rules_;
};

class TableWriter {
 public:
    TableWriter(RVInstance& instance, LookClasses& classes)
        : instance_(instance),
          classes_(classes),
          settings_(settingsOf(instance)),
          grid_(instance),
          context_(instance),
          repeated_(instance) {}

    std::u16string write() {
        if (grid_.columnWidths().empty())
            writeColumns();
        else
            walkReport(instance_, [this](const BandOnRow& shown) { writeBand(shown); });
        std::u16string table = tableStart();
        return table.append(rows_).append(u"</table>\n");
    }

    std::u16string styleSheet() const {
        std::u16string sheet = u"<style>\n.rv{border-collapse:";
        const int spacing = setting(&RVHTMLTable::cellSpacing, 0);
        if (spacing > 0) {
            appendNumber(sheet += u"separate;border-spacing:", spacing);
            sheet += u"px;background:";
        } else {
            sheet += u"collapse;background:";
        }
        appendColor(sheet, rvColorToRGB(instance_.color));
        appendNumber(sheet += u"}\n.rv td,.rv th{padding:", setting(&RVHTMLTable::cellPadding, 1));
        sheet += u"px 3px;vertical-align:top;text-align:left;font-weight:normal";
        const int border = setting(&RVHTMLTable::border, instance_.isGridLike() ? 1 : 0);
        if (border > 0) {
            appendNumber(sheet += u";border:", border);
            sheet += u"px solid #c0c0c0";
        }
        if (setting(&RVHTMLTable::noWrap, 0) != 0) sheet += u";white-space:nowrap";
        return sheet.append(u"}\n").append(classes_.rules()).append(u"</style>\n");
    }

 private:
    static const RVHTMLTable* settingsOf(const RVInstance& instance) {
        for (const auto& settings : instance.settings)
            if (auto* table = dynamic_cast<const RVHTMLTable*>(settings.get())) return table;
        return nullptr;
    }
    int setting(RVAttribute RVHTMLTable::*which, int absent) const {
        return settings_ && settings_->*which ? rvExprEvalIntAttr(instance_, settings_->*which) : absent;
    }

    void appendClass(std::u16string_view look) {
        if (look.empty()) return;
        appendNumber(rows_ += u" class=\"c", classes_.number(look));
        rows_ += u'"';
    }

    std::u16string tableStart() const {
        std::u16string start = u"<table class=\"rv\"";
        const std::vector<int>& widths = grid_.columnWidths();
        if (setting(&RVHTMLTable::width, 0) != 0 && !widths.empty()) {
            appendNumber(start += u" style=\"width:", std::accumulate(widths.begin(), widths.end(), 0));
            start += u"px\"";
        }
        start += u">\n";
        if (widths.empty()) return start;
        start += u"<colgroup>";
        for (int width : widths) {
            appendNumber(start += u"<col style=\"width:", width);
            start += u"px\">";
        }
        return start += u"</colgroup>\n";
    }

    void writeBand(const BandOnRow& shown) {
        instance_.evaluation.row = shown.row;
        if (&shown.band == instance_.detail.get() && !repeated_.isEmpty())
            repeated_.rvSuppressRepeatingValues(
                shown.row, shown.row > 0 && instance_.groupBreaks.firstLevelThatBreaks(shown.row) < 0);
        std::u16string background;
        if (shown.band.color) {
            const auto color = static_cast<RVColor>(rvExprEvalIntAttr(instance_, shown.band.color));
            if (!isTransparent(color)) appendColor(background += u";background:", rvColorToRGB(color));
        }
        for (const TableGrid::Row& row : grid_.rows(shown.band)) {
            rows_ += u"<tr";
            rules_ = u"height:";
            appendNumber(rules_, row.height);
            appendClass(rules_.append(u"px").append(background));
            rows_ += u'>';
            for (const TableGrid::Cell& cell : row.cells) writeCell(cell, shown);
            rows_ += u"</tr>\n";
        }
    }

    void writeCell(const TableGrid::Cell& cell, const BandOnRow& shown) {
        const bool isHeading = shown.band.kind() == RVBandKind::Header && !cell.objects.empty();
        rows_ += isHeading ? u"<th" : u"<td";
        auto span = [this](std::u16string_view name, int count) {
            if (count <= 1) return;
            rows_.append(u" ").append(name).append(u"=\"");
            appendNumber(rows_, count);
            rows_ += u'"';
        };
        span(u"colspan", cell.columns);
        span(u"rowspan", cell.rows);
        content_.clear();
        const auto behind = cell.shape ? fillColor(instance_, *cell.shape) : std::nullopt;
        bool isFirst = true;
        for (RVGob* object : cell.objects) {
            instance_.evaluation.row = shown.rowOf(*object);
            auto content = cellContent(instance_, context_, *object);
            if (!content) continue;
            if (!content->background) content->background = behind;
            if (isFirst)
                writeLook(*content);
            else
                content_ += u"<br>";
            isFirst = false;
            writeContent(*content, *object);
        }
        if (isFirst && behind) {
            appendColor(rules_ = u"background:", *behind);
            appendClass(rules_);
        }
        rows_.append(u">").append(content_).append(isHeading ? u"</th>" : u"</td>");
    }

    void writeLook(const CellContent& content) {
        constexpr std::u16string_view alignments[] = {u"", u";text-align:right", u";text-align:center",
                                                      u";text-align:justify"};
        rules_.clear();
        if (content.font) {
            appendColor(rules_ += u"color:", content.color);
            appendFont(rules_ += u';', *content.font);
        }
        if (content.background) appendColor(rules_ += u";background:", *content.background);
        rules_.append(alignments[content.alignment & 3]).append(borderRule(content.border));
        appendClass(rules_.starts_with(u';') ? std::u16string_view(rules_).substr(1) : rules_);
    }

    void writeContent(const CellContent& content, RVGob& object) {
        if (object.kind() == RVGobKind::Report) {
            auto& report = RVNestedReport::of(instance_, static_cast<RVReportGob&>(object));
            if (RVInstance* inside = report.showRow(instance_.evaluation.row)) {
                const PageScope scope(*inside);
                content_ += TableWriter(*inside, classes_).write();
            }
            return;
        }
        const bool isLink = isSafeAddress(content.link);
        if (isLink) {
            appendEscaped(content_ += u"<a href=\"", content.link);
            if (!content.linkTarget.empty()) appendEscaped(content_ += u"\" target=\"", content.linkTarget);
            content_ += u"\">";
        }
        if (!content.isPicture) {
            appendEscapedLines(content_, content.sign.empty() ? content.text : content.sign);
        } else if (isSafeAddress(content.text)) {
            appendEscaped(content_ += u"<img src=\"", content.text);
            content_ += u"\" alt=\"\" width=\"";
            appendNumber(content_, object.width(instance_));
            content_ += u"\" height=\"";
            appendNumber(content_, object.height(instance_));
            content_ += u"\">";
        }
        if (isLink) content_ += u"</a>";
    }

    // The rows as they are, under the names of their columns.
    void writeColumns() {
        if (!instance_.table) return;
        const RVTableBlock& table = *instance_.table;
        rows_ += u"<tr>";
        for (int column = 1; column <= table.columnCount(); ++column) {
            const RVColumnDef& shown = table.column(column);
            if (shown.destroyed) continue;
            const std::u16string& name = shown.name.empty() ? shown.databaseName : shown.name;
            appendEscaped(rows_ += u"<th>", shown.name.empty() ? name.substr(name.rfind(u'.') + 1) : name);
            rows_ += u"</th>";
        }
        rows_ += u"</tr>\n";
        for (int row = 0; row < table.rowCount(); ++row) {
            rows_ += u"<tr>";
            for (int column = 1; column <= table.columnCount(); ++column) {
                if (table.column(column).destroyed) continue;
                appendEscapedLines(rows_ += u"<td>", rvItemGetDisplayText(instance_, row, column));
                rows_ += u"</td>";
            }
            rows_ += u"</tr>\n";
        }
    }

    RVInstance& instance_;
    LookClasses& classes_;
    const RVHTMLTable* settings_;
    TableGrid grid_;
    RVPaintContext context_;
    RepeatedValues repeated_;
    std::u16string rows_, content_, rules_;
};

// A code page may lack characters: as numbers every page can have them.
std::string withNumberedCharacters(std::u16string_view page) {
    std::string text;
    for (std::size_t i = 0; i < page.size();) {
        const Character character = characterAt(page, i);
        i += character.length;
        const bool isHalf = character.code >= 0xD800 && character.code < 0xE000;
        if (character.code < 0x80)
            text += static_cast<char>(character.code);
        else
            text += "&#" + std::to_string(isHalf ? 0xFFFD : character.code) + ";";
    }
    return text;
}

}  // namespace

std::u16string rvHtmlTable(RVInstance& instance) {
    return withDataShown(instance, [&] {
        if (instance.view) instance.view->bringUpToDate();
        const PageScope scope(instance);
        LookClasses classes;
        TableWriter writer(instance, classes);
        const std::u16string table = writer.write();
        return writer.styleSheet() + table;
    });
}

// The tags that a page may leave out are left out: its text can be put into another page as it is.
Status saveHtmlTable(RVInstance& instance, const std::string& path, TextEncoding encoding) {
    std::u16string page = u"<!DOCTYPE html>\n";
    if (encoding == TextEncoding::Utf8) page += u"<meta charset=\"utf-8\">\n";
    const std::u16string& title = instance.print.documentName;
    appendEscaped(page += u"<title>", title.empty() ? u"Report" : std::u16string_view(title));
    page.append(u"</title>\n").append(rvHtmlTable(instance));

    Result<OutputFile> file = OutputFile::create(path);
    if (!file) return file.error();
    if (encoding == TextEncoding::Ansi)
        file->write(withNumberedCharacters(page));
    else
        file->writeText(page, encoding);
    return file->close();
}

}  // namespace rowvane
