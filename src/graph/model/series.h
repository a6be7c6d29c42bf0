#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "graph/model/appearance.h"
#include "graph/model/graph_value.h"
#include "platform/long_list.h"

namespace rowvane {

// A data point. Without a value it is null: nothing is drawn there.
struct BGRItem {
    bool isNull() const { return value.isNull(); }

    BGRValue x;  // of scatter graphs; elsewhere the category at the same place says it
    BGRValue value;
    std::optional<BGRAttributes> attributes;  // none: those of the series
    bool hasOwnColor = false;                 // otherwise a slice of a pie has that of its number
    std::optional<RVColor> lineColor;
    BGRSymbol symbol = symbolOfSeries;
    BGRLineWord line = lineWord(BGRLineStyle::OfSeries);
    int explodePercent = 0;  // how far a slice of a pie is pulled out: 0 to 500 of its radius
};

// Where a series may have a point. Thousands of series with a category each have millions of places, so an
// item is made only when somebody changes it.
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

// Points that belong together: the columns of one colour, a line, a ring of a pie.
struct BGRSeries {
    // A name that starts with "@OVERLAY" and a tab makes a series that is drawn as a line over the others.
    explicit BGRSeries(std::optional<std::u16string_view> nameWithMark);

    int pointCount() const { return static_cast<int>(points.size()); }
    // By its number from 1; null when there is none.
    const BGRItem* point(int number) const {
        return number >= 1 && number <= pointCount() ? &points[static_cast<std::size_t>(number) - 1].item()
                                                     : nullptr;
    }
    BGRItem* point(int number) {
        return number >= 1 && number <= pointCount() ? &points[static_cast<std::size_t>(number) - 1].item()
                                                     : nullptr;
    }
    // Adds empty points until there are so many.
    void growTo(int count) {
        while (pointCount() < count) points.push_back({});
    }

    // Of a point: its own or that of the series.
    BGRSymbol symbolOf(const BGRItem& item) const {
        return item.symbol == symbolOfSeries ? symbol : item.symbol;
    }
    BGRLineWord lineOf(const BGRItem& item) const {
        return styleOf(item.line) == BGRLineStyle::OfSeries ? line : item.line;
    }

    double sum() const;

    std::optional<std::u16string> name;
    std::u16string label;  // what people see; the name at first
    bool isOverlay = false;
    std::optional<BGRAttributes> attributes;  // none: those of the graph
    std::optional<RVColor> lineColor;
    BGRSymbol symbol = noSymbol;
    BGRLineWord line = lineWord(BGRLineStyle::None);
    LongList<BGRPlace> points;
};

// The name without the mark of overlay series.
std::u16string_view plainSeriesName(std::u16string_view name);

// The categories of a graph, by their number from 1. Looking for a value is fast however many there are.
class BGRCategoryList {
 public:
    int count() const { return static_cast<int>(values_.size()); }
    // Null outside.
    const BGRValue* at(int number) const {
        return number >= 1 && number <= count() ? &values_[static_cast<std::size_t>(number) - 1] : nullptr;
    }
    // The first that equals the value; -1 for none.
    int find(const BGRValue&) const;

    void insert(int number, BGRValue);
    void replace(int number, BGRValue);
    void remove(int number);
    void clear();
    void reorder(const std::vector<int>& numbers);  // which stands where from now on

    BGRSortMode sort = BGRSortMode::Ascending;

 private:
    void forgetPlaces() const;

    LongList<BGRValue> values_;
    // Places by the hash of their value, for as many as are entered; grows when something is looked for.
    mutable std::unordered_multimap<std::size_t, int> places_;
    mutable int entered_ = 0;
    mutable bool haveMoved_ = false;  // then the places are old, but every value still has one
};

}  // namespace rowvane
