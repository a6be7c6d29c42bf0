#pragma once

#include <memory>
#include <string>
#include <vector>

namespace rowvane {

class RVGob;
class RVInstance;
struct RVColumnDef;

// Where the documents of a column lie: each in a record that is found by values of its row.
struct DocumentPlace {
    std::u16string table, name;
    std::u16string condition;  // a mark stands for each key
    std::vector<int> keys;     // columns
    // In the row's own record: then they go with it into whatever table that is written to.
    bool isWithRow = false;
};

// Only objects tell that, of the column whose documents they show; null for others. The control that owns the
// rows remembers it (RVTableBlock::documentPlaces) for the time when the object is gone: whoever takes one
// away calls this before.
std::shared_ptr<const DocumentPlace> rememberDocumentPlace(RVInstance&, const RVGob&);
void rememberDocumentPlaces(RVInstance&);

// What a column is called in its table.
std::u16string nameInTable(const RVColumnDef&);

}  // namespace rowvane
