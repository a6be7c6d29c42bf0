#pragma once

#include "core/gob.h"
#include "core/owned.h"
#include "objects/shared_attributes.h"

namespace rowvane {

class ReportGraph;  // graph/report_graph.h

// The style of one text in a graph.
struct RVGraphDisp {
    RVFont font;
    RVAttribute alignment, autosize, backColor, format, textColor, displayExpression;
};

struct RVGraphAxisAttributes {
    RVAttribute autoscale, displayEveryNLabels, dropLines, frame, label, majorDivisions, majorGridLine,
        majorTic, maximumValue, minimumValue, maxValDateTime, minValDateTime, minorDivisions, minorGridLine,
        minorTic, originLine, primaryLine, roundTo, roundToUnit, scaleType, scaleValue, secondaryLine,
        shadeBackEdge;
    RVGraphDisp text, labelText;
};

// A business graph of all rows, of a group, or of a page.
class RVGraphGob : public RVGob {
 public:
    RVGraphGob() : RVGob(RVGobKind::Graph) {}

    std::u16string_view keyword() const override { return u"graph"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;

    RVAttribute graphType, title, plotNullData, color, backColor, shadeColor;
    // `series`, `category` and `values` are lists.
    RVAttribute series, seriesSort, category, categorySort, values;
    RVAttribute depth, elevation, perspective, rotation, spacing, overlapPercent, legend;
    RVGraphAxisAttributes seriesAxis, categoryAxis, valueAxis;
    RVGraphDisp titleText, legendText, pieText;
    // 0: all rows, negative: those of the page, positive: those of the group with this level.
    std::int32_t range = 0;

    Owned<ReportGraph> made;  // the graph that was last shown
};

// Returns the graph that fills the whole report, or null.
RVGraphGob* fillingGraph(const RVInstance&);

}  // namespace rowvane
