#include "html/page/served_pages.h"

#include <utility>

#include "core/instance.h"
#include "html/page/row_context.h"

namespace rowvane {

ServedPages::Page& ServedPages::addPage(std::uint64_t number) {
    pagesInTurn.push_back(number);
    while (pagesInTurn.size() > mostPages || (newRowCount > mostNewRows && pagesInTurn.size() > 1)) {
        const auto oldest = pages.find(pagesInTurn.front());
        newRowCount -= oldest->second.newRows.size();
        pages.erase(oldest);
        pagesInTurn.pop_front();
        hasForgotten = true;
    }
    return pages[number];
}

void ServedPages::keepTo(std::uint64_t generation) {
    if (std::exchange(rowsGeneration, generation) == generation) return;
    rowsNumber = newPageNumber();
    for (auto& [number, page] : pages) {
        page.rows.reset();
        for (auto& [row, isNew] : page.newRows) isNew.id = 0;
    }
}

void ServedPages::markStored(const std::unordered_set<std::uint32_t>& ids) {
    if (ids.empty()) return;
    for (auto& [number, page] : pages)
        for (auto& [row, isNew] : page.newRows) isNew.isStored = isNew.isStored || ids.contains(isNew.id);
}

ServedPages& servedPages(RVInstance& instance) {
    if (!instance.servedPages) instance.servedPages = makeOwned<ServedPages>();
    return *instance.servedPages;
}

std::int32_t& firstRowShown(RVInstance& instance) {
    ServedPages& pages = servedPages(instance);
    return instance.queryMode ? pages.firstCriteriaRow : pages.firstRow;
}

}  // namespace rowvane
