#pragma once

#include <vector>

namespace rowvane {

class RVExprNode;
class RVGob;
class RVInstance;

// Lists which objects of a report depend on which data, so that a change repaints only these objects.
class RVDependencies {
 public:
    struct Reader {
        RVGob* object;
        bool everyRow;  // it also reads values of other rows
        bool namesRow;  // it refers to rows by their distance, as in id[-1]
    };
    using Readers = std::vector<Reader>;

    Readers& ofColumn(int column);

    Readers rows;                // the set of rows: row count, aggregates
    Readers page;                // the page that is shown
    Readers time;                // today() and now()
    Readers currentRow;          // currentrow()
    bool selection = false;      // an expression reads whether rows are selected
    bool sums = false;           // there are aggregates
    bool groupSums = false;      // over groups, or over rows whose order matters
    bool bands = false;          // the color of a band depends on an expression
    bool places = false;         // the position or visibility of an object depends on an expression
    bool currentPlaces = false;  // such an expression reads the current row

 private:
    std::vector<Readers> columns_;
};

RVDependencies& rvDependencies(RVInstance&);

// Returns whether a value depends only on the items of its own row. Such expressions can be evaluated on
// several threads at the same time.
bool rvExprIsOfRow(const RVExprNode&, const RVInstance&);

// Repaints the dependent objects in a row, or in all visible rows if `row` is -1.
void rvDependsRefreshList(RVInstance&, const RVDependencies::Readers&, int row);

// --- In layout/ ---

// Invalidates the place of an object in a row, or in all visible rows if `row` is -1.
void rvObjectInvalidateRow(RVInstance&, RVGob&, int row);

}  // namespace rowvane
