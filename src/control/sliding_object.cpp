#include "control/sliding_object.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "column/column_gob.h"
#include "core/attribute_table.h"
#include "core/band.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "core/units.h"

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
    int extra = gob.kind() == RVGobKind::Line ? 1 : 0;  // a line covers both its ends
    rect.right = rect.left + std::max(gob.width(instance), 0) + extra;
    rect.bottom = rect.top + std::max(gob.height(instance), 0) + extra;
    return rect;
}

// Where several rows stand side by side, the last line may have places without a row.
bool showsNoRow(const RVInstance& instance, const RVGob& gob, std::int32_t row) {
    return gob.kind() == RVGobKind::Column && instance.table &&
           row + static_cast<const RVColumnGob&>(gob).rowInDetail > std::max(instance.table->rowCount(), 1);
}

}  // namespace

RVSlidingObject::Placed& RVSlidingObject::placedFor(const RVBand& band) {
    auto [found, isNew] = bands_.try_emplace(&band);
    if (isNew)
        found->second.isSame = std::all_of(band.objects().begin(), band.objects().end(),
                                           [](auto& gob) { return standsStill(*gob); });
    return found->second;
}

const std::vector<PlacedObject>& RVSlidingObject::place(const RVBand& band, std::int32_t row) {
    Placed& placed = placedFor(band);
    instance_.evaluationRow = row;
    if (placed.isPlaced && placed.isSame) return placed.objects;
    placed.isPlaced = true;
    placed.objects.clear();
    placed.designed.clear();

    bool anySlides = false;
    for (auto& gob : band.objects()) {
        if (gob->kind() == RVGobKind::Crosstab) continue;  // has no place
        if (gob->visible && rvExprEvalIntAttr(instance_, gob->visible) == 0) continue;
        Rect rect = designedRect(instance_, *gob);
        placed.designed.push_back(rect);
        if (gob->heightAutosize)
            rect.bottom = rect.top + std::max(gob->autoHeight(instance_, context_, row), 0);
        placed.objects.push_back({gob.get(), rect});
        anySlides |= slides(*gob);
    }
    if (anySlides) slide(placed, row);
    return placed.objects;
}

// An object slides over those before it, which have to stand at their own places by then.
void RVSlidingObject::slide(Placed& placed, std::int32_t row) {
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
            object.rect = object.rect.movedBy(0, slideUpY(placed, i, row) - object.rect.top);
    }
    by(&Rect::left);
    for (std::size_t i : order) {
        PlacedObject& object = placed.objects[i];
        if (object.gob->slideLeft)
            object.rect = object.rect.movedBy(slideLeftX(placed, i, row) - object.rect.left, 0);
    }
}

int RVSlidingObject::slideUpY(const Placed& placed, std::size_t object, std::int32_t row) const {
    const Rect& own = placed.designed[object];
    const PlacedObject* lowest = nullptr;
    const Rect* lowestDesigned = nullptr;
    for (std::size_t i = 0; i < placed.objects.size(); ++i) {
        const Rect& designed = placed.designed[i];
        if (i == object || designed.bottom > own.top) continue;
        if (placed.objects[object].gob->slideUp == SlideUp::DirectlyAbove &&
            (designed.right <= own.left || designed.left >= own.right))
            continue;
        if (showsNoRow(instance_, *placed.objects[i].gob, row)) break;
        if (lowest && placed.objects[i].rect.bottom <= lowest->rect.bottom) continue;
        lowest = &placed.objects[i];
        lowestDesigned = &designed;
    }
    if (!lowest) return own.top;
    // An empty object gives up the space below it as well.
    if (lowest->rect.height() == 0) return lowest->rect.bottom;
    return own.top + lowest->rect.bottom - lowestDesigned->bottom;
}

int RVSlidingObject::slideLeftX(const Placed& placed, std::size_t object, std::int32_t row) const {
    const Rect& own = placed.designed[object];
    std::optional<int> rightmost;
    int designedRight = 0;
    for (std::size_t i = 0; i < placed.objects.size(); ++i) {
        const Rect& designed = placed.designed[i];
        if (i == object || designed.right > own.left || designed.bottom <= own.top ||
            designed.top >= own.bottom)
            continue;
        RVGob& gob = *placed.objects[i].gob;
        int width = gob.displayWidth(instance_, context_, row);
        if (gob.kind() == RVGobKind::Column || gob.kind() == RVGobKind::Compute)
            width = std::min(width, designed.width());
        int right = placed.objects[i].rect.left + width;
        if (rightmost && right <= *rightmost) continue;
        rightmost = right;
        designedRight = designed.right;
    }
    return rightmost ? own.left + *rightmost - designedRight : own.left;
}

std::int32_t RVSlidingObject::bandHeight(const RVBand& band, std::int32_t row) {
    std::int32_t declared = std::max(rvUnitsToPixelsY(instance_, band.height), 0);
    place(band, row);
    const Placed& placed = bands_.at(&band);
    int designed = 0, needed = 0;
    for (auto& rect : placed.designed) designed = std::max(designed, rect.bottom);
    for (auto& object : placed.objects) needed = std::max(needed, object.rect.bottom);
    return placed.objects.empty() ? declared : std::max(declared, needed + std::max(declared - designed, 0));
}

}  // namespace rowvane
