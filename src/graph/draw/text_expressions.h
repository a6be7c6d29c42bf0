#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "graph/model/graph.h"

namespace rowvane {

class RVInstance;

// The definition of a report whose one row holds what a graph is about at the moment (its title, a series, a
// category, a value, sums and shares) and whose computed fields are the texts of the graph. One made for a
// single text has only the columns that say something there; Graph stands for all.
std::u16string textReportDefinition(BGRGraph&, BGRTextKind columnsFor = BGRTextKind::Graph);
std::u16string_view textFieldName(BGRTextKind);

// Makes the texts of a graph with such a report. What has been said last holds.
class GraphTexts {
 public:
    explicit GraphTexts(BGRGraph&, BGRTextKind columnsFor = BGRTextKind::Graph);
    ~GraphTexts();

    void setSeries(int number);
    void setCategory(int number);
    void setPoint(int series, int point);
    // Of a tick on an axis.
    void setAxisValue(BGRAxisKind, const BGRValue&);

    struct Shown {
        std::u16string text;
        std::optional<Color> color;  // that the display format asks for
    };
    Shown text(BGRTextKind);
    // False when the text isn't an expression and stands for itself.
    bool isExpression(BGRTextKind) const;
    // Of what the expression answers; None when it stands for itself.
    BGRDataType dataType(BGRTextKind) const;
    // Gives the report away, with what was said last. Null when it doesn't compile.
    std::unique_ptr<RVInstance> takeReport();

 private:
    struct Field;

    void set(int column, const BGRValue&);
    void setNumber(int column, double);
    void setShare(int column, double part, double whole);
    double sumOfCategory(int number);

    BGRGraph& graph_;
    std::unique_ptr<RVInstance> report_;
    std::unique_ptr<Field[]> fields_;
    std::array<int, 21> columns_{};  // where the report has them; 0: it hasn't
    double sum_ = 0, seriesSum_ = 0, categorySum_ = 0, slices_ = 0;
    int series_ = 0, category_ = 0;
};

}  // namespace rowvane
