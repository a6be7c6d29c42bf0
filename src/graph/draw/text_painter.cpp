#include <algorithm>
#include <cmath>
#include <numbers>

#include "graph/draw/graph_painter.h"

namespace rowvane {

GraphPainter::Label GraphPainter::label(BGRTextKind kind) {
    GraphTexts::Shown shown = texts_.text(kind);
    const BGRText& style = look(kind);
    Label label;
    if (shown.text.empty()) return label;
    label.text = shown.text.find(u'~') == shown.text.npos ? std::move(shown.text) : decodeEscapes(shown.text);
    label.font = shrFontCreate(style.font, device_.fontSource());
    label.style = {.font = label.font.get(),
                   .color = shown.color ? *shown.color : rgbOf(resolveColor(style.attributes.foreground))};
    if (!style.isTransparent()) label.style.background = rgbOf(resolveColor(style.attributes.background));
    const Size block = measureText(label.style, label.text, 0, DT_NOPREFIX | DT_EXPANDTABS);
    const double angle = style.font.escapement * std::numbers::pi / 1800;
    const double sine = std::abs(std::sin(angle)), cosine = std::abs(std::cos(angle));
    label.size = {static_cast<int>(std::lround(block.width * cosine + block.height * sine)),
                  static_cast<int>(std::lround(block.width * sine + block.height * cosine))};
    return label;
}

void GraphPainter::shorten(Label& label, int length) const {
    const unsigned flags = DT_NOPREFIX | DT_EXPANDTABS;
    auto width = [&](std::u16string_view text) { return measureText(label.style, text, 0, flags).width; };
    if (label.isEmpty() || width(label.text) <= length) return;
    // The longest beginning that fits with dots behind it.
    std::size_t low = 0, high = label.text.size();
    while (low < high) {
        const std::size_t middle = (low + high + 1) / 2;
        width(label.text.substr(0, middle) + u'…') <= length ? low = middle : high = middle - 1;
    }
    if (low > 0 && label.text[low - 1] >= 0xD800 && label.text[low - 1] < 0xDC00) --low;
    const int before = width(label.text);
    label.text = low > 0 ? label.text.substr(0, low) + u'…' : u"";
    const int less = before - width(label.text);
    const double angle = label.style.font->description().escapement * std::numbers::pi / 1800;
    label.size.width -= static_cast<int>(less * std::abs(std::cos(angle)));
    label.size.height -= static_cast<int>(less * std::abs(std::sin(angle)));
}

void GraphPainter::addLabel(const Element& element, const Label& label, Point corner, TextPlace place) {
    if (label.isEmpty()) return;
    const Rect box{corner.x, corner.y, corner.x + label.size.width, corner.y + label.size.height};
    GraphShape shape{.element = element};
    shape.label = std::make_unique<GraphShape::Label>(
        GraphShape::Label{label.font, label.style, label.text, box, place});
    picture_.add(Layer::Texts, std::move(shape));
}

// A text in its region, where its alignment says.
void GraphPainter::paintTitle(BGRTextKind kind, Kind element, BGRLayout::Region area) {
    Label text = label(kind);
    const BGRTextAlignment alignment = look(kind).alignment;
    const int escapement = look(kind).font.escapement;
    const bool isUpright = escapement == 900 || escapement == 2700;
    shorten(text, isUpright ? area.height : area.width);
    if (text.isEmpty()) return;
    int free = isUpright ? area.height - text.size.height : area.width - text.size.width;
    if (alignment == BGRTextAlignment::Left) free = escapement == 900 ? free : 0;
    if (alignment == BGRTextAlignment::Center) free /= 2;
    if (alignment == BGRTextAlignment::Right) free = escapement == 900 ? 0 : free;
    const Point corner{area.x + (isUpright ? (area.width - text.size.width) / 2 : free),
                       area.y + (isUpright ? free : 0)};
    const TextPlace place = alignment == BGRTextAlignment::Center  ? TextPlace::Centre
                            : alignment == BGRTextAlignment::Right ? TextPlace::Right
                                                                   : TextPlace::Left;
    addLabel({element, element}, text, corner, place);
}

void GraphPainter::paintTitles() {
    const bool isBar = graph_.baseType() == BGRBaseType::Bar;
    BGRLayout::Region across = region(Region::HorizontalTitle), up = region(Region::VerticalTitle);
    BGRLayout::Region series = region(Region::SeriesTitle);
    if (graph_.is3D) {
        // They follow the edges of the turned plot.
        const BGRLayout::Region& plot = region(Region::Plot);
        const double floor = isSeenFromBelow() ? plot.y : plot.bottom(),
                     side = isSeenFromLeft() ? plot.right() : plot.x;
        const PathPoint a = at(plot.x, floor), b = at(plot.right(), floor), c = at(side, plot.y);
        const int ticks = region(Region::HorizontalTicks).height,
                  beside = region(Region::VerticalTicks).width;
        across.x = static_cast<int>(std::lround((a.x + b.x) / 2 - across.width / 2.0));
        across.y =
            static_cast<int>(std::lround(isSeenFromBelow() ? a.y - ticks - across.height : a.y + ticks));
        up.x = static_cast<int>(std::lround(isSeenFromLeft() ? c.x + beside : c.x - beside - up.width));
        up.y = static_cast<int>(std::lround((c.y + at(side, plot.bottom()).y) / 2 - up.height / 2.0));
    }
    paintTitle(BGRTextKind::CategoryLabel, Kind::CategoryLabel, isBar ? up : across);
    paintTitle(BGRTextKind::ValueLabel, Kind::ValueLabel, isBar ? across : up);
    if (graph_.is3D) paintTitle(BGRTextKind::SeriesLabel, Kind::SeriesLabel, series);
}

}  // namespace rowvane
