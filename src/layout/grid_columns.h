#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVGob;
class RVInstance;

// Changes a place or a size; an expression behind its literal stays.
void setLength(RVInstance&, RVAttribute&, std::int32_t length);

// The columns of a grid, side by side from the left. Each has a column or computed field of the detail band
// as its key and takes along what stands above and below it in the other bands.
class RVGridColumnOrder {
 public:
    struct Column {
        RVGob* key = nullptr;
        std::vector<RVGob*> objects;       // the key among them
        std::optional<std::int32_t> left;  // where it was put last, in report units
    };
    enum class Objects : std::uint8_t { KeepTheirColumn, AttachAnew };

    // Puts the columns into the order of their places, hidden ones last, closes the gaps between them and
    // numbers their tab order. All that belongs to a column moves, grows and hides with it.
    //
    // On paper, with pages of so many pixels side by side, a column that doesn't fit begins the next page.
    void arrange(RVInstance&, Objects, int pageWidth = 0);
    // The same order, with everything where it stands: for a report that only now shows a grid.
    void find(RVInstance&);
    // Takes a column to the place before another; `before` may be the number of columns. False when it stands
    // there already.
    bool move(RVInstance&, std::size_t column, std::size_t before);

    // An object goes, and with a key its column: what else belonged to that finds another one by arrange().
    void forget(const RVGob&);

    const std::vector<Column>& columns() const { return columns_; }

 private:
    void findKeys(RVInstance&, Objects);
    void attachObjects(const RVInstance&);
    std::optional<std::size_t> ownColumnOf(const RVInstance&, const RVGob&) const;
    std::size_t columnOf(const RVInstance&, const RVGob&) const;
    void keepNodesOnTheLeft(const RVInstance&, const RVGob* formerFirst);
    void placeColumns(RVInstance&, int pageWidth = 0);

    std::vector<Column> columns_;
};

}  // namespace rowvane
