/*
 * Holds the data and settings of a graph and keeps them consistent while they change. Series own
 * lists of points, and a point belongs to the category with the same number, except in scatter
 * graphs, where it carries its own x. Adding, deleting or sorting categories therefore has to move
 * the points of the series as well. The graph type limits the data types of the axes, and these
 * limit the values that points accept. Numbers of series, categories and points start at 1, and
 * changes to the data or the view set the shared `dirty` flag.
 */
#include "graph/model/graph.h"

#include <algorithm>
#include <numeric>

#include "platform/text/text.h"

namespace rowvane {

namespace {

// Stores a number, limited to its range. Returns 1 if it was outside.
template <typename Stored, typename Value>
int storeWithin(Stored& stored, Value value, Value least, Value most, double unit = 1) {
    // The limits are in the caller's unit and apply before scaling. A depth of 600 percent is cut
    // to 500, stored as 5.0 and reported with 1.
    const Value kept = std::clamp(value, least, most);
    stored = static_cast<Stored>(kept * unit);
    return kept == value ? 0 : 1;
}

}  // namespace

// The axes must be added in this order, because axis() uses the number of the kind as an index.
// They must also exist before text() is called, since most texts are stored in them.
BGRGraph::BGRGraph(int width, int height) : width_(width), height_(height) {
    for (BGRAxisKind kind : {BGRAxisKind::Series, BGRAxisKind::Category, BGRAxisKind::Value})
        axes_.emplace_back(kind);
    titleText_.alignment = BGRTextAlignment::Center;
    titleText_.font.weight = 700;
    for (int kind = 0; kind < textKindCount; ++kind)
        text(static_cast<BGRTextKind>(kind))->expression =
            defaultExpression(static_cast<BGRTextKind>(kind), baseType());
    fitFonts();
    applyAxisDefaults();
}

void BGRGraph::setSize(int width, int height) {
    if (width == width_ && height == height_) return;
    width_ = width;
    height_ = height;
    fitFonts();
    dirty = true;
}

// Fits the texts with automatic size to the shorter side of the graph. With 300 x 220, the size is
// 220 / 20 = 11, and the title gets (33 + 1) / 2 = 17, which is one and a half times the size,
// rounded up. The size is at least 1, even for an empty graph.
void BGRGraph::fitFonts() {
    const int size = std::max(std::min(width_, height_) / 20, 1);
    for (int kind = 1; kind < textKindCount; ++kind) {
        BGRText& found = *text(static_cast<BGRTextKind>(kind));
        if (found.autosize) found.font.height = &found == &titleText_ ? (size * 3 + 1) / 2 : size;
    }
}

// The result points into this graph, so changes through it take effect at once, but they don't set
// `dirty`. Graph and Legend share one text.
BGRText* BGRGraph::text(BGRTextKind kind) {
    switch (kind) {
        case BGRTextKind::Graph:
        case BGRTextKind::Legend:
            return &legendText_;
        case BGRTextKind::Title:
            return &titleText_;
        case BGRTextKind::SeriesLabel:
            return &seriesAxis().labelText;
        case BGRTextKind::CategoryLabel:
            return &categoryAxis().labelText;
        case BGRTextKind::ValueLabel:
            return &valueAxis().labelText;
        case BGRTextKind::SeriesText:
            return &seriesAxis().tickText;
        case BGRTextKind::CategoryText:
            return &categoryAxis().tickText;
        case BGRTextKind::ValueText:
            return &valueAxis().tickText;
        case BGRTextKind::PieLabels:
            return &pieText_;
    }
    return nullptr;
}

BGRAxis* BGRGraph::axis(BGRAxisKind kind) {
    // A negative kind becomes a huge unsigned number here, so the single comparison rejects it,
    // too.
    const auto number = static_cast<std::size_t>(kind);
    return number < axes_.size() ? &axes_[number] : nullptr;
}

// --- Type and view

int BGRGraph::setType(BGRGraphType type) {
    if (type == type_) return 1;
    // This must be read before type_ changes, as it describes the old type.
    const bool wasScatter = baseType() == BGRBaseType::Scatter;
    type_ = type;
    // Between scatter and other types, the category axis switches between measured numbers and
    // listed categories, so a format made for one doesn't carry over to the other.
    if (wasScatter != (baseType() == BGRBaseType::Scatter)) categoryAxis().tickText.format = u"[General]";
    applyTypeDefaults();
    for (int i = 1; i <= seriesCount(); ++i) applyTypeDefaults(*series(i), i);
    regenerateSamples();
    dirty = true;
    return 0;
}

// Replaces the view settings with the defaults of the type, so settings made by the user must be
// applied after a change of type, as copySettings() does.
void BGRGraph::applyTypeDefaults() {
    const GraphTypeFacts& facts = factsOf(type_);
    const bool isPie = facts.base == BGRBaseType::Pie;
    is3D = facts.is3D;
    hasSolids = facts.hasSolids;
    isStacked = facts.isStacked;
    const bool is3DPie = type_ == BGRGraphType::Pie3D;
    elevation = is3DPie ? -60 : 20;
    rotation = -20;
    perspective = is3DPie ? 1 : 2;
    depth = is3DPie ? 0.5 : 1;
    // A hidden legend stays hidden. A visible one moves to the default place.
    if (legend != BGRLegendLocation::None)
        legend = isPie ? BGRLegendLocation::Left : BGRLegendLocation::Bottom;
    if (type_ == BGRGraphType::Line) plotsNulls = false;
    legendText_.expression = defaultExpression(BGRTextKind::Legend, facts.base);
    // This comes last because it reads isStacked, which was set above.
    applyAxisDefaults();
}

// In bar graphs, the category axis runs vertically and the value axis horizontally, so the
// directions and alignments of their texts are swapped compared with the other types.
void BGRGraph::applyAxisDefaults() {
    const bool isBar = baseType() == BGRBaseType::Bar, isScatter = baseType() == BGRBaseType::Scatter;
    constexpr int upwards = 900;
    BGRAxis &category = categoryAxis(), &value = valueAxis();
    category.labelText.font.escapement = isBar ? upwards : 0;
    category.tickText.alignment = isBar ? BGRTextAlignment::Right : BGRTextAlignment::Center;
    value.labelText.font.escapement = isBar ? 0 : upwards;
    value.tickText.alignment = isBar ? BGRTextAlignment::Center : BGRTextAlignment::Right;
    for (BGRAxis& axis : axes_) axis.labelText.alignment = BGRTextAlignment::Center;
    if (isScatter) {
        category.dataType = BGRDataType::Number;
        category.maximum = 100;
        category.majorDivisions = 0;
        category.originLine = lineWord(BGRLineStyle::Solid);
    } else {
        // The categories remain, so their data type does, too.
        const BGRValue* first = categories_.at(1);
        category.dataType = first && !first->isNull() ? first->dataType() : BGRDataType::String;
    }
    // Dates and times can't be added up to a pie or a stack. Values of such types stay stored in
    // the points, but shownPoint() leaves them out while the axis shows numbers.
    if (baseType() == BGRBaseType::Pie || isStacked || !isMoment(value.dataType))
        value.dataType = BGRDataType::Number;
}

// Turning 3D off works for each type, but turning it on needs a type that has a 3D form.
int BGRGraph::set3D(bool on) {
    if (on && !factsOf(type_).is3D) return -1;
    is3D = on;
    dirty = true;
    return 0;
}

int BGRGraph::setElevation(int degrees) {
    dirty = true;
    return storeWithin(elevation, degrees, -90, 90);
}
int BGRGraph::setRotation(int degrees) {
    dirty = true;
    return storeWithin(rotation, degrees, -90, 90);
}
int BGRGraph::setPerspective(int value) {
    dirty = true;
    return storeWithin(perspective, value, 1, 100);
}
// Takes percent but stores a factor: 50 becomes 0.5. The gap and the overlap work the same way.
int BGRGraph::setDepth(int percent) {
    dirty = true;
    return storeWithin(depth, percent, 10, 500, 0.01);
}
int BGRGraph::setGap(int percent) {
    dirty = true;
    return storeWithin(gap, percent, 0, 999, 0.01);
}
int BGRGraph::setOverlap(int percent) {
    // The overlap is refused for the other types, including the stacked and 3D variants of bars
    // and columns that have a type of their own.
    if (type_ != BGRGraphType::Bar && type_ != BGRGraphType::Column) return -1;
    dirty = true;
    return storeWithin(overlap, percent, 0, 100, 0.01);
}

// --- Data types

bool BGRGraph::suits(BGRAxisKind kind, BGRDataType type) const {
    switch (kind) {
        case BGRAxisKind::Series:
            return type == BGRDataType::String;
        case BGRAxisKind::Category:
            return type != BGRDataType::String || baseType() != BGRBaseType::Scatter;
        case BGRAxisKind::Value:
            return type == BGRDataType::Number ||
                   (isMoment(type) && baseType() != BGRBaseType::Pie && !isStacked);
    }
    return false;
}

// Returns 0 after a change, 1 if the axis has the type already, -1 if the change is locked or the
// type doesn't suit the graph, and -2 if there is no such axis. A change deletes data, so the
// checks all come before reset().
int BGRGraph::setDataType(BGRAxisKind kind, BGRDataType type) {
    BGRAxis* changed = axis(kind);
    if (!allowsDataTypeChange) return -1;
    if (!changed) return -2;
    const bool holdsTexts =
        kind == BGRAxisKind::Series || (kind == BGRAxisKind::Category && baseType() != BGRBaseType::Scatter);
    // Without a given type, the axis gets its natural one: texts for series and listed categories,
    // numbers for measured axes.
    if (type == BGRDataType::None) type = holdsTexts ? BGRDataType::String : BGRDataType::Number;
    if (type == changed->dataType) return 1;
    if (!suits(kind, type)) return -1;

    // The number of the axis selects how much is deleted: a change of the series axis removes the
    // series, one of the category axis the points and categories, and one of the value axis just
    // the points.
    reset(static_cast<int>(kind) + 1);
    changed->dataType = type;
    changed->roundToUnit = type == BGRDataType::String   ? BGRRoundToUnit::DefaultOfTexts
                           : type == BGRDataType::Number ? BGRRoundToUnit::Units
                                                         : BGRRoundToUnit::Default;
    std::u16string& format = changed->tickText.format;
    // The two general formats are exchanged to match the type, while a format chosen by the user
    // stays.
    if (type == BGRDataType::Time && equalCaseBlind(format, u"[general]")) format = u"[TIME]";
    if (type != BGRDataType::Time && equalCaseBlind(format, u"[time]")) format = u"[General]";
    regenerateSamples();
    return 0;
}

// Makes the axis accept the type if possible. If that takes a change, the data that setDataType()
// deletes is lost.
bool BGRGraph::takesDataType(BGRAxisKind kind, BGRDataType type) {
    const BGRAxis* found = axis(kind);
    if (!found || !suits(kind, type)) return false;
    return type == found->dataType || setDataType(kind, type) == 0;
}

bool BGRGraph::takesDataTypes(BGRDataType category, BGRDataType value) {
    const bool changes = category != categoryAxis().dataType || value != valueAxis().dataType;
    // Both types are checked before either is changed. Otherwise, an unsuitable value type would
    // be noticed after the category change had already deleted the points.
    if (!suits(BGRAxisKind::Category, category) || !suits(BGRAxisKind::Value, value)) return false;
    if (changes && !allowsDataTypeChange) return false;
    return takesDataType(BGRAxisKind::Category, category) && takesDataType(BGRAxisKind::Value, value);
}

// A measuring axis places values by their size, so their type matters. Other axes just list their
// entries.
bool BGRGraph::isMeasuring(BGRAxisKind kind) const {
    return kind == BGRAxisKind::Value ||
           (kind == BGRAxisKind::Category && baseType() == BGRBaseType::Scatter);
}

// Nulls fit everywhere, and an axis that just lists its entries takes each type. On a measuring
// axis, the value must match the type of the axis.
bool BGRGraph::hasPlaceFor(BGRAxisKind kind, const BGRValue& value) const {
    if (value.isNull() || !isMeasuring(kind)) return true;
    const BGRDataType type = value.dataType(), measured = axes_[static_cast<std::size_t>(kind)].dataType;
    if (!suits(kind, type)) return false;
    if (!isMoment(type) || !isMoment(measured)) return type == measured;
    // Dates can be shown with dates and times.
    return (type == BGRDataType::Time) == (measured == BGRDataType::Time);
}

// --- Series

int BGRGraph::findSeries(std::u16string_view name) const {
    const std::u16string_view plain = plainSeriesName(name);
    // A series without a name is never found, because an empty optional doesn't equal a text.
    for (int i = 1; i <= seriesCount(); ++i)
        if (series(i)->name == plain) return i;
    return -1;
}

// Returns the number of the new series, or of the existing one if the name is taken, which then
// stays unchanged. Position 0 or one past the end appends, and a sort order overrides the
// position.
int BGRGraph::createSeries(std::optional<std::u16string_view> name, int position) {
    if (position < 0) return -1;
    if (name)
        if (const int found = findSeries(*name); found > 0) return found;
    BGRSeries made(name);
    const int end = seriesCount() + 1;
    if (position == 0 || position > end) position = end;
    auto isAbove = [&](int number) { return series(number)->label > made.label; };
    if (seriesSort_ == BGRSortMode::Ascending) {
        for (position = 1; position < end && !isAbove(position);) ++position;
    } else if (seriesSort_ == BGRSortMode::Descending) {
        // With the labels c, b, a and a new label b, the position goes from 4 to 2, where c is
        // above it.
        for (position = end; position > 1 && !isAbove(position - 1);) --position;
    }
    series_.insert(series_.begin() + (position - 1), std::move(made));
    // Default colors and symbols depend on the number. Appending leaves the other numbers alone,
    // but an insertion shifts those behind it, so all series get their defaults again and lose the
    // colors set before.
    applyDefaultAppearance(position == end ? position : 1);
    dirty = true;
    return position;
}

int BGRGraph::deleteSeries(int number) {
    if (!series(number)) return -1;
    series_.erase(series_.begin() + (number - 1));
    applyDefaultAppearance(1);
    dirty = true;
    return 0;
}

// Sets the default colors, marks and lines of the series, beginning with number `first`.
void BGRGraph::applyDefaultAppearance(int first) {
    for (int number = first; number <= seriesCount(); ++number) {
        BGRSeries& changed = *series(number);
        // Starting from the attributes in effect keeps the fill, which isn't set here. From now
        // on, the series has attributes of its own.
        BGRAttributes own = attributesOf(changed);
        own.foreground = defaultSeriesColor(number);
        own.shade = shadeOf(own.foreground);
        own.background = resolveColor(attributes.foreground);
        changed.attributes = own;
        applyTypeDefaults(changed, number);
    }
}

void BGRGraph::applyTypeDefaults(BGRSeries& changed, int number) {
    const bool isLine = baseType() == BGRBaseType::Line;
    changed.line = lineWord(isLine ? BGRLineStyle::Solid : BGRLineStyle::None);
    changed.symbol = isLine || baseType() == BGRBaseType::Scatter ? symbolForSeries(number) : noSymbol;
    // This must come last: for an overlay, it replaces the line and symbol just set, and for types
    // without overlays, it clears the flag.
    setOverlay(number, changed.isOverlay);
}

// Returns 1 for line, pie and scatter graphs, which can't have overlays, and clears the flag there
// even if `on` is set.
int BGRGraph::setOverlay(int number, bool on) {
    BGRSeries* changed = series(number);
    if (!changed) return -1;
    const BGRBaseType base = baseType();
    if (base == BGRBaseType::Line || base == BGRBaseType::Pie || base == BGRBaseType::Scatter) {
        changed->isOverlay = false;
        return 1;
    }
    changed->isOverlay = on;
    if (on) {
        changed->line = lineWord(BGRLineStyle::Solid);
        changed->symbol = symbolForSeries(number);
    }
    dirty = true;
    return 0;
}

void BGRGraph::setSeriesSort(BGRSortMode mode) {
    if (mode == seriesSort_) return;
    seriesSort_ = mode;
    dirty = true;
    // If new samples were made, there is nothing left to sort. The modes other than ascending and
    // descending leave the series in their current order.
    if (regenerateSamples() || (mode != BGRSortMode::Ascending && mode != BGRSortMode::Descending)) return;
    // The series move as a whole and take their colors and symbols along. Names that differ just
    // in case keep their order, and a missing name sorts like an empty one.
    std::ranges::stable_sort(series_, [&](const BGRSeries& a, const BGRSeries& b) {
        const std::u16string first = toLower(a.name.value_or(u"")), second = toLower(b.name.value_or(u""));
        return mode == BGRSortMode::Ascending ? first < second : second < first;
    });
}

RVColor BGRGraph::lineColorOf(const BGRSeries& found) const {
    return resolveColor(found.lineColor ? *found.lineColor : attributesOf(found).foreground);
}

// The point's own line color comes first, then the foreground of its own attributes, then the line
// color of the series.
RVColor BGRGraph::lineColorOf(const BGRSeries& owner, const BGRItem& item) const {
    if (item.lineColor) return resolveColor(*item.lineColor);
    return item.attributes ? resolveColor(item.attributes->foreground) : lineColorOf(owner);
}

BGRAttributes BGRGraph::sliceAttributes(const BGRSeries& owner, int number) const {
    const BGRItem* item = owner.point(number);
    BGRAttributes own = item ? attributesOf(owner, *item) : attributesOf(owner);
    // The slices of a pie belong to one series, so they would all look alike with its color. A
    // slice without a color of its own gets one by its number, but keeps the other attributes.
    if (!item || !item->hasOwnColor) {
        own.foreground = defaultSeriesColor(number);
        own.shade = shadeOf(own.foreground);
    }
    return own;
}

// --- Categories

int BGRGraph::addCategory(const BGRValue& value, int position) {
    if (position < 0) return -1;
    const BGRSortMode sort = categories_.sort;
    const int end = categoryCount() + 1;
    // In a sorted list, the value decides the place, and the given position is ignored. The search
    // relies on the categories being in order already.
    if (sort == BGRSortMode::Ascending || sort == BGRSortMode::Descending) {
        // Find the first category that isn't before the value. Usually, the value belongs at the end.
        auto isBefore = [&](int number) {
            const int order = categories_.at(number)->compare(value);
            return sort == BGRSortMode::Ascending ? order < 0 : order > 0;
        };
        int low = 1, high = end;
        // Values that arrive in order are settled by this one comparison, without the search.
        if (end > 1 && isBefore(end - 1)) low = end;
        // With 10, 20, 30 ascending and the value 25, the middle is 2, and 20 is before 25, so low
        // becomes 3. Then 30 isn't before 25, so high becomes 3, and the value goes to position 3.
        while (low < high) {
            const int middle = low + (high - low) / 2;
            isBefore(middle) ? low = middle + 1 : high = middle;
        }
        if (low < end && categories_.at(low)->compare(value) == 0) return low;
        position = low;
    } else if (const int found = categories_.find(value); found > 0) {
        return found;
    }
    if (position == 0 || position > end) position = end;
    categories_.insert(position, value);
    // Points match categories by number, so each series that reaches this position needs an empty
    // point there. Without it, the later points would move to the wrong categories. Shorter series
    // have nothing to shift.
    if (position < end)
        for (BGRSeries& each : series_)
            if (position <= each.pointCount()) each.points.insert(static_cast<std::size_t>(position) - 1, {});
    dirty = true;
    return position;
}

int BGRGraph::setCategory(int number, const BGRValue& value) {
    if (number < 1) return 0;
    dirty = true;
    // A number past the end appends without a gap: with three categories, number 7 becomes 4. The
    // result tells the number really used.
    if (number > categoryCount())
        categories_.insert(number = categoryCount() + 1, value);
    else
        categories_.replace(number, value);
    return number;
}

int BGRGraph::deleteCategory(const BGRValue& value) {
    const int number = categories_.find(value);
    if (number < 0) return -1;
    categories_.remove(number);
    // The later points move up together with their categories. For a series that ends before this
    // number, deletePoint() changes nothing.
    for (int i = 1; i <= seriesCount(); ++i) deletePoint(i, number);
    dirty = true;
    return 0;
}

void BGRGraph::setCategorySort(BGRSortMode mode) {
    if (mode == categories_.sort) return;
    categories_.sort = mode;
    dirty = true;
    if (!regenerateSamples()) sortCategories();
}

void BGRGraph::sortCategories() {
    const BGRSortMode mode = categories_.sort;
    if (mode != BGRSortMode::Ascending && mode != BGRSortMode::Descending) return;
    std::vector<int> order(static_cast<std::size_t>(categoryCount()));
    // `order` lists the old numbers in their new sequence. For 30, 10, 20 ascending, it becomes 2,
    // 3, 1. The comparisons look up categories by old number, so reorder() has to wait until the
    // sort is done.
    std::iota(order.begin(), order.end(), 1);
    std::ranges::stable_sort(order, [&](int a, int b) {
        const int difference = categories_.at(a)->compare(*categories_.at(b));
        return mode == BGRSortMode::Ascending ? difference < 0 : difference > 0;
    });
    if (std::ranges::is_sorted(order)) return;
    categories_.reorder(order);
    // Points of a scatter graph have their own x and don't depend on the order of the categories.
    if (baseType() == BGRBaseType::Scatter) return;
    for (BGRSeries& each : series_) {
        // Each number in `order` must have a point that can be moved, so short series are filled
        // up first.
        each.growTo(categoryCount());
        LongList<BGRPlace> points;
        for (int number : order)
            points.push_back(std::move(each.points[static_cast<std::size_t>(number) - 1]));
        // Points beyond the last category have nothing to follow and keep their places.
        for (std::size_t place = order.size(); place < each.points.size(); ++place)
            points.push_back(std::move(each.points[place]));
        each.points = std::move(points);
    }
}

// Series can have more points than there are categories, and those points need room as well.
int BGRGraph::slotCount() const {
    int count = categoryCount();
    for (const BGRSeries& each : series_) count = std::max(count, each.pointCount());
    return count;
}

// --- Points

BGRItem& BGRGraph::pointAt(BGRSeries& owner, int number) {
    // Growing first makes sure that the point exists, so the result of point() can be
    // dereferenced.
    owner.growTo(number);
    return *owner.point(number);
}

// A point can hold a value that no longer fits its axis after a change of the graph type. It
// counts as not shown here, but remains stored. In scatter graphs, the x must fit, too.
const BGRItem* BGRGraph::shownPoint(const BGRSeries& owner, int number) const {
    const BGRItem* item = owner.point(number);
    if (!item || item->isNull() || !hasPlaceFor(BGRAxisKind::Value, item->value)) return nullptr;
    const bool isScatter = baseType() == BGRBaseType::Scatter;
    return isScatter && (item->x.isNull() || !hasPlaceFor(BGRAxisKind::Category, item->x)) ? nullptr : item;
}

double BGRGraph::sliceValue(const BGRSeries& owner, int point) const {
    const BGRItem* item = shownPoint(owner, point);
    // Negative values count as 0. Dividing by the number of points doesn't change the proportions,
    // but keeps the sum of very large values within the range of a double. For 30, -6 and 60, the
    // slices are 10, 0 and 20. The count can't be 0 here, since a point was found.
    return item && item->value.number() ? std::max(*item->value.number(), 0.0) / owner.pointCount() : 0;
}

// The sum is 0 if no point has a positive value, so callers must check it before dividing by it.
double BGRGraph::sumOfSlices(const BGRSeries& owner) const {
    double sum = 0;
    for (int point = 1; point <= owner.pointCount(); ++point) sum += sliceValue(owner, point);
    return sum;
}

int BGRGraph::setPoint(int number, int position, const BGRValue& category, const BGRValue& value) {
    constexpr int farthest = 10'000'000;  // all points up to this one use memory
    BGRSeries* owner = series(number);
    if (!owner || position < 0 || position > farthest) return -1;
    // Both values are checked before anything changes, so a refused point leaves no new category
    // behind.
    if (!hasPlaceFor(BGRAxisKind::Category, category) || !hasPlaceFor(BGRAxisKind::Value, value))
        return noPlace;
    const bool isScatter = baseType() == BGRBaseType::Scatter;
    if (isScatter || category.isNull()) {
        if (position == 0) position = owner->pointCount() + 1;
    } else if (position == 0) {
        position = addCategory(category);
    } else {
        // A known category takes precedence over the position: with position 5 and a category that
        // has number 2, point 2 is set.
        const int found = categories_.find(category);
        if (found > 0)
            position = found;
        else
            setCategory(position, category);
    }
    // The reference is taken after the categories are updated, because addCategory() can insert
    // points into this list and move the others.
    BGRItem& item = pointAt(*owner, position);
    if (isScatter && !category.isNull()) item.x = category;
    item.value = value;
    dirty = true;
    return position;
}

// Differs from setPoint() in that existing points make room. Beyond the last point there is
// nothing to shift, so setPoint() does the work.
int BGRGraph::insertPoint(int number, int position, const BGRValue& category, const BGRValue& value) {
    BGRSeries* owner = series(number);
    if (!owner || position < 0) return -1;
    if (position > owner->pointCount()) return setPoint(number, position, category, value);
    if (!hasPlaceFor(BGRAxisKind::Category, category) || !hasPlaceFor(BGRAxisKind::Value, value))
        return noPlace;
    const bool isScatter = baseType() == BGRBaseType::Scatter;
    if (isScatter && category.isNull()) return -1;
    if (!isScatter && !category.isNull()) {
        // A new category opens a gap in all series that reach it, while a known one has its
        // existing point overwritten.
        position = addCategory(category, position);
    } else if (position == 0) {
        position = owner->pointCount() + 1;
    } else {
        // Without a category, the points of this series alone shift, and they move to the next
        // categories.
        owner->points.insert(static_cast<std::size_t>(position) - 1, {});
    }
    BGRItem& item = pointAt(*owner, position);
    if (isScatter) item.x = category;
    item.value = value;
    dirty = true;
    return position;
}

int BGRGraph::setNull(int number, int point) {
    BGRSeries* owner = series(number);
    if (!owner || point < 1) return -1;
    // The point keeps its place and its appearance, so the later points keep their numbers. A
    // point that doesn't exist is as good as null, so this isn't an error.
    if (BGRItem* item = owner->point(point)) item->x = item->value = {};
    dirty = true;
    return 0;
}

int BGRGraph::deletePoint(int number, int point) {
    BGRSeries* owner = series(number);
    if (!owner || !owner->point(point)) return -1;
    // The later points of this series move up by one. The categories and the other series stay as
    // they are.
    owner->points.erase(static_cast<std::size_t>(point) - 1);
    dirty = true;
    return 0;
}

// Mode 0 deletes everything, 1 the series, 2 the points and the categories, and 3 just the points.
// Modes 2 and 3 keep the series themselves with their names and colors.
int BGRGraph::reset(int mode) {
    if (mode < 0 || mode > 3) return -1;
    if (mode <= 1)
        series_.clear();
    else
        for (BGRSeries& each : series_) each.points.clear();
    if (mode == 0 || mode == 2) categories_.clear();
    // Sample data must not replace data that is added later.
    if (mode == 0) sampleMode_ = BGRSampleMode::OwnData;
    dirty = true;
    return 0;
}

void BGRGraph::copySettings(const BGRGraph& from) {
    // The type comes first, as its defaults would overwrite the settings copied below.
    setType(from.type_);
    is3D = from.is3D;
    elevation = from.elevation;
    rotation = from.rotation;
    perspective = from.perspective;
    depth = from.depth;
    gap = from.gap;
    overlap = from.overlap;
    legend = from.legend;
    title = from.title;
    for (BGRTextKind kind : {BGRTextKind::Legend, BGRTextKind::Title, BGRTextKind::PieLabels})
        copyText(from, kind);
    // Setting the sort orders also sorts the data this graph already has. The data of the other
    // graph isn't copied.
    setSeriesSort(from.seriesSort_);
    setCategorySort(from.categories_.sort);
}

void BGRGraph::copyAxis(const BGRGraph& from, BGRAxisKind kind) {
    const BGRAxis& source = from.axes_[static_cast<std::size_t>(kind)];
    setDataType(kind, source.dataType);  // deletes data that doesn't fit the type
    BGRAxis& changed = *axis(kind);
    // setDataType() can refuse the type, for example dates in a pie. The type this axis really has
    // must therefore survive the copy, or it would no longer match the graph and its data.
    const BGRDataType type = changed.dataType;
    changed = source;
    changed.dataType = type;
    fitFonts();
    dirty = true;
}

void BGRGraph::copyText(const BGRGraph& from, BGRTextKind kind) {
    *text(kind) = *const_cast<BGRGraph&>(from).text(kind);
    // An automatic font height was computed for the size of the other graph and has to be fitted
    // to this one.
    fitFonts();
    dirty = true;
}

double BGRGraph::sum() const {
    double sum = 0;
    for (const BGRSeries& each : series_) sum += each.sum();
    return sum;
}

double BGRGraph::sumOfCategory(int number) const {
    double sum = 0;
    // Series that end before this category add nothing.
    for (const BGRSeries& each : series_)
        if (const BGRItem* item = each.point(number)) sum += item->value.numberOr(number);
    return sum;
}

}  // namespace rowvane
