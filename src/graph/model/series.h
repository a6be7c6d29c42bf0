#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "graph/model/appearance.h"
#include "graph/model/graph_value.h"
#include "platform/long_list.h"

namespace rowvane {

// A data point. It is null if it has no value, and then isn't drawn.
struct BGRItem {
    bool isNull() const { return value.isNull(); }

    BGRValue x;  // in scatter graphs; otherwise, the category with the same number is used
    BGRValue value;
    std::optional<BGRAttributes> attributes;  // none: those of the series
    bool hasOwnColor = false;                 // false: a slice of a pie has the default color of its number
    std::optional<RVColor> lineColor;
    BGRSymbol symbol = symbolOfSeries;
    BGRLineWord line = lineWord(BGRLineStyle::OfSeries);
    int explodePercent = 0;  // distance of a slice from the center: 0 to 500 percent of the radius
};

// A position at which a series can have a point. The point is only allocated when it is changed, because
// graphs with thousands of series and categories have millions of positions.
class BGRPlace {
 public:
    BGRPlace() = default;
    BGRPlace(const BGRPlace& other)
        : item_(other.item_ ? std::make_unique<BGRItem>(*other.item_) : nullptr) {}
    BGRPlace(BGRPlace&&) noexcept = default;
    BGRPlace& operator=(BGRPlace other) noexcept {
        item_.swap(other.item_);
        return *this;
    }

    const BGRItem& item() const {
        static const BGRItem empty;
        return item_ ? *item_ : empty;
    }
    BGRItem& item() {
        if (!item_) item_ = std::make_unique<BGRItem>();
        return *item_;
    }

 private:
    std::unique_ptr<BGRItem> item_;
};

// The points of a series: columns of one color, a line, or a ring of a pie.
struct BGRSeries {
    // If the name begins with "@OVERLAY" and a tab, the series is drawn as a line over the others.
    explicit BGRSeries(std::optional<std::u16string_view> nameWithMark);

    int pointCount() const { return static_cast<int>(points.size()); }
    // Returns the point with this number, from 1, or null.
    const BGRItem* point(int number) const {
        return number >= 1 && number <= pointCount() ? &points[static_cast<std::size_t>(number) - 1].item()
                                                     : nullptr;
    }
    BGRItem* point(int number) {
        return number >= 1 && number <= pointCount() ? &points[static_cast<std::size_t>(number) - 1].item()
                                                     : nullptr;
    }
    // Appends empty points until there are `count`.
    void growTo(int count) {
        while (pointCount() < count) points.push_back({});
    }

    // These functions return the setting of a point, or that of the series if the point has none.
    BGRSymbol symbolOf(const BGRItem& item) const {
        return item.symbol == symbolOfSeries ? symbol : item.symbol;
    }
    BGRLineWord lineOf(const BGRItem& item) const {
        return styleOf(item.line) == BGRLineStyle::OfSeries ? line : item.line;
    }

    double sum() const;

    std::optional<std::u16string> name;
    std::u16string label;  // the displayed name; initially the same as `name`
    bool isOverlay = false;
    std::optional<BGRAttributes> attributes;  // none: those of the graph
    std::optional<RVColor> lineColor;
    BGRSymbol symbol = noSymbol;
    BGRLineWord line = lineWord(BGRLineStyle::None);
    LongList<BGRPlace> points;
};

// Returns the name without the mark of overlays.
std::u16string_view plainSeriesName(std::u16string_view name);

// The categories of a graph, numbered from 1. Searching for a value takes constant time.
class BGRCategoryList {
 public:
    int count() const { return static_cast<int>(values_.size()); }
    // Returns null if there is no such category.
    const BGRValue* at(int number) const {
        return number >= 1 && number <= count() ? &values_[static_cast<std::size_t>(number) - 1] : nullptr;
    }
    // Returns the number of the first category that equals the value, or -1.
    int find(const BGRValue&) const;

    void insert(int number, BGRValue);
    void replace(int number, BGRValue);
    void remove(int number);
    void clear();
    void reorder(const std::vector<int>& numbers);  // `numbers` are the previous numbers in their new order

    BGRSortMode sort = BGRSortMode::Ascending;

 private:
    void enter(const BGRValue&, int number) const;
    void forgetPlaces() const;

    LongList<BGRValue> values_;
    // The numbers of the categories by the hash of their value. Only the first `entered_` ones are included.
    // `find` adds the others.
    mutable std::unordered_multimap<std::size_t, int> places_;
    mutable int entered_ = 0;
    mutable std::set<BGRDataType> types_;  // of the categories in `places_`
    // Numbers in `places_` may be outdated, but all hashes are still included.
    mutable bool haveMoved_ = false;
};

}  // namespace rowvane
