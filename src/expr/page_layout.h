#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rowvane {

class RVInstance;

// The page numbers that expressions can read. The code that lays out, draws or writes a report provides them
// for its medium (screen, preview, paper or web pages) as long as it runs: see PagesScope. Pages are numbered
// from 1.
class RVPageLayout {
 public:
    virtual ~RVPageLayout() = default;

    // Page numbers that begin again after groups which request it, and page numbers of the whole report.
    virtual int page(int /*row*/) const { return 1; }
    virtual int absolutePage(int row) const { return page(row); }
    virtual int pageCount(int /*row*/) const { return 1; }
    // For reports that are wider than the paper.
    virtual int pageAcross() const { return 1; }
    virtual int pageCountAcross() const { return 1; }
    // The height of the detail area of a row in report units, if it differs from the height of the band.
    virtual std::optional<std::int32_t> rowHeight(int /*row*/) const { return std::nullopt; }
    // Placeholders for the page number and the number of pages, in a file format whose reader inserts them.
    virtual std::u16string_view pageMark() const { return {}; }
    virtual std::u16string_view pageCountMark() const { return {}; }
};

// Provides page numbers for the expressions of a report during its lifetime.
class PagesScope {
 public:
    PagesScope(RVInstance&, const RVPageLayout&);
    ~PagesScope();
    PagesScope(const PagesScope&) = delete;
    PagesScope& operator=(const PagesScope&) = delete;

 private:
    RVInstance& instance_;
    const RVPageLayout* const before_;
};
// Treats the whole report as one page, for example while rows are sorted and can't be laid out.
const RVPageLayout& onePage();

// The pages that the control shows, which are used when there is no PagesScope. Updates the layout first, and
// thereby the groups and the visible rows. Returns null if there are no pages. Implemented in control/.
const RVPageLayout* shownPages(RVInstance&);
const RVPageLayout& currentPages(const RVInstance&);
// Updates the first and the last visible row, also if there are no pages. Implemented in control/.
void findShownRows(const RVInstance&);

class RVExprNode;
// Returns the placeholder for PAGE or PAGECOUNT in the file that is being written; empty if it has none.
std::u16string_view rvExprPageMark(const RVExprNode&, const RVInstance&);

// Pages with a fixed number of rows, as on web pages.
class RowsPerPage : public RVPageLayout {
 public:
    // 0 puts all rows on one page.
    RowsPerPage(const RVInstance& instance, int rowsPerPage)
        : instance_(instance), rowsPerPage_(rowsPerPage) {}

    int page(int row) const override;
    int pageCount(int row) const override;

 private:
    int rowsOnPage() const;

    const RVInstance& instance_;
    int rowsPerPage_;
};

}  // namespace rowvane
