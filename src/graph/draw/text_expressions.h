#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "graph/model/graph.h"

namespace rowvane {

class RVInstance;

// The definition of a report whose one row holds what a graph is about at the moment (its title, a series, a
// category, a value, sums and shares) and whose computed fields are the texts of the graph.
std::u16string textReportDefinition(BGRGraph&);

// Makes the texts of a graph with such a report. What has been said last holds.
class GraphTexts {
 public:
    explicit GraphTexts(BGRGraph&);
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

 private:
    struct Field;

    void set(int column, const BGRValue&);
    void setNumber(int column, double);
    void setShare(int column, double part, double whole);
    double sumOfCategory(int number);

    BGRGraph& graph_;
    std::unique_ptr<RVInstance> report_;
    std::unique_ptr<Field[]> fields_;
    double sum_ = 0, seriesSum_ = 0, categorySum_ = 0;
    int series_ = 0, category_ = 0;
};

}  // namespace rowvane
