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

// The arrangement of the objects in a generated definition.
enum class Layout : std::uint8_t {
    Tabular = 1,  // columns next to each other, below their headings
    Form,         // fields below each other, next to their labels
    Label,
    Graph,
    Crosstab,
    Group,  // a table with subtotals, or a tree
    Nested,
    Ole,
    RichText,
};

// The value of settings that the description omits. rvStyleDescParse replaces all of them.
inline constexpr std::int32_t notGiven = INT32_MIN;

// The appearance of the generated columns, or of their headings and labels.
struct GeneratedLook {
    Font font{.height = 13, .weight = 400, .pitchAndFamily = 34, .face = u"Tahoma"};
    std::int32_t color = 0, backgroundColor = notGiven, backgroundMode = notGiven, border = notGiven;
    std::int32_t alignment = notGiven;
    std::int32_t autoSelect = 1, autoHScroll = notGiven, autoVScroll = 0, focusRectangle = notGiven;
};

// A parsed description of the layout and appearance of a generated definition, such as:
//
//     style(type=grid left_margin=10) column(font.face="Tahoma" font.height=-10) rowvane(units=1)
struct StyleDescription {
    Layout layout = Layout::Tabular;
    RVPresentationStyle processing = RVPresentationStyle::Tabular;
    bool isQuery = false;   // for editing criteria: all cells are editable
    bool isReport = false;  // no cell is editable
    bool namesTables = false;
    std::int32_t headers = 1;  // number of page headers; the column headings are in the last one

    // In report units.
    std::int32_t leftMargin = notGiven, horizontalSpread = notGiven, verticalSpread = notGiven;
    std::int32_t verticalSize = 0;  // height at which a new column of fields begins; below 1: never
    std::int32_t headerTop = notGiven, headerBottom = notGiven, detailTop = notGiven, detailBottom = notGiven;

    GeneratedLook column, text;

    std::int32_t units = notGiven, color = 1073741824, timerInterval = 0, rowsPerDetail = 1, rowResize = 0;
    std::int32_t marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;  // margins of the paper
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

    std::vector<int> groupColumns;  // positions in the select, from 1
    bool newPage = false, resetPageCount = false;
    std::u16string title;

    // The lists of a crosstab, and the number of columns for row values and for each value.
    struct Crosstab {
        std::u16string columns, rows, values, sourceNames;
        bool only = false;
        std::int32_t rowCount = 0, columnCount = 0, valueCount = 0;
        std::vector<std::u16string> computations;  // the aggregate function of each value, such as "sum"
    } crosstab;
    bool crosstabFollowsRows = false;

    RVRichTextSettings richText;  // how users view and edit the document

    bool isValid = true;  // false if the description contains an error
};

// Parses a description; an empty one is valid. Sets the units of `scale`, which are then used to convert
// lengths. If the description doesn't specify units or color, those of `other` apply.
StyleDescription rvStyleDescParse(RVInstance& scale, std::u16string_view text,
                                  const RVInstance* other = nullptr);

// Calls `visit` for each statement of a description, to generate the reference. Don't parse with these
// statements.
void visitStyleStatements(const std::function<void(const Statement&)>&);

}  // namespace rowvane
