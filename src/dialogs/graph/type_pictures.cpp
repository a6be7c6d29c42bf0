#include "dialogs/graph/type_pictures.h"

#include "graph/draw/graph_painter.h"
#include "graph/model/graph.h"

namespace rowvane {

namespace {

BGRGraph smallGraph(BGRGraphType type, Size size) {
    constexpr int seriesCount = 2, pointCount = 3;
    constexpr double values[seriesCount][pointCount] = {{3, 5, 4}, {5, 3, 7}};
    constexpr double places[seriesCount][pointCount] = {{2, 4, 7}, {1, 5, 8}};
    BGRGraph graph(size.width, size.height);
    graph.setType(type);
    graph.border = false;
    graph.legend = BGRLegendLocation::None;
    graph.attributes.background = transparentColor;
    graph.setGap(40);
    for (int kind = 1; kind < textKindCount; ++kind)
        graph.text(static_cast<BGRTextKind>(kind))->expression = u"\"\"";
    for (BGRAxisKind kind : {BGRAxisKind::Series, BGRAxisKind::Category, BGRAxisKind::Value}) {
        BGRAxis& axis = *graph.axis(kind);
        axis.majorTick = BGRTickStyle::None;
        axis.shadesBackEdge = false;
    }
    const bool isPie = graph.baseType() == BGRBaseType::Pie;
    for (int row = 0; row < (isPie ? 1 : seriesCount); ++row) {
        const int series = graph.createSeries(std::u16string(1, static_cast<char16_t>(u'A' + row)));
        for (int column = 0; column < pointCount; ++column) {
            const BGRValue place = graph.baseType() == BGRBaseType::Scatter
                                       ? BGRValue(places[row][column])
                                       : BGRValue(std::u16string(1, static_cast<char16_t>(u'A' + column)));
            graph.insertPoint(series, 0, place, BGRValue(values[row][column]));
        }
    }
    return graph;
}

}  // namespace

void drawTypePicture(Canvas& canvas, BGRGraphType type, const Rect& place) {
    BGRGraph graph = smallGraph(type, {place.width(), place.height()});
    const GraphPicture picture = GraphPainter(graph, canvas).paint();
    const CanvasState state(canvas);
    canvas.clip(place);
    canvas.moveOrigin(place.left, place.top);
    picture.draw(canvas);
}

}  // namespace rowvane
