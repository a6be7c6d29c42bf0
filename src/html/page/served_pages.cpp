#include "html/page/served_pages.h"

#include <utility>

#include "core/instance.h"
#include "html/page/row_context.h"

namespace rowvane {

ServedPages::Page& ServedPages::addPage(std::uint64_t number) {
    pagesInTurn.push_back(number);
    const auto areTooMany = [&] {
        return pagesInTurn.size() > mostPages || (newRowCount > mostNewRows && pagesInTurn.size() > 1);
    };
    while (!isInUse && areTooMany()) {
        const auto oldest = pages.find(pagesInTurn.front());
        const Page& page = oldest->second;
        newRowCount -= page.usedRows.size() + (page.newRows.use_count() == 1 ? page.newRows->size() : 0);
        pages.erase(oldest);
        pagesInTurn.pop_front();
        hasForgotten = true;
    }
    return pages[number];
}

void ServedPages::setNewRows(NewRows rows) {
    Page& page = pages[pagesInTurn.back()];
    if (pagesInTurn.size() > 1) page.newRows = pages[pagesInTurn.end()[-2]].newRows;
    if (page.newRows && *page.newRows == rows) return;
    newRowCount += rows.size();
    page.newRows = std::make_shared<NewRows>(std::move(rows));
}

// Pages that share their new rows are adjacent, so each row is only processed once.
template <typename Work>
static void forEachNewRow(ServedPages& served, Work work) {
    const ServedPages::NewRows* previous = nullptr;
    for (const std::uint64_t number : served.pagesInTurn) {
        ServedPages::Page& page = served.pages[number];
        for (auto& [place, row] : page.usedRows) work(row);
        if (!page.newRows || page.newRows.get() == previous) continue;
        for (auto& [place, row] : *page.newRows) work(row);
        previous = page.newRows.get();
    }
}

void ServedPages::keepTo(std::uint64_t generation) {
    if (std::exchange(rowsGeneration, generation) == generation) return;
    rowsNumber = newPageNumber();
    for (auto& [number, page] : pages) page.rows.reset();
    forEachNewRow(*this, [](NewRow& row) { row.id = 0; });
}

void ServedPages::markStored(const std::unordered_set<std::uint32_t>& ids) {
    if (ids.empty()) return;
    forEachNewRow(*this, [&](NewRow& row) { row.isStored = row.isStored || ids.contains(row.id); });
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
