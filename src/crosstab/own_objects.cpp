#include "crosstab/own_objects.h"

#include <algorithm>
#include <utility>

#include "core/definition/generated_names.h"
#include "core/definition/modify.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/library_call.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_root.h"
#include "crosstab/generated_parts.h"
#include "expr/node.h"

namespace rowvane {

namespace {

void moveDown(RVInstance& crosstab, RVGob& object, std::int32_t distance) {
    setLength(crosstab, object.place.y, lengthOf(object.place.y) + distance);
}

// Returns true for the headings and totals of a column. Titles can be wider.
bool isWithin(const RVInstance& crosstab, const RVGob& object, const RVGob& column) {
    const int left = column.x(crosstab), right = left + column.width(crosstab);
    return object.x(crosstab) >= left && object.x(crosstab) + object.width(crosstab) <= right;
}

// Returns true for the two bands that cover the whole report.
bool isLayer(const RVBand& band) {
    return band.kind() == RVBandKind::Foreground || band.kind() == RVBandKind::Background;
}

// Returns true if a column of the user was repeated for another group. Only the first one is kept.
bool isCopy(const RVGob& object, int firstColumns) {
    const RVExprRoot* value = object.computedValue();
    bool isBehind = false;
    if (value && value->tree)
        visitNodes(*value->tree, [&](const RVExprNode& node) {
            isBehind |= infoOf(node.opcode).layout == NodeLayout::Column && node.column > firstColumns;
            return !isBehind;
        });
    return isBehind;
}

RVBand* sameBand(RVInstance& layout, const RVBand& band, const RVInstance& former) {
    if (isLayer(band)) return const_cast<RVBand*>(&band);  // created when an object refers to it
    if (band.kind() != RVBandKind::Header) return findBand(layout, band.reference(former));
    return layout.headers[std::min(static_cast<std::size_t>(band.headerIndex), layout.headers.size() - 1)]
        .get();
}

// Returns the maximum width of an object in a layout. Texts were as wide as their former column. They must
// fit into the column in which they begin now, even if it is narrower.
std::int32_t widestIn(const RVInstance& layout, const RVBand& band, const RVGob& object) {
    const bool isText = object.kind() == RVGobKind::Text || object.kind() == RVGobKind::Compute;
    const bool isTitle = band.kind() == RVBandKind::Header && &band != layout.headers.back().get();
    if (!isText || isTitle || isLayer(band)) return farthest;
    const std::int32_t left = lengthOf(object.place.x);
    for (auto& column : layout.detail->objects()) {
        const std::int32_t begin = lengthOf(column->place.x), end = begin + lengthOf(column->place.width);
        if (left >= begin && left < end) return end - left;
    }
    return farthest;
}

}  // namespace

OwnObjects::OwnObjects(RVInstance& crosstab, const GeneratedParts& generated, int firstColumns)
    : crosstab_(crosstab) {
    for (const RVBand* band : crosstab.bands())
        for (auto& object : band->objects())
            if (object->kind() != RVGobKind::Crosstab && object->kind() != RVGobKind::Column &&
                !generated.of(*object) && !isCopy(*object, firstColumns))
                own_.insert(object.get());
    RVGridColumnOrder grid;
    grid.find(crosstab);
    for (RVGridColumnOrder::Column column : grid.columns()) {
        const bool isGone = isCopy(*column.key, firstColumns);
        if (!own_.contains(column.key) && !isGone) continue;
        std::erase_if(column.objects,
                      [&](const RVGob* object) { return !isWithin(crosstab, *object, *column.key); });
        if (isGone) {
            for (const RVGob* object : column.objects) own_.erase(object);
            continue;
        }
        own_.insert(column.objects.begin(), column.objects.end());
        inColumns_.insert(column.objects.begin(), column.objects.end());
        columns_.push_back(std::move(column));
    }
}

std::optional<OwnObjects::Line> OwnObjects::lineOf(const RVInstance& layout, const RVBand& band,
                                                   const std::unordered_set<const RVGob*>& without) {
    std::int32_t margin = 0;  // the space above the columns
    for (auto& object : layout.detail->objects())
        if (object->kind() == RVGobKind::Column) margin = lengthOf(object->place.y);
    std::optional<Line> line;
    for (auto& object : band.objects()) {
        if (without.contains(object.get()) || object->kind() == RVGobKind::Crosstab) continue;
        const std::int32_t top = lengthOf(object->place.y) - margin,
                           bottom = top + lengthOf(object->place.height) + 2 * margin;
        line = line ? Line{std::min(line->top, top), std::max(line->bottom, bottom)} : Line{top, bottom};
    }
    return line;
}

void OwnObjects::addTo(RVInstance& layout) {
    if (own_.empty()) return;
    NameChanges names;
    const auto isTaken = [&](const std::u16string& name) {
        return layout.findObject(name) || layout.table->findColumn(name) > 0 || names.contains(name);
    };
    for (const RVGob* object : own_)
        if (!object->name.empty() && isTaken(object->name))
            names[object->name] = rvMakeUniqueName(object->name, isTaken);

    ObjectCopies copies;
    addColumns(layout, names, copies);
    for (RVBand* band : crosstab_.bands()) addBand(*band, layout, names, copies);
    copies.createIn(layout);
}

// Adds the columns of the user after the generated ones, at the same height.
void OwnObjects::addColumns(RVInstance& layout, const NameChanges& names, ObjectCopies& copies) {
    std::int32_t right = 0;
    for (auto& object : layout.detail->objects())
        right = std::max(right, lengthOf(object->place.x) + lengthOf(object->place.width));
    for (const RVGridColumnOrder::Column& column : columns_) {
        const RVExprRoot* value = column.key->computedValue();
        if (!value || !rvExprCompile(layout, value->source, RootKind::Any, Split::Whole)) continue;
        const std::int32_t distance = right - lengthOf(column.key->place.x);
        right = lengthOf(std::int64_t{right} + lengthOf(column.key->place.width));
        for (RVGob* object : column.objects) {
            const RVBand& band = *object->band;
            RVBand* const target = sameBand(layout, band, crosstab_);
            if (!target || !canBeCopied(*object)) continue;
            const std::optional<Line> line = generatedLine(band);
            const std::optional<Line> now = lineOf(layout, *target, {});
            std::int32_t down = 0;
            if (now)
                down = line ? now->top - line->top
                            : lengthOf(target->objects().front()->place.y) - lengthOf(object->place.y);
            copies.add(layout, *object, {.names = names, .distance = distance, .down = down, .band = target});
        }
    }
}

void OwnObjects::addBand(RVBand& band, RVInstance& layout, const NameChanges& names, ObjectCopies& copies) {
    std::vector<RVGob*> objects;
    for (auto& object : band.objects()) {
        const RVExprRoot* value = object->computedValue();
        if (own_.contains(object.get()) && !inColumns_.contains(object.get()) && canBeCopied(*object) &&
            (!value || rvExprCompile(layout, value->source, RootKind::Any, Split::Whole)))
            objects.push_back(object.get());
    }
    RVBand* const target = sameBand(layout, band, crosstab_);
    if (objects.empty() || !target) return;

    const std::optional<Line> before = generatedLine(band);
    const std::optional<Line> now = isLayer(band) ? std::nullopt : lineOf(layout, *target, {});
    // If the band had no generated objects, all objects of the user are placed above the new ones.
    const std::int32_t height = lengthOf(band.height), end = before ? before->top : height;
    const bool hasAbove =
        std::ranges::any_of(objects, [&](const RVGob* object) { return lengthOf(object->place.y) < end; });
    const std::int32_t room = !now || !hasAbove ? 0 : before ? std::max(before->top - now->top, 0) : height;
    const std::int32_t below = !before ? 0 : now ? now->bottom + room - before->bottom : -before->height();
    std::int32_t bottom = now && !before ? 0 : height + below;
    for (RVGob* object : objects) {
        const std::int32_t top = lengthOf(object->place.y);
        // Objects between generated ones are moved below them.
        const std::int32_t down = top < end ? 0 : below + (before ? std::max(before->bottom - top, 0) : 0);
        bottom = std::max(bottom, top + down + lengthOf(object->place.height));
        copies.add(
            layout, *object,
            {.names = names, .down = down, .widest = widestIn(layout, *target, *object), .band = target});
    }
    if (isLayer(band)) return;
    for (auto& object : target->objects()) moveDown(layout, *object, room);
    target->height = std::max(lengthOf(target->height) + room, bottom);
}

void OwnObjects::removeOthers() {
    RVSyntaxContext context(crosstab_, {}, RVSyntaxContext::Mode::Modify);
    RVTableBlock& table = *crosstab_.table;
    table.replaceColumns({});
    table.source.sort.clear();
    table.source.crosstabData.clear();
    table.source.crosstabKeys.clear();
    for (const RVGridColumnOrder::Column& column : columns_)
        if (!rvExprCompile(crosstab_, column.key->computedValue()->source, RootKind::Any, Split::Whole))
            for (const RVGob* object : column.objects) own_.erase(object);
    std::vector<std::pair<RVBand*, std::optional<Line>>> bands;
    for (RVBand* band : crosstab_.bands()) bands.emplace_back(band, generatedLine(*band));
    for (const auto& [band, line] : bands) {
        std::vector<RVGob*> others;
        std::int32_t bottom = 0;
        for (auto& object : band->objects()) {
            if (object->kind() == RVGobKind::Crosstab) continue;
            if (!own_.contains(object.get())) {
                others.push_back(object.get());
                continue;
            }
            const std::int32_t top = lengthOf(object->place.y);
            if (line && top >= line->top)
                moveDown(crosstab_, *object, std::max(-line->height(), line->top - top));
            bottom = std::max(bottom, lengthOf(object->place.y) + lengthOf(object->place.height));
        }
        for (RVGob* object : others) destroyObject(context, *object);
        if (!isLayer(*band) && band->kind() != RVBandKind::Footer)
            band->height = band->objects().empty()
                               ? 0
                               : std::max(lengthOf(band->height) - (line ? line->height() : 0), bottom);
    }
    std::vector<std::unique_ptr<RVBand>>& headers = crosstab_.headers;
    while (headers.size() > 1 && headers.back()->objects().empty()) {
        LibraryCall::destroyLater(crosstab_, std::move(headers.back()));
        headers.pop_back();
    }
    std::vector<std::unique_ptr<RVGroup>>& groups = crosstab_.groups;
    while (!groups.empty() && groups.back()->header->objects().empty() &&
           groups.back()->trailer->objects().empty()) {
        LibraryCall::destroyLater(crosstab_, std::move(groups.back()));
        groups.pop_back();
    }
    for (auto& group : groups) {  // keeps the objects in the group bands until the next layout
        group->by = {rvExprCompile(crosstab_, u"1", RootKind::Any, Split::Whole)};
        group->sort.clear();
    }
    crosstab_.groupBreaks.starts.clear();
    RVCrosstabRV& root = *crosstabRoot(crosstab_);
    root.columns.clear();
    root.gridColumns = {};
    context.effects = Effect::Repaint | Effect::Relayout | Effect::RowHeights | Effect::ReportWidth |
                      Effect::Dependencies | Effect::Editor;
    crosstab_.dependencies.reset();
    compileAllAgain(context);
    applyEffects(context);
}

}  // namespace rowvane
