#include "core/table_block.h"

namespace rowvane {

int RVTableBlock::findColumn(std::u16string_view lowerCaseName) const {
    for (int number = 1; number <= columnCount(); ++number) {
        if (!column(number).destroyed && column(number).name == lowerCaseName) return number;
    }
    return 0;
}

void RVTableBlock::addColumn(RVColumnDef column) {
    ownRows_.addColumn(column.type, column.length);
    columns_.push_back(std::move(column));
}

}  // namespace rowvane
