#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "crosstab/object_copies.h"
#include "layout/grid_columns.h"

namespace rowvane {

class GeneratedParts;
class RVBand;

// The objects that the user has added to the generated part of a crosstab: titles, page numbers, graphs or
// columns. When this part is generated again, they are kept above or below it.
class OwnObjects {
 public:
    // `firstColumns` is the number of row values and values. The further columns of the table repeat the
    // values.
    OwnObjects(RVInstance& crosstab, const GeneratedParts&, int firstColumns);

    // Copies the objects to another layout. Leaves out objects whose expressions aren't valid there.
    void addTo(RVInstance& layout);
    // Removes all other objects and all columns from the crosstab.
    void removeOthers();

 private:
    // The space that the generated objects of a band need, including their distance from others.
    struct Line {
        std::int32_t top, bottom;
        std::int32_t height() const { return bottom - top; }
    };

    static std::optional<Line> lineOf(const RVInstance& layout, const RVBand&,
                                      const std::unordered_set<const RVGob*>& without);
    std::optional<Line> generatedLine(const RVBand& band) const { return lineOf(crosstab_, band, own_); }
    void addColumns(RVInstance& layout, const NameChanges&, ObjectCopies&);
    void addBand(RVBand&, RVInstance& layout, const NameChanges&, ObjectCopies&);

    RVInstance& crosstab_;
    std::unordered_set<const RVGob*> own_;
    // The columns that the user has added, with their headings and totals.
    std::vector<RVGridColumnOrder::Column> columns_;
    std::unordered_set<const RVGob*> inColumns_;
};

}  // namespace rowvane
