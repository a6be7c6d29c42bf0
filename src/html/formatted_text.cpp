#include <algorithm>
#include <memory>
#include <tuple>
#include <unordered_map>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/query/query_mode.h"
#include "data/report_job.h"
#include "data/retrieve/retrieve.h"
#include "html/cell_content.h"
#include "html/grid_lines.h"
#include "html/page_scope.h"
#include "html/report_walk.h"
#include "objects/paint_context.h"
#include "paint/repeated_values.h"
#include "platform/text/text.h"
#include "saveas/report_page.h"

namespace rowvane {

namespace {

constexpr int partsAcross = 8, partsDown = 6;  // of an inch

struct PlacedText {
    const RVGob* object;
    GridExtent across, down;
    bool isDetail;
    std::size_t column = 0;
};

// A column of the text, which contains all objects that are roughly below each other.
struct LineColumn {
    int left, right;
    std::vector<PlacedText*> texts;

    void add(PlacedText& text) {
        const int width = text.across.end - text.across.begin;
        if (text.isDetail) right = std::max(right, left + width);
        texts.push_back(&text);
    }
};

void placeInColumn(std::vector<LineColumn>& columns, PlacedText& text) {
    const int left = text.across.begin, right = text.across.end;
    const double middle = left + (right - left) / 2.0;
    auto column = columns.begin();
    for (; column != columns.end(); ++column) {
        const bool begins = left < column->left;
        if (begins ? column->left <= middle : column->right >= middle || left == column->left)
            return column->add(text);
        if (begins) break;
    }
    columns.insert(column, {left, column == columns.end() ? right : column->left, {}})->add(text);
}

class FormattedText {
 public:
    FormattedText(RVInstance& instance, const TextLayout& layout, TextEncoding encoding, OutputFile& file)
        : instance_(instance), layout_(layout), encoding_(encoding), file_(file), context_(instance) {
        placeTexts();
        RepeatedValues(instance).unmark();
    }

    void write() {
        walkReport(instance_, allRowsOf(instance_), rowsPerDetail(instance_), [this](const BandOnRow& shown) {
            if (!shown.hasObjects()) return;
            for (const Line& line : bands_[&shown.band]) writeLine(line, shown);
        });
    }

 private:
    using Line = std::vector<const RVGob*>;  // null for an empty place

    void placeTexts() {
        std::vector<std::unique_ptr<PlacedText>> all;
        std::unordered_map<const RVBand*, std::vector<PlacedText*>> texts;
        for (const RVBand* band : instance_.bands()) {
            if (band == instance_.foreground.get() || band == instance_.background.get()) continue;
            const bool isDetail = band == instance_.detail.get();
            for (const auto& object : band->objects()) {
                const bool isHidden = object->visible && object->visible->isLiteral() &&
                                      rvExprEvalIntAttr(instance_, object->visible) == 0;
                const int width = object->width(instance_);
                const bool isText = hasCellContent(instance_, *object) &&
                                    object->kind() != RVGobKind::Bitmap &&
                                    object->kind() != RVGobKind::Graph && object->kind() != RVGobKind::Report;
                if (!isText || isHidden || width == 0) continue;
                const DeviceScale& screen = instance_.screen;
                all.push_back(std::make_unique<PlacedText>(PlacedText{
                    object.get(), gridExtent(object->x(instance_), width, screen.dpiX, partsAcross),
                    gridExtent(object->y(instance_), object->height(instance_), screen.dpiY, partsDown),
                    isDetail}));
                texts[band].push_back(all.back().get());
            }
        }
        findColumns(all);
        for (auto& [band, own] : texts) bands_[band] = makeLines(own);
    }

    // Assigns a column to each text. The objects of the detail band determine where columns are.
    static void findColumns(const std::vector<std::unique_ptr<PlacedText>>& all) {
        std::vector<PlacedText*> order;
        for (const auto& text : all) order.push_back(text.get());
        std::ranges::stable_sort(order, {}, [](const PlacedText* text) {
            return std::tuple(!text->isDetail, text->across.begin, text->across.end, text->down.begin);
        });
        std::vector<LineColumn> columns;
        for (PlacedText* text : order) placeInColumn(columns, *text);
        for (std::size_t i = 0; i < columns.size(); ++i)
            for (PlacedText* text : columns[i].texts) text->column = i;
    }

    // Arranges the texts of a band in lines. If the band has several texts side by side in one column, this
    // column occupies several places of the line.
    static std::vector<Line> makeLines(std::vector<PlacedText*>& texts) {
        std::vector<GridExtent*> down;
        for (PlacedText* text : texts) down.push_back(&text->down);
        const std::size_t lineCount = drawGridLines(down).size() - 1;
        std::ranges::stable_sort(
            texts, {}, [](const PlacedText* text) { return std::tuple(text->column, text->across.begin); });
        std::vector<Line> lines(lineCount);
        std::size_t begin = 0, column = 0;  // where the places of the column begin
        for (const PlacedText* text : texts) {
            if (text->column > column) {
                std::size_t end = begin + 1;
                for (const Line& line : lines) end = std::max(end, line.size());
                begin = end + text->column - column - 1;
                column = text->column;
            }
            Line& line = lines[static_cast<std::size_t>(text->down.first)];
            line.resize(std::max(line.size(), begin));
            line.push_back(text->object);
        }
        std::size_t longest = 0;
        for (const Line& line : lines) longest = std::max(longest, line.size());
        for (Line& line : lines) line.resize(longest);
        return lines;
    }

    void writeLine(const Line& line, const BandOnRow& shown) {
        line_.clear();
        for (const RVGob* object : line) {
            if (!object && shown.isRepeated) continue;
            line_ += layout_.qualifier;
            if (object) appendText(*object, shown);
            line_.append(layout_.qualifier).append(layout_.separator);
        }
        line_ += layout_.lineEnd;
        if (!line_.empty()) file_.writeText(line_, encoding_);
    }

    void appendText(const RVGob& object, const BandOnRow& shown) {
        const AtRow at(instance_, shown.rowOf(object));
        const auto content = cellContent(instance_, context_, object);
        if (!content) return;
        const std::u16string& text = content->text;
        for (std::size_t i = 0; i < text.size(); ++i) {
            const bool isBreak = text[i] == u'\r' || text[i] == u'\n';
            if (!isBreak || layout_.keepsLineBreaks) {
                line_ += text[i];
                continue;
            }
            line_ += u' ';
            const char16_t other = text[i] == u'\r' ? u'\n' : u'\r';
            if (i + 1 < text.size() && text[i + 1] == other) ++i;
        }
    }

    RVInstance& instance_;
    const TextLayout& layout_;
    TextEncoding encoding_;
    OutputFile& file_;
    RVPaintContext context_;
    std::unordered_map<const RVBand*, std::vector<Line>> bands_;
    std::u16string line_;
};

}  // namespace

Status saveFormattedText(RVInstance& instance, const std::string& path, const TextLayout& layout,
                         TextEncoding encoding) {
    if (instance.table)
        if (Status came = retrieveRest(instance); !came) return came;
    const ReportJob job(instance);
    Result<OutputFile> file = OutputFile::create(path);
    if (!file) return file.error();
    return withDataShown(instance, [&] {
        completeRows(instance);
        const PageScope scope(instance);
        FormattedText(instance, layout, encoding, *file).write();
        return file->close();
    });
}

}  // namespace rowvane
