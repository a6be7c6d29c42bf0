#include "crosstab/crosstab_root.h"

#include "core/rows/table_block.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/header_data.h"
#include "objects/crosstab_gob.h"

namespace rowvane {

RVCrosstabRV* crosstabRoot(const RVInstance& instance) {
    return dynamic_cast<RVCrosstabRV*>(instance.root.get());
}

std::u16string headerText(const std::vector<std::u16string>& headers, int level) {
    const int last = static_cast<int>(headers.size()) - level;
    if (level < 1 || last < 0) return {};
    if (headers.size() < 3) return headers[static_cast<std::size_t>(last)];
    std::u16string joined;
    for (int i = 0; i <= last; ++i) joined += headers[static_cast<std::size_t>(i)];
    return joined;
}

RVCrosstabRV::RVCrosstabRV(RVInstance& instance) : RVReportRoot(instance) {
    if (const RVCrosstabGob* crosstab = findCrosstab(instance)) laidOutFor = listsOf(*crosstab);
    readColumns();
}

bool RVCrosstabRV::readColumns() {
    const RVCrosstabGob* crosstab = findCrosstab(instance);
    if (!crosstab) return false;
    const CrosstabLists lists = listsOf(*crosstab);
    auto lengthOf = [](std::u16string_view list) { return static_cast<int>(splitList(list).size()); };
    auto headers = headersFrom(instance.table->source.crosstabData, instance.table->columnCount(),
                               lengthOf(lists.rows), lengthOf(lists.values), lengthOf(lists.columns));
    if (headers) columns = std::move(*headers);
    return headers.has_value();
}

bool RVCrosstabRV::holdsCrosstabValue(int column, int value) const {
    return value > 0 && column > 0 && column <= std::ssize(columns) &&
           columns[static_cast<std::size_t>(column) - 1].value == value;
}

bool RVCrosstabRV::holdsCrosstabValue(int column, int value, int level, std::u16string_view header) const {
    return holdsCrosstabValue(column, value) &&
           headerText(columns[static_cast<std::size_t>(column) - 1].texts, level) == header;
}

}  // namespace rowvane
