#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "crosstab/object_copies.h"
#include "layout/grid_columns.h"

namespace rowvane {

class GeneratedParts;
class RVBand;

// What people put into a crosstab beside the part that is generated for its lists: titles, page numbers,
// graphs, columns of their own. It stays when that part is made anew, above or below it.
class OwnObjects {
 public:
    // `firstColumns` tells how many columns of the table show each row value and value once.
    OwnObjects(RVInstance& crosstab, const GeneratedParts&, int firstColumns);

    // Puts copies into another layout, as far as what they name is there.
    void addTo(RVInstance& layout);
    // Leaves nothing but them, and no columns.
    void removeOthers();

 private:
    // What the generated objects of a band cover, with the air around them.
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
    // Whole columns of people's own, with their headings and totals.
    std::vector<RVGridColumnOrder::Column> columns_;
    std::unordered_set<const RVGob*> inColumns_;
};

}  // namespace rowvane
