#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/rich_text.h"
#include "core/types.h"
#include "platform/draw/font.h"

namespace rowvane {

class RVInstance;
struct Statement;

// How the objects of a generated definition stand.
enum class Layout : std::uint8_t {
    Tabular = 1,  // columns side by side under their headings
    Form,         // one below the other beside their labels
    Label,
    Graph,
    Crosstab,
    Group,  // as a table with subtotals, or as a tree
    Nested,
    Ole,
    RichText,
};

// What nobody said yet. Once the description is complete there is none of it left.
inline constexpr std::int32_t notGiven = INT32_MIN;

// The generated columns, or their headings and labels.
struct GeneratedLook {
    Font font{.height = 13, .weight = 400, .pitchAndFamily = 34, .face = u"Tahoma"};
    std::int32_t color = 0, backgroundColor = notGiven, backgroundMode = notGiven, border = notGiven;
    std::int32_t alignment = notGiven;
    std::int32_t autoSelect = 1, autoHScroll = notGiven, autoVScroll = 0, focusRectangle = notGiven;
};

// What somebody wants a generated definition to look like:
//
//     style(type=grid left_margin=10) column(font.face="Tahoma" font.height=-10) rowvane(units=1)
struct StyleDescription {
    Layout layout = Layout::Tabular;
    RVPresentationStyle processing = RVPresentationStyle::Tabular;
    bool isQuery = false;   // criteria are typed into it: all cells can be entered
    bool isReport = false;  // nothing can be entered
    bool namesTables = false;
    std::int32_t headers = 1;  // page headers; the headings stand in the last one

    // In the report's units.
    std::int32_t leftMargin = notGiven, horizontalSpread = notGiven, verticalSpread = notGiven;
    std::int32_t verticalSize = 0;  // where a new column of fields begins; below 1: nowhere
    std::int32_t headerTop = notGiven, headerBottom = notGiven, detailTop = notGiven, detailBottom = notGiven;

    GeneratedLook column, text;

    std::int32_t units = notGiven, color = 1073741824, timerInterval = 0, rowsPerDetail = 1, rowResize = 0;
    std::int32_t marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;  // of the paper
    bool previewButtons = false;
    std::u16string messageTitle;

    struct Label {
        std::u16string name;
        std::int32_t width = 0, height = 0, columns = 0, columnSpacing = 0, rows = 0, rowSpacing = 0;
        std::int32_t ellipseHeight = 0, ellipseWidth = 0;
        std::int32_t shape = 6;
        bool topDown = false, sheet = false;
    } label;

    struct HtmlTable {
        std::int32_t border = 0, cellPadding = 1, cellSpacing = 1;
        bool generateCss = false, noWrap = false;
    } htmlTable;

    std::vector<int> groupColumns;  // by their place in the select, from 1
    bool newPage = false, resetPageCount = false;
    std::u16string title;

    // The lists of a crosstab, and how many of the described columns are made for its rows and for a value.
    struct Crosstab {
        std::u16string columns, rows, values, sourceNames;
        bool only = false;
        std::int32_t rowCount = 0, columnCount = 0, valueCount = 0;
        std::vector<std::u16string> computations;  // what sums up each value: "sum"
    } crosstab;
    bool crosstabFollowsRows = false;

    RVRichTextSettings richText;  // how people see and edit the document

    bool isValid = true;  // false: the text makes no sense from some place on
};

// Reads a description; an empty one is valid. The instance gets its units, by which lengths are converted
// from then on. Where the text says nothing, units and colour are those of the other report, if there is one.
StyleDescription rvStyleDescParse(RVInstance& scale, std::u16string_view text,
                                  const RVInstance* other = nullptr);

// What a description may say, for people who want to know. They aren't read by themselves.
void visitStyleStatements(const std::function<void(const Statement&)>&);

}  // namespace rowvane
