#pragma once

#include <cstdint>
#include <optional>

#include "core/types.h"
#include "expr/page_layout.h"

namespace rowvane {

// The rows of a page, from `first` up to, but not including `end`.
struct RowsOnPage {
    std::int32_t first = 0, end = 0;
};
RowsOnPage allRowsOf(const RVInstance&);

// Prepares the rows for a page: retrieves all that are still missing, and updates groups and row heights. If
// the rows can't be retrieved, the `ReportJob` fails. During a retrieve, the page only has the rows that have
// already arrived.
void completeRows(RVInstance&);

// Prepares the control for writing a page as markup or text, and restores its state at the end. Meanwhile,
// lengths are those of a screen at 100%, and page numbers in expressions refer to the page that is written.
// Expressions can call functions of the host program, which may destroy the control.
class PageScope {
 public:
    // Puts all rows on one page.
    explicit PageScope(RVInstance& instance) : PageScope(instance, allRowsOf(instance), 0) {}
    // For one of several pages, which have `linesOnPage` lines of rows each.
    PageScope(RVInstance&, RowsOnPage, std::int32_t linesOnPage);
    ~PageScope();
    PageScope(const PageScope&) = delete;
    PageScope& operator=(const PageScope&) = delete;

 private:
    struct State {
        const RVPageLayout* pages;
        std::optional<std::int32_t> rowHeight;
        std::int32_t zoom;
        bool preview, scalesForDevice;
        std::int32_t firstVisibleRow, lastVisibleRow;
    };
    static State stateOf(const RVInstance&);
    static void set(RVInstance&, const State&);

    const std::uint32_t id_;
    const State before_;
    const RowsPerPage pages_;
};

}  // namespace rowvane
