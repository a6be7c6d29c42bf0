#pragma once

#include "core/types.h"
#include "expr/page_layout.h"

namespace rowvane {

// The rows of a page, the end not included.
struct RowsOnPage {
    std::int32_t first = 0, end = 0;
};
RowsOnPage allRowsOf(const RVInstance&);

// Before a page is written: brings the rows that are still to come, with their groups and heights. When
// they can't come, the job fails. Who asks while rows come gets those that are there.
void completeRows(RVInstance&);

// While a report is written as a text page, lengths are those of an unzoomed screen, and what expressions ask
// for the page goes by its rows. Expressions may call functions of the host, which may destroy the control.
class PageScope {
 public:
    // Everything on one page.
    explicit PageScope(RVInstance& instance) : PageScope(instance, allRowsOf(instance), 0) {}
    // One of several, each with so many lines of rows.
    PageScope(RVInstance&, RowsOnPage, std::int32_t linesOnPage);
    ~PageScope();
    PageScope(const PageScope&) = delete;
    PageScope& operator=(const PageScope&) = delete;

 private:
    struct State {
        const RVPageLayout* pages;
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
