#include "graph/draw/graph_painter.h"

#include "core/attributes/colors.h"
#include "graph/draw/legend_painter.h"
#include "graph/draw/pie_painter.h"
#include "graph/draw/plot_painter.h"

namespace rowvane {

namespace {

// Draws the parts that all types of graphs have: background, frame and title.
class GroundPainter : PartPainter {
 public:
    using PartPainter::PartPainter;

    void paint() {
        const double width = graph_.width(), height = graph_.height();
        GraphShape ground;
        ground.path.rectangle(0, 0, width, height);
        ground.inside = {.color = background()};
        if (!isTransparent(graph_.attributes.background)) picture_.add(Layer::Ground, std::move(ground));
        if (!graph_.border) return;
        GraphShape frame{
            .outline = {.width = scale_, .color = rgbOf(resolveColor(graph_.attributes.foreground))}};
        frame.path.rectangle(scale_ / 2, scale_ / 2, width - scale_ / 2, height - scale_ / 2);
        picture_.add(Layer::Ground, std::move(frame));
    }

    void layOutTitle() {
        const int width = graph_.width() - 2 * marginX();
        // Reduce the font of a long title, but not below two thirds of its size. If the title still doesn't
        // fit, break it into lines.
        const int size = std::abs(textStyle(BGRTextKind::Title).font.height);
        shrinkToFit(
            BGRTextKind::Title, [&] { return label(BGRTextKind::Title).size; }, &Size::width, width,
            size * 2 / 3);
        Label title = label(BGRTextKind::Title);
        fitLines(title, width, mostLines);
        region(Region::Title) = {marginX(), marginY() / 5, width, title.size.height};
    }

    void paintTitle() { PartPainter::paintTitle(BGRTextKind::Title, Kind::Title, region(Region::Title)); }
};

}  // namespace

GraphPicture GraphPainter::paint() {
    BGRGraph& graph = sheet_.graph;
    for (BGRAxisKind kind : {BGRAxisKind::Series, BGRAxisKind::Category, BGRAxisKind::Value}) {
        graph.axis(kind)->majorTickLength = graph.height() / 75;
        graph.axis(kind)->minorTickLength = graph.height() / 150;
    }
    scaleAxes(graph);

    GroundPainter ground(sheet_);
    LegendPainter legend(sheet_);
    ground.paint();
    ground.layOutTitle();
    legend.layOut();
    const auto paintData = [&](auto data) {
        const bool fits = data.layOut();
        ground.paintTitle();
        legend.paint();
        if (fits && graph.slotCount() > 0) data.paint();
    };
    graph.baseType() == BGRBaseType::Pie ? paintData(PiePainter(sheet_)) : paintData(PlotPainter(sheet_));
    return std::move(sheet_.picture);
}

}  // namespace rowvane
