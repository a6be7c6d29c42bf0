#pragma once

#include <set>
#include <vector>

#include "core/attributes/expr_root.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Expressions can read the names that drop-down reports display, with the function lookupdisplay(). If such
// an expression sorts, filters or finds rows, the result is only right if the names are available.

// Collects the columns whose names are read by expressions, directly or through computed fields.
class NamedColumns {
 public:
    explicit NamedColumns(const RVInstance& control) : control_(control) {}

    NamedColumns& readBy(const RVAttribute& expression);
    NamedColumns& readBy(const std::vector<SortKey>&);
    NamedColumns& readByGroups();

    const std::set<int>& columns() const { return columns_; }
    std::set<int> among(const std::set<int>& columns) const;  // those that are in both sets

 private:
    void add(const RVExprRoot&);

    const RVInstance& control_;
    std::set<int> columns_;
    std::set<const RVExprRoot*> seen_;
};

// Returns the columns whose names are read by the order, the filter or the groups of the rows.
NamedColumns namesThatArrange(const RVInstance&);

// Retrieves the names of these columns if the control has rows. Returns an error if they can't be retrieved
// now. If a drop-down report doesn't exist, or the database refuses its statement, this isn't an error: its
// cells contain codes.
Status retrieveNames(RVInstance&, const NamedColumns&);
// Lets a window request missing names again while it arranges its rows. It is shown without those that can't
// be retrieved, and corrects itself when it is painted.
void requestNamesAgain(RVInstance& window, const NamedColumns&);

// Updates a control after missing names of these columns were requested again. Rows are only sorted, filtered
// and grouped again by expressions that read names which are available now, because the rows may have been
// edited since.
void namesFound(RVInstance&, const std::set<int>& columns);

}  // namespace rowvane
