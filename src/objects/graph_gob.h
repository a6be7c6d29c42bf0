#pragma once

#include "core/gob.h"
#include "core/owned.h"
#include "objects/shared_attributes.h"

namespace rowvane {

class ReportGraph;  // graph/report_graph.h

// How one text of a graph looks.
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

// A business graph of the rows: of all, of a group, of a page.
class RVGraphGob : public RVGob {
 public:
    RVGraphGob() : RVGob(RVGobKind::Graph) {}

    std::u16string_view keyword() const override { return u"graph"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;

    RVAttribute graphType, title, plotNullData, color, backColor, shadeColor;
    RVAttribute series, seriesSort, category, categorySort, values;  // the first, third and fifth are lists
    RVAttribute depth, elevation, perspective, rotation, spacing, overlapPercent, legend;
    RVGraphAxisAttributes seriesAxis, categoryAxis, valueAxis;
    RVGraphDisp titleText, legendText, pieText;
    std::int32_t range = 0;  // 0 all rows, below 0 those of the page, above it the group of that level

    Owned<ReportGraph> made;  // what it last showed
};

// The one that fills a report, which may have nothing else to show; null when there is none.
RVGraphGob* fillingGraph(const RVInstance&);

}  // namespace rowvane
