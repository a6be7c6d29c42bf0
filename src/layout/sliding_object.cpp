#include "layout/sliding_object.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "core/attributes/attribute_table.h"
#include "core/attributes/units.h"
#include "core/band.h"
#include "core/expression.h"
#include "core/instance.h"
#include "layout/label_sheet.h"
#include "layout/nested_report.h"
#include "layout/rich_text_layout.h"
#include "objects/column_gob.h"
#include "objects/report_gob.h"

namespace rowvane {

namespace {

bool slides(const RVGob& gob) {
    return gob.slideLeft || gob.slideUp != SlideUp::No;
}

// Whether an object stands at the same place on every row.
bool standsStill(RVGob& gob) {
    if (slides(gob) || gob.heightAutosize || (gob.visible && !gob.visible->isLiteral())) return false;
    bool still = true;
    forEachExpression(gob.attributes(), gob.self(), [&](RVAttribute& attribute, const Attribute& row) {
        if (row.axis != Axis::None) still &= attribute->isLiteral();
    });
    return still;
}

Rect designedRect(const RVInstance& instance, const RVGob& gob) {
    Rect rect{gob.x(instance), gob.y(instance)};
    rect.right = rect.left + std::max(gob.width(instance), 0);
    rect.bottom = rect.top + std::max(gob.height(instance), 0);
    return rect;
}

// Whether one object ends where another begins, or before it. Pixels are rounded one by one: whoever touches
// in the definition may overlap on the screen.
bool endsBefore(const RVGob& first, const RVGob& second, Axis axis, int firstEnd, int secondBegin) {
    if (firstEnd <= secondBegin) return true;
    const bool isAcross = axis == Axis::Horizontal;
    const RVAttribute& begin = isAcross ? first.place.x : first.place.y;
    const RVAttribute& length = isAcross ? first.place.width : first.place.height;
    const RVAttribute& next = isAcross ? second.place.x : second.place.y;
    for (const RVAttribute* place : {&begin, &length, &next})
        if (!*place || !(*place)->isLiteral()) return false;
    return std::int64_t{literalNumber(begin)} + literalNumber(length) <= literalNumber(next);
}
bool endsAbove(const PlacedObject& first, const Rect& at, const PlacedObject& second, const Rect& secondAt) {
    return endsBefore(*first.gob, *second.gob, Axis::Vertical, at.bottom, secondAt.top);
}
bool endsLeftOf(const PlacedObject& first, const Rect& at, const PlacedObject& second, const Rect& secondAt) {
    return endsBefore(*first.gob, *second.gob, Axis::Horizontal, at.right, secondAt.left);
}

// Where an object ends on a row and where it was designed to end.
struct Reach {
    int end, designedEnd;
    bool isEmpty = false;
};
// An empty object ends where the one before it does, give or take a pixel, and gives up its own room.
bool reachesFurther(const Reach& one, const Reach& other) {
    if (one.designedEnd > other.designedEnd) return one.end >= other.end - (one.isEmpty ? 1 : 0);
    return one.end > other.end + (other.isEmpty ? 1 : 0);
}

// Which row of its band an object shows, from 0.
int rowInBand(const RVGob& gob) {
    return gob.kind() == RVGobKind::Column ? static_cast<const RVColumnGob&>(gob).rowInDetail - 1 : 0;
}

}  // namespace

RVSlidingObject::Placed& RVSlidingObject::placedFor(const RVBand& band) {
    auto [found, isNew] = bands_.try_emplace(&band);
    if (isNew)
        found->second.isSame = std::all_of(band.objects().begin(), band.objects().end(), [](auto& gob) {
            return standsStill(*gob) && rowInBand(*gob) == 0;
        });
    return found->second;
}

const std::vector<PlacedObject>& RVSlidingObject::place(const RVBand& band, const LayoutLine& line) {
    if (instance_.style == RVPresentationStyle::Label && &band == instance_.detail.get()) {
        placeLabels(band, line);
        return sheet_;
    }
    if (instance_.style == RVPresentationStyle::RichText) {
        sheet_.clear();
        placeFields(instance_, band, line.firstRow, sheet_);
        return sheet_;
    }
    Placed& placed = placedFor(band);
    placeRows(placed, band, line);
    return placed.objects;
}

void RVSlidingObject::placeRows(Placed& placed, const RVBand& band, const LayoutLine& line) {
    instance_.evaluation.row = line.firstRow;
    if (placed.isPlaced && placed.isSame) {
        for (PlacedObject& object : placed.objects) object.row = line.firstRow;
        return;
    }
    placed.isPlaced = true;
    placed.objects.clear();
    placed.designed.clear();

    bool anySlides = false;
    for (auto& gob : band.objects()) {
        if (gob->kind() == RVGobKind::Crosstab) continue;  // has no place
        int offset = rowInBand(*gob);
        if (offset > 0 && offset >= line.rowCount) continue;  // the last line may be shorter
        std::int32_t row = line.firstRow + offset;
        instance_.evaluation.row = row;
        if (gob->visible && rvExprEvalIntAttr(instance_, gob->visible) == 0) continue;
        Rect rect = designedRect(instance_, *gob);
        placed.designed.push_back(rect);
        const bool isReport = gob->kind() == RVGobKind::Report;
        const bool showsName = instance_.showsDefinition && gob->kind() == RVGobKind::Column;
        if (gob->heightAutosize && !isReport && !showsName)
            rect.bottom = rect.top + std::max(gob->autoHeight(instance_, context_, row), 0);
        placed.objects.push_back({gob.get(), rect, row});
        // The height of a nested report depends on its place.
        anySlides |= slides(*gob) || (gob->heightAutosize && isReport);
    }
    if (anySlides) slide(placed);
}

// Each label shows the objects of the band for a row of its own and cuts off what doesn't fit on it.
void RVSlidingObject::placeLabels(const RVBand& band, const LayoutLine& line) {
    sheet_.clear();
    Placed& placed = placedFor(band);
    for (int place = 0; place < line.rowCount; ++place) {
        const Rect label = labelPlace(instance_, place);
        placeRows(placed, band, {.firstRow = line.firstRow + place});
        for (PlacedObject object : placed.objects) {
            object.rect = object.rect.movedBy(label.left, label.top);
            object.rect = object.rect.movedBy(std::max(label.left - object.rect.left, 0),
                                              std::max(label.top - object.rect.top, 0));
            object.rect.right = std::min(object.rect.right, label.right + 1);
            object.rect.bottom = std::min(object.rect.bottom, label.bottom + 1);
            if (!object.rect.isEmpty()) sheet_.push_back(object);
        }
    }
}

// An object slides over those before it, which have to stand at their own places by then.
void RVSlidingObject::slide(Placed& placed) {
    std::vector<std::size_t> order(placed.objects.size());
    std::iota(order.begin(), order.end(), std::size_t{0});

    auto by = [&](int Rect::*edge) {
        std::stable_sort(order.begin(), order.end(), [&placed, edge](std::size_t a, std::size_t b) {
            return placed.designed[a].*edge < placed.designed[b].*edge;
        });
    };
    by(&Rect::top);
    for (std::size_t i : order) {
        PlacedObject& object = placed.objects[i];
        if (object.gob->slideUp != SlideUp::No)
            object.rect = object.rect.movedBy(0, slideUpY(placed, i) - object.rect.top);
        if (object.gob->heightAutosize && object.gob->kind() == RVGobKind::Report)
            object.rect.bottom = object.rect.top + reportHeight(placed, i);
    }
    by(&Rect::left);
    for (std::size_t i : order) {
        PlacedObject& object = placed.objects[i];
        if (object.gob->slideLeft)
            object.rect = object.rect.movedBy(slideLeftX(placed, i) - object.rect.left, 0);
    }
}

int RVSlidingObject::reportHeight(const Placed& placed, std::size_t object) const {
    const PlacedObject& report = placed.objects[object];
    auto& gob = static_cast<RVReportGob&>(*report.gob);
    RVNestedReport& nested = RVNestedReport::of(instance_, gob);
    instance_.evaluation.row = report.row;
    if (!page_) return nested.height(report.row, context_.source());
    if (page_->height <= 0 || !rvNestedPageBreakEnabled())
        return nested.layOut(report.row, {}, context_.source());

    const std::int64_t y = std::max<std::int64_t>(page_->y + report.rect.top, 0);
    NestedPlace place{.pageHeight = page_->height, .y = static_cast<std::int32_t>(y % page_->height)};
    // Where no other report reaches into the page, it begins where it stands.
    if (gob.newPage && place.y > 0 && instance_.style == RVPresentationStyle::Composite)
        for (std::size_t i = 0; i < placed.objects.size(); ++i)
            place.leavesPage |= placed.objects[i].gob->kind() == RVGobKind::Report &&
                                placed.designed[i].top < placed.designed[object].top &&
                                placed.objects[i].rect.bottom > report.rect.top - place.y;
    return nested.layOut(report.row, place, context_.source());
}

int RVSlidingObject::slideUpY(const Placed& placed, std::size_t object) const {
    const PlacedObject& sliding = placed.objects[object];
    const Rect& own = placed.designed[object];
    const PlacedObject* lowest = nullptr;
    const Rect* lowestDesigned = nullptr;
    for (std::size_t i = 0; i < placed.objects.size(); ++i) {
        const PlacedObject& other = placed.objects[i];
        const Rect& designed = placed.designed[i];
        if (i == object || !endsAbove(other, designed, sliding, own)) continue;
        if (sliding.gob->slideUp == SlideUp::DirectlyAbove &&
            (endsLeftOf(other, designed, sliding, own) || endsLeftOf(sliding, own, other, designed)))
            continue;
        if (lowest && !reachesFurther({other.rect.bottom, designed.bottom, other.rect.height() == 0},
                                      {lowest->rect.bottom, lowestDesigned->bottom}))
            continue;
        lowest = &other;
        lowestDesigned = &designed;
    }
    if (!lowest) return own.top;
    // An empty object gives up the space below it as well.
    if (lowest->rect.height() == 0) return lowest->rect.bottom;
    return own.top + lowest->rect.bottom - lowestDesigned->bottom;
}

int RVSlidingObject::slideLeftX(const Placed& placed, std::size_t object) const {
    const PlacedObject& sliding = placed.objects[object];
    const Rect& own = placed.designed[object];
    std::optional<Reach> rightmost;
    bool isOnlyContent = false;  // a nested report without a width of its own
    for (std::size_t i = 0; i < placed.objects.size(); ++i) {
        const PlacedObject& other = placed.objects[i];
        const Rect& designed = placed.designed[i];
        if (i == object || !endsLeftOf(other, designed, sliding, own) ||
            endsAbove(other, designed, sliding, own) || endsAbove(sliding, own, other, designed))
            continue;
        RVGob& gob = *other.gob;
        instance_.evaluation.row = other.row;
        int width = gob.displayWidth(instance_, context_, other.row);
        if (gob.kind() == RVGobKind::Report && gob.slideLeft)
            width = RVNestedReport::of(instance_, static_cast<RVReportGob&>(gob))
                        .gridWidth(other.row)
                        .value_or(width);
        if (gob.kind() == RVGobKind::Column || gob.kind() == RVGobKind::Compute)
            width = std::min(width, designed.width());
        const Reach reach{other.rect.left + width, designed.right, width == 0};
        if (rightmost && !reachesFurther(reach, *rightmost)) continue;
        rightmost = reach;
        isOnlyContent = gob.kind() == RVGobKind::Report && designed.width() == 0;
    }
    if (!rightmost) return own.left;
    return isOnlyContent ? rightmost->end : own.left + rightmost->end - rightmost->designedEnd;
}

std::int32_t RVSlidingObject::bandHeight(const RVBand& band, const LayoutLine& line) {
    std::int32_t declared = std::max(rvUnitsToPixelsY(instance_, band.height), 0);
    Placed& placed = placedFor(band);
    placeRows(placed, band, line);
    int designed = 0, needed = 0;
    for (auto& rect : placed.designed) designed = std::max(designed, rect.bottom);
    for (auto& object : placed.objects) needed = std::max(needed, object.rect.bottom);
    if (placed.objects.empty()) return declared;
    int space = std::max(declared - designed, 0);
    // The space below what goes on over several pages doesn't make another one.
    if (page_ && page_->height > 0 && page_->y + needed > page_->height) {
        const std::int64_t onLast = (page_->y + needed - 1) % page_->height + 1;
        space = static_cast<int>(std::min<std::int64_t>(space, page_->height - onLast));
    }
    return std::max(declared, needed + space);
}

}  // namespace rowvane
