#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rowvane {

class RVInstance;

// What expressions ask about pages. Whoever lays a report out, paints or writes it answers for the medium at
// hand (the screen, a preview, paper, web pages) for as long as that takes: see PagesScope. Pages count
// from 1.
class RVPageLayout {
 public:
    virtual ~RVPageLayout() = default;

    // Counted anew behind each group that says so, and through the whole report.
    virtual int page(int /*row*/) const { return 1; }
    virtual int absolutePage(int row) const { return page(row); }
    virtual int pageCount(int /*row*/) const { return 1; }
    // Of a report wider than the paper.
    virtual int pageAcross() const { return 1; }
    virtual int pageCountAcross() const { return 1; }
    // The height of a row's detail area in report units, where it differs from the band's.
    virtual std::optional<std::int32_t> rowHeight(int /*row*/) const { return std::nullopt; }
    // What stands in a text for the page number and the number of pages, in a file whose reader fills them
    // in.
    virtual std::u16string_view pageMark() const { return {}; }
    virtual std::u16string_view pageCountMark() const { return {}; }
};

// Expressions of a report ask these pages while it lives.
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
// Everything stands on one page: also while rows are put into order, when nothing can be laid out.
const RVPageLayout& onePage();

// At any other time they ask what the control shows. It first lays out what waits, and with that finds the
// groups and the rows that can be seen. Null without pages. Implemented in control/.
const RVPageLayout* shownPages(RVInstance&);
const RVPageLayout& currentPages(const RVInstance&);
// Finds the first and the last row that can be seen, also where there are no pages. Implemented in control/.
void findShownRows(const RVInstance&);

class RVExprNode;
// The mark that stands for the value of PAGE or PAGECOUNT in the file being written; empty where there is
// none.
std::u16string_view rvExprPageMark(const RVExprNode&, const RVInstance&);

// Pages with a fixed number of rows, as web generation makes them.
class RowsPerPage : public RVPageLayout {
 public:
    // 0 rows: all on one page.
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
