#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "platform/draw/geometry.h"
#include "syntaxgen/style_description.h"

namespace rowvane {

// A column for which a definition is written. A database or a host program has described it.
struct ResultColumn {
    int number = 0;  // in the data source, from 1; 0: the report computes it
    std::u16string name = {};
    std::u16string heading = {};     // the text object above the column
    std::u16string label = {};       // the text object next to the field
    std::u16string expression = {};  // of a computed field
    bool isNumber = false;
    bool isSummed = false;  // groups have a total
    bool canBeEntered = false;
    bool hasCodeTable = false;  // a code table, which shows other text than the values
    int characters = 0;         // length of the longest value
    int lines = 1;              // number of lines in the object
    int width = 0;              // 0: depends on `characters`
    int limit = 0;              // maximum length of typed text; 0: none
    std::u16string format = {};
    std::u16string attributes = {};  // further attributes of the object, as in a definition
    std::u16string headingAttributes = {};
};

// Heights that a host program specifies in addition to the style.
struct GeneratedHeights {
    // Copy the heights of the bands from this report. If it is null, the bands fit their objects.
    const RVInstance* bands = nullptr;
    int heading = 0, column = 0;  // heights of the objects; 0: fit the text
};

// The headers and totals of a crosstab. Its columns are those of the row values, followed by one for each
// value.
struct CrosstabLayout {
    int rowColumns = 0;
    // The expressions of the column values, such as "@year", outermost first. If empty, each column only has
    // its own heading.
    std::vector<std::u16string> headers;
    std::u16string title;                        // above all columns
    std::vector<std::u16string> longestHeaders;  // an estimate for each level
    std::u16string longestHeader(int level) const {
        return level >= 0 && level < std::ssize(longestHeaders)
                   ? longestHeaders[static_cast<std::size_t>(level)]
                   : std::u16string();
    }
    // For each value, the function that computes its totals; empty: no totals.
    std::vector<std::u16string> functions;
    bool hasTotals() const {
        return std::ranges::any_of(functions, [](const std::u16string& name) { return !name.empty(); });
    }
    // The names of the row totals, for each header level from the inside, and for each value.
    std::vector<std::u16string> totals;
};

// Writes the bands and objects of a generated definition. All lengths are in report units.
class DefinitionWriter {
 public:
    DefinitionWriter(const RVInstance& scale, const StyleDescription& style,
                     std::vector<ResultColumn> columns, GeneratedHeights heights = {})
        : scale_(scale), style_(style), columns_(std::move(columns)), heights_(heights) {}

    // Returns the size of a label that contains all fields.
    Size labelSize() const;

    void tabular();
    void form();
    // Writes fields below each other, without labels. For label sheets and small nested reports.
    void fields();
    void group();
    void tree();
    void crosstab(const CrosstabLayout&);
    void graph();
    void document();
    void richText();

    std::u16string take() { return std::move(out_); }

 private:
    static constexpr int bold = 700;
    struct Place {
        int x = 0, y = 0, height = 0, width = 0;
    };
    enum Alignment : std::uint8_t { Left, Right, Center };

    int toX(int pixels) const;
    int toY(int pixels) const;
    int lineHeight(const GeneratedLook&) const;  // in pixels
    Size measure(const GeneratedLook&, std::u16string_view text) const;
    int fieldHeight(const ResultColumn&) const;
    int highestField() const;
    int headingHeight(int measured) const { return heights_.heading > 0 ? heights_.heading : measured; }
    int fieldWidth(const ResultColumn&) const;
    bool isGroupColumn(const ResultColumn&) const;
    int headingLines() const;  // the number of lines in the highest heading

    void band(std::u16string_view name, int height);
    void pageHeaders(int count, int height);
    // If several rows are next to each other, the objects of each copy get a number.
    std::u16string copyName(std::u16string name, int copy) const;
    // Returns the name of the heading of a column: its name and "_t", unless another column has this name.
    std::u16string headingName(const ResultColumn&) const;
    void groupStatement(int headerHeight, int trailerHeight);
    // `copy` is the index of the row in the detail band, from 0.
    void column(std::u16string_view band, const ResultColumn&, const Place&, Alignment, int copy = 0);
    void text(std::u16string_view band, std::u16string_view text, const Place&, int alignment,
              std::u16string_view name = {}, int weight = 0, std::u16string_view attributes = {});
    // Writes the heading above a column, or the label of a field.
    void heading(std::u16string_view band, std::u16string_view text, const ResultColumn&, const Place&,
                 int alignment, int copy = 0);
    void compute(std::u16string_view band, std::u16string_view expression, const Place&, Alignment,
                 std::u16string_view format = {}, std::u16string_view name = {},
                 std::u16string_view attributes = {});
    void rules(int first, int second, int width);

    // Parts of a crosstab, from left to right. `x` is the position of the next column.
    int valueCount(const CrosstabLayout& layout) const {
        return static_cast<int>(columns_.size()) - layout.rowColumns;
    }
    int headerCount(const CrosstabLayout&) const;
    int crosstabLineHeight() const;
    void crosstabBands(const CrosstabLayout&);
    Place nextPlace(int& x, const ResultColumn&, std::initializer_list<std::u16string_view> headings) const;
    void crosstabRows(const CrosstabLayout&, int& x);
    void crosstabValues(const CrosstabLayout&, int& x);
    void crosstabRowTotals(const CrosstabLayout&, int& x);
    void crosstabTotals(const CrosstabLayout&, std::u16string_view expression, std::u16string_view function,
                        const Place&, std::u16string_view format);

    const RVInstance& scale_;
    const StyleDescription& style_;
    const std::vector<ResultColumn> columns_;
    const GeneratedHeights heights_;
    std::u16string out_;
    int tabSequence_ = 0;
};

}  // namespace rowvane
