#include "paint/repeated_values.h"

#include "core/compare.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "platform/text/text.h"
#include "platform/values/value_key.h"

namespace rowvane {

RepeatedValues::RepeatedValues(RVInstance& instance) : instance_(instance) {
    std::u16string_view names = instance.sparseNames;
    while (!names.empty()) {
        const std::size_t end = std::min(names.find(u'\t'), names.size());
        const std::u16string name = toLower(trimSpace(names.substr(0, end)));
        names.remove_prefix(std::min(end + 1, names.size()));
        RVGob* object = instance.findObject(name);
        const int column = textToLong(name);
        if (!object && column > 0) object = findColumnObject(instance, column);
        if (object) objects_.push_back(object);
    }
}

bool RepeatedValues::isSame(const RVGob& gob, std::int32_t row) {
    if (gob.kind() == RVGobKind::Column) {
        const RVTableBlock& table = *instance_.table;
        const RVRowRecord *record = table.row(row), *above = table.row(row - 1);
        const int column = gob.tableColumn();
        return record && above &&
               valueKey(table.rows().value(*record, column)) == valueKey(table.rows().value(*above, column));
    }
    if (gob.kind() != RVGobKind::Compute) return true;
    auto text = [&](std::int32_t of) {
        std::u16string shown;
        const AtRow at(instance_, of);
        rvComputeFormatText(shown, instance_, static_cast<const RVComputeGob&>(gob));
        return shown;
    };
    const std::u16string above = text(row - 1);
    return rvCompareStringLocale(above, text(row)) == 0;
}

void RepeatedValues::rvSuppressRepeatingValues(std::int32_t row, bool repeats) {
    for (RVGob* gob : objects_) {
        repeats = repeats && isSame(*gob, row);
        gob->suppressed = repeats;
    }
}

void RepeatedValues::markOnPage(std::int32_t row, std::int32_t firstRow) {
    if (isEmpty()) return;
    rvSuppressRepeatingValues(row, row > firstRow && instance_.groupBreaks.firstLevelThatBreaks(row) < 0);
}

}  // namespace rowvane
