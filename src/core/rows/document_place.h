#pragma once

#include <memory>
#include <string>
#include <vector>

namespace rowvane {

class RVGob;
class RVInstance;
struct RVColumnDef;

// Describes where the documents of a column are stored in the database: each in a record that is found by
// values of its row.
struct DocumentPlace {
    std::u16string table, name;
    std::u16string condition;  // the WHERE clause, with a parameter for each key
    std::vector<int> keys;     // the columns that contain the keys
    // The documents are in the same record as the row. They are copied if the row is written to another
    // table.
    bool isWithRow = false;
};

// Returns where the documents of the column are stored that this object shows. Returns null for other
// objects.
//
// Only the object specifies this. So the control that owns the rows stores the result in
// RVTableBlock::documentPlaces. Call this function before you destroy an object, so that the documents can
// still be found.
std::shared_ptr<const DocumentPlace> rememberDocumentPlace(RVInstance&, const RVGob&);
// Calls rememberDocumentPlace for all objects of a report.
void rememberDocumentPlaces(RVInstance&);

// Returns the name of a column in its database table.
std::u16string nameInTable(const RVColumnDef&);

}  // namespace rowvane
