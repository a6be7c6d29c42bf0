#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "platform/draw/geometry.h"
#include "syntaxgen/style_description.h"

namespace rowvane {

// A column for which a definition is written, whoever described it: a database or a program.
struct ResultColumn {
    int number = 0;  // in the data source, from 1; 0: it is computed by the report
    std::u16string name = {};
    std::u16string heading = {};     // over the column, as its text object has it
    std::u16string label = {};       // beside the field, likewise
    std::u16string expression = {};  // of a computed one
    bool isNumber = false;
    bool canBeEntered = false;
    bool hasCodeTable = false;  // which says other texts than the values
    int characters = 0;         // the longest value
    int lines = 1;              // that its object has room for
    int width = 0;              // 0: as the characters need
    int limit = 0;              // of what can be typed; 0: none
    std::u16string format = {};
    std::u16string attributes = {};  // what else its object shall have, as statements say it
    std::u16string headingAttributes = {};
};

// What a program settles beside the style.
struct GeneratedHeights {
    const RVInstance* bands = nullptr;  // a report whose bands are as high; null: they fit their objects
    int heading = 0, column = 0;        // of the objects; 0: as high as their texts
};

// What stands over and beside the columns of a crosstab: those of the row values, then one for each value.
struct CrosstabLayout {
    int rowColumns = 0;
    // "@year": the column values, outermost first. Without any, each column has its own heading and nothing
    // is over it.
    std::vector<std::u16string> headers;
    std::u16string title;                        // over all of them
    std::vector<std::u16string> longestHeaders;  // that will stand there, as far as one knows
    std::u16string longestHeader(int level) const {
        return level >= 0 && level < std::ssize(longestHeaders)
                   ? longestHeaders[static_cast<std::size_t>(level)]
                   : std::u16string();
    }
    // For each value the function that sums it up over columns and rows; empty: none.
    std::vector<std::u16string> functions;
    bool hasTotals() const {
        return std::ranges::any_of(functions, [](const std::u16string& name) { return !name.empty(); });
    }
    // The names of a row's totals: for each level of the headers from the inside, for each value.
    std::vector<std::u16string> totals;
};

// Writes the bands and objects of a generated definition. All lengths are in the report's units.
class DefinitionWriter {
 public:
    DefinitionWriter(const RVInstance& scale, const StyleDescription& style,
                     std::vector<ResultColumn> columns, GeneratedHeights heights = {})
        : scale_(scale), style_(style), columns_(std::move(columns)), heights_(heights) {}

    // The room that the fields of a label need.
    Size labelSize() const;

    void tabular();
    void form();
    // Fields one below the other, without labels: for label sheets and small reports inside others.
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
    enum Alignment : std::uint8_t { Left, Right, Centre };

    int toX(int pixels) const;
    int toY(int pixels) const;
    int lineHeight(const GeneratedLook&) const;  // in pixels
    Size measure(const GeneratedLook&, std::u16string_view text) const;
    int fieldHeight(const ResultColumn&) const;
    int highestField() const;
    int headingHeight(int measured) const { return heights_.heading > 0 ? heights_.heading : measured; }
    int fieldWidth(const ResultColumn&) const;
    bool isGroupColumn(const ResultColumn&) const;
    int headingLines() const;  // of the highest

    void band(std::u16string_view name, int height);
    void pageHeaders(int count, int height);
    // Rows that stand side by side are told apart by the numbers of their objects.
    std::u16string copyName(std::u16string name, int copy) const;
    void groupStatement(int headerHeight, int trailerHeight);
    // `copy` counts rows that stand side by side, from 0.
    void column(std::u16string_view band, const ResultColumn&, const Place&, Alignment, int copy = 0);
    void text(std::u16string_view band, std::u16string_view text, const Place&, int alignment,
              std::u16string_view name = {}, int weight = 0, std::u16string_view attributes = {});
    // What stands over a column or beside its field.
    void heading(std::u16string_view band, std::u16string_view text, const ResultColumn&, const Place&,
                 int alignment, int copy = 0);
    void compute(std::u16string_view band, std::u16string_view expression, const Place&, Alignment,
                 std::u16string_view format = {}, std::u16string_view name = {},
                 std::u16string_view attributes = {});
    void rules(int first, int second, int width);

    // The parts of a crosstab, from the left. `x` is where the next column begins.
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
