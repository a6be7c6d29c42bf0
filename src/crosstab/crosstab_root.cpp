#include "crosstab/crosstab_root.h"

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

bool RVCrosstabRV::holdsCrosstabValue(int column, int value) const {
    return value > 0 && column > 0 && column <= std::ssize(columns) &&
           columns[static_cast<std::size_t>(column) - 1].value == value;
}

bool RVCrosstabRV::holdsCrosstabValue(int column, int value, int level, std::u16string_view header) const {
    return holdsCrosstabValue(column, value) &&
           headerText(columns[static_cast<std::size_t>(column) - 1].texts, level) == header;
}

}  // namespace rowvane
