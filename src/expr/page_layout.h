#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rowvane {

class RVInstance;

// What expressions ask about pages. Whoever lays a report out answers through RVInstance::pages for the
// medium at hand: the screen, a preview, paper, web pages. Without a layout everything stands on one page.
// Pages count from 1.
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
