#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVGob;
class RVInstance;

// Changes a position or a size, and keeps the expression of the attribute.
void setLength(RVInstance&, RVAttribute&, std::int32_t length);

// The columns of a grid, from left to right. Each has a key, which is a column or computed field in the
// detail band. The objects above and below the key belong to the column, too.
class RVGridColumnOrder {
 public:
    struct Column {
        RVGob* key = nullptr;
        std::vector<RVGob*> objects;       // including the key
        std::optional<std::int32_t> left;  // its last position, in report units
    };
    enum class Objects : std::uint8_t { KeepTheirColumn, AttachAnew };

    // Sorts the columns by their positions, with hidden ones last, closes the gaps between them, and updates
    // the tab order. All objects of a column are moved, resized and hidden together with it. On paper, a
    // column that doesn't fit on a page begins on the next one.
    void arrange(RVInstance&, Objects);
    // Assigns the objects to columns without moving them, for a report that has just become a grid.
    void find(RVInstance&);
    // Moves a column before another one. `before` can be the number of columns. Returns false if the column
    // is already there.
    bool move(RVInstance&, std::size_t column, std::size_t before);

    // Removes an object. If it is a key, its column is removed, too, and arrange() assigns the other objects
    // to other columns.
    void forget(const RVGob&);

    const std::vector<Column>& columns() const { return columns_; }

 private:
    void findKeys(RVInstance&, Objects);
    void attachObjects(const RVInstance&);
    std::optional<std::size_t> ownColumnOf(const RVInstance&, const RVGob&) const;
    std::size_t columnOf(const RVInstance&, const RVGob&) const;
    void keepNodesOnTheLeft(const RVInstance&, const RVGob* formerFirst);
    void placeColumns(RVInstance&);

    std::vector<Column> columns_;
};

}  // namespace rowvane
