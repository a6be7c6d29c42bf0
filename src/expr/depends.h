#pragma once

#include <vector>

namespace rowvane {

class RVExprNode;
class RVGob;
class RVInstance;

// Which objects of a report read what, so that a change repaints those and no others.
class RVDependencies {
 public:
    struct Reader {
        RVGob* object;
        bool everyRow;  // it reads the value of other rows too
        bool namesRow;  // by their distance: id[-1]
    };
    using Readers = std::vector<Reader>;

    Readers& ofColumn(int column);

    Readers rows;                // the set of rows: their number, aggregates
    Readers page;                // what changes with the page that is shown
    Readers time;                // today() and now()
    Readers currentRow;          // currentrow()
    bool selection = false;      // somebody asks whether rows are selected
    bool sums = false;           // there are aggregates
    bool groupSums = false;      // over groups, or such that order them
    bool order = false;          // values go on from row to row
    bool bands = false;          // the colour of a band depends on something
    bool places = false;         // so does where an object stands, or whether it is seen
    bool currentPlaces = false;  // on whether its row is the current one

 private:
    std::vector<Readers> columns_;
};

RVDependencies& rvDependencies(RVInstance&);

// Whether a value depends on nothing but the items of its own row. Such expressions may be evaluated on
// several threads at once.
bool rvExprIsOfRow(const RVExprNode&, const RVInstance&);

// Repaints the readers on a row; on all visible ones for -1.
void rvDependsRefreshList(RVInstance&, const RVDependencies::Readers&, int row);

// --- In layout/ ---

// Marks the place of an object on a row to be painted again; for row -1 on every visible row.
void rvObjectInvalidateRow(RVInstance&, RVGob&, int row);

}  // namespace rowvane
