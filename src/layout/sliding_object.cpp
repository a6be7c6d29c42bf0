#include "layout/sliding_object.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "core/attributes/attribute_table.h"
#include "core/attributes/units.h"
#include "core/band.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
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
    const AtRow at(instance_, line.firstRow);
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
        const AtRow at(instance_, row);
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
    const AtRow at(instance_, report.row);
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
    const Rect& own = placed.designed[object];
    const PlacedObject* lowest = nullptr;
    const Rect* lowestDesigned = nullptr;
    for (std::size_t i = 0; i < placed.objects.size(); ++i) {
        const Rect& designed = placed.designed[i];
        if (i == object || designed.bottom > own.top) continue;
        if (placed.objects[object].gob->slideUp == SlideUp::DirectlyAbove &&
            (designed.right <= own.left || designed.left >= own.right))
            continue;
        if (lowest && placed.objects[i].rect.bottom <= lowest->rect.bottom) continue;
        lowest = &placed.objects[i];
        lowestDesigned = &designed;
    }
    if (!lowest) return own.top;
    // An empty object gives up the space below it as well.
    if (lowest->rect.height() == 0) return lowest->rect.bottom;
    return own.top + lowest->rect.bottom - lowestDesigned->bottom;
}

int RVSlidingObject::slideLeftX(const Placed& placed, std::size_t object) const {
    const Rect& own = placed.designed[object];
    std::optional<int> rightmost;
    int designedRight = 0;
    bool isOnlyContent = false;  // a nested report without a width of its own
    for (std::size_t i = 0; i < placed.objects.size(); ++i) {
        const Rect& designed = placed.designed[i];
        if (i == object || designed.right > own.left || designed.bottom <= own.top ||
            designed.top >= own.bottom)
            continue;
        RVGob& gob = *placed.objects[i].gob;
        const AtRow at(instance_, placed.objects[i].row);
        int width = gob.displayWidth(instance_, context_, placed.objects[i].row);
        if (gob.kind() == RVGobKind::Report && gob.slideLeft)
            width = RVNestedReport::of(instance_, static_cast<RVReportGob&>(gob))
                        .gridWidth(placed.objects[i].row)
                        .value_or(width);
        if (gob.kind() == RVGobKind::Column || gob.kind() == RVGobKind::Compute)
            width = std::min(width, designed.width());
        int right = placed.objects[i].rect.left + width;
        if (rightmost && right <= *rightmost) continue;
        rightmost = right;
        designedRight = designed.right;
        isOnlyContent = gob.kind() == RVGobKind::Report && designed.width() == 0;
    }
    if (!rightmost) return own.left;
    return isOnlyContent ? *rightmost : own.left + *rightmost - designedRight;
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
