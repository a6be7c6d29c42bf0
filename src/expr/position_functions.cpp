#include <algorithm>
#include <utility>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluator.h"
#include "expr/page_layout.h"

namespace rowvane {

using Op = RVExprOpcode;

int RowsPerPage::rowsOnPage() const {
    return rowsPerPage_ * std::max(1, instance_.rowsPerDetail);
}

int RowsPerPage::page(int row) const {
    bool inside = instance_.table && row >= 0 && row < instance_.table->rowCount();
    return inside && rowsPerPage_ > 0 ? row / rowsOnPage() + 1 : 1;
}

int RowsPerPage::pageCount(int) const {
    int rows = instance_.table ? instance_.table->rowCount() : 0;
    return rows > 0 && rowsPerPage_ > 0 ? (rows - 1) / rowsOnPage() + 1 : 1;
}

PagesScope::PagesScope(RVInstance& instance, const RVPageLayout& pages)
    : instance_(instance), before_(std::exchange(instance.evaluation.pages, &pages)) {}

PagesScope::~PagesScope() {
    instance_.evaluation.pages = before_;
}

const RVPageLayout& onePage() {
    static const RVPageLayout only;
    return only;
}

const RVPageLayout& currentPages(const RVInstance& instance) {
    const RVPageLayout* pages = instance.evaluation.pages;
    if (!pages) pages = shownPages(const_cast<RVInstance&>(instance));
    return pages ? *pages : onePage();
}

double positionFunction(const RVExprNode& node, const RVExprEvalContext& context) {
    const RVInstance& instance = context.instance;
    if (node.opcode == Op::CurrentRow)
        return context.table && context.table->currentRow >= 0 ? context.table->currentRow + 1 : nullNumber;
    if (node.opcode == Op::GetRow) return context.row - context.firstRow + 1 + node.rowOffset;
    if (node.opcode == Op::RowCount) return context.table ? context.table->rowCount() : 0;

    const RVPageLayout& pages = currentPages(instance);
    switch (node.opcode) {
        case Op::Page:
            return std::clamp(pages.page(context.row), 1, std::max(1, pages.pageCount(context.row)));
        case Op::PageAbs:
            return pages.absolutePage(context.row);
        case Op::PageCount:
            return pages.pageCount(context.row);
        case Op::PageAcross:
            return pages.pageAcross();
        case Op::PageCountAcross:
            return pages.pageCountAcross();
        case Op::RowHeight:
            return context.record(0)
                       ? pages.rowHeight(context.row)
                             .value_or(instance.evaluation.rowHeight.value_or(instance.detail->height))
                       : nullNumber;
        default:
            return nullNumber;
    }
}

}  // namespace rowvane
