#include "layout/layout_engine.h"

#include <algorithm>

#include "core/attributes/units.h"
#include "core/instance_registry.h"
#include "core/rows/table_block.h"
#include "expr/depends.h"
#include "layout/label_sheet.h"
#include "layout/rich_text_layout.h"
#include "objects/tree_settings.h"
#include "platform/settings.h"

namespace rowvane {

RVLayoutEngine::RVLayoutEngine(RVInstance& instance, const LayoutRequest& request, RVLayout& result)
    : instance_(instance),
      rowMoves_(instance.table ? instance.table->rowMoves : 0),
      request_(request),
      result_(result),
      context_(instance, request.fonts),
      objects_(instance, context_) {
    isLabels_ = instance.style == RVPresentationStyle::Label;
    isRichText_ = instance.style == RVPresentationStyle::RichText;
    rowsPerLine_ = isLabels_ ? labelsOnSheet(instance) : std::max(instance.rowsPerDetail, 1);
    rowHeight_ = isLabels_ ? labelSheetHeight(instance)
                           : std::max(rvUnitsToPixelsY(instance, instance.detail->height), 0);
    isTree_ = !isLabels_ && instance.tree && instance.tree->type == 1;
    rowsVary_ = !isLabels_ && (isRichText_ || instance.detail->heightAutosize ||
                               (instance.table && !instance.table->rowHeights.empty()));

    if (canReuseHeights()) previous_ = request.previous;
    result_.instance_ = &instance;
    result_.scaleGeneration_ = instance.scaleGeneration;
    result_.rowsPerLine_ = rowsPerLine_;
    result_.rowCount_ = instance.table ? instance.table->rowCount() : 0;
    if (request.medium == LayoutRequest::Medium::Pages)
        result_.columns_ = std::max(instance.print.columns, 1);
}

bool RVLayoutEngine::run() {
    // Measured texts may ask for their row and its page.
    struct Restore {
        std::uint32_t id;
        const RVPageLayout* pages;
        ~Restore() {
            // A nested report that is retrieved may ask the user, and much can happen then.
            RVInstance* instance = findInstance(id);
            if (!instance) return;
            instance->evaluation.pages = pages;
        }
    } restore{instance_.id, instance_.evaluation.pages};
    instance_.evaluation.pages = &result_;

    objects_.beginAt({});
    placeFrame();
    breaksPages_ = needsPageBreaks();
    y_ = std::clamp(request_.begin, 0, std::max(result_.pageHeight(), 0));
    // Each sheet of labels is a page; without sheets the paper is as long as so many rows.
    if (isLabels_ && breaksPages_) rowHeight_ = result_.pageHeight();

    cutsRows_ = breaksPages_ && rowsVary_ &&
                std::any_of(instance_.detail->objects().begin(), instance_.detail->objects().end(),
                            [](auto& gob) { return gob->kind() == RVGobKind::Report; });

    static const GroupBreaks noBreaks;
    const GroupBreaks& breaks = levels() > 0 ? instance_.groupBreaks : noBreaks;
    Group group{.firstRow = 0, .endRow = 0, .startLevel = 0, .endLevel = 0};
    for (auto next = breaks.from(1); group.firstRow < result_.rowCount_; group.firstRow = group.endRow) {
        bool isLast = next == breaks.starts.end() || next->row >= result_.rowCount_;
        group.endRow = isLast ? result_.rowCount_ : next->row;
        group.endLevel = isLast ? 0 : std::clamp(next->level, 0, levels());
        findCollapsedLevel(group);
        placeGroup(group);
        if (rowsHaveMoved()) return false;
        group.startLevel = group.endLevel;
        if (!isLast) ++next;
    }
    result_.finished_ = !rowsHaveMoved();
    return result_.finished_;
}

// The bands of the page from the top down, each header a pixel below the one before it; the footer at the
// lower edge unless the headers need its place; the rest is for rows.
void RVLayoutEngine::placeFrame() {
    PageFrame& frame = result_.frame_;
    const bool hasPages = request_.medium == LayoutRequest::Medium::Pages;
    if (isRichText_)
        beginRichText(instance_, {request_.width, hasPages ? request_.height : 0, request_.fonts});
    std::int32_t height = std::max(request_.height, 0);
    std::int32_t y = 0;
    for (auto& header : instance_.headers) {
        frame.headers.push_back({y, currentHeight(*header, 0)});
        constexpr std::int32_t most = 1 << 28;
        y = std::min(frame.headers.back().bottom() + 1, most);
    }
    frame.footer.height = currentHeight(*instance_.footer, std::max(result_.rowCount_ - 1, 0));
    frame.footer.top = std::max(y, height - frame.footer.height);

    frame.rows = {y, height};
    if (height > y)
        frame.rows.height -= y;
    else if (request_.medium == LayoutRequest::Medium::Pages && height > 0)
        frame.rows.top = 0;  // headers as high as the page: rows are printed over them rather than nowhere
    if (frame.rows.height > frame.footer.height) frame.rows.height -= frame.footer.height;
    if (isRichText_)
        beginRichText(instance_, {request_.width, hasPages ? frame.rows.height : 0, request_.fonts});
    // Whole rows only, where all are equal.
    if (levels() == 0 && !rowsVary_ && rowHeight_ > 0 && rowHeight_ < frame.rows.height)
        frame.rows.height -= frame.rows.height % rowHeight_;
}

bool RVLayoutEngine::needsPageBreaks() const {
    if (result_.pageHeight() <= 0) return false;
    if (request_.medium == LayoutRequest::Medium::Pages) return true;
    if (levels() == 0) return false;
    auto all = [&](auto holds) {
        return std::all_of(instance_.groups.begin(), instance_.groups.end(), holds);
    };
    if (!all([](auto& group) { return !group->newPage; })) return true;
    // A window with groups scrolls by pages, each with the headers of its groups, unless nothing would show
    // it.
    return !instance_.hideGrayLine ||
           (!instance_.tree && !all([](auto& group) { return group->suppressHeader; }));
}

// In a tree whose nodes are the groups, a collapsed one hides the headers below its own and the rows.
void RVLayoutEngine::findCollapsedLevel(const Group& group) {
    nodes_.resize(static_cast<std::size_t>(levels()), 0);
    std::fill(nodes_.begin() + group.startLevel, nodes_.end(), group.firstRow);
    collapsedLevel_ = levels();
    if (!isTree_) return;
    for (std::int32_t level = levels() - 1; level >= 0; --level)
        if (!instance_.root->isNodeExpanded(nodes_[static_cast<std::size_t>(level)], level))
            collapsedLevel_ = level;
}

void RVLayoutEngine::placeGroup(const Group& group) {
    for (std::int32_t row = group.firstRow; row < group.endRow;) {
        std::int32_t lineEnd = std::min(row + rowsPerLine_, group.endRow);
        bool startsGroup = row == group.firstRow;
        bool endsGroup = lineEnd == group.endRow;
        std::int32_t startLevel = startsGroup ? group.startLevel : levels();

        std::int64_t headers = measureHeaders(row, startLevel, breaksPages_ && pageY() == 0);
        if (rowsHaveMoved()) return;
        const LayoutLine line{.firstRow = row, .rowCount = lineEnd - row};
        measureAt(pageY() + headers);
        std::int32_t height = lineHeight(line);
        if (rowsHaveMoved()) return;
        measureAt(pageY() + headers + height);
        std::int64_t trailers = endsGroup ? measureTrailers(group) : 0;

        if (breaksPages_ && pageY() > 0) {
            auto anyStarts = [&](bool RVGroup::*wish) {
                return std::any_of(instance_.groups.begin() + startLevel, instance_.groups.begin() + levels(),
                                   [&](auto& started) { return started.get()->*wish; });
            };
            const std::int64_t space = result_.pageHeight() - pageY() - headers - trailers;
            if ((height > space && !goesOnHere(line, headers, space)) || anyStarts(&RVGroup::newPage)) {
                headers = measureHeaders(row, startLevel, true);
                startPage(anyStarts(&RVGroup::resetPageCount), headers + height + trailers);
                if (rowsHaveMoved()) return;
                if (cutsRows_ || context_.goesOverPages(height)) {
                    measureAt(pageY() + headers);
                    height = lineHeight(line);
                }
            }
        }

        for (const Band& header : headers_) add(*header.band, row, header.height);
        std::int32_t lines = 1;
        if ((!rowsVary_ || rowsAreHidden()) && !endsGroup) {
            // All further lines that fit here at once, but not the last one, which the trailers follow.
            std::int32_t further = (group.endRow - lineEnd - 1) / rowsPerLine_;
            std::int64_t space =
                breaksPages_ && height > 0 ? (result_.pageHeight() - pageY()) / height - 1 : further;
            lines += static_cast<std::int32_t>(std::clamp<std::int64_t>(space, 0, further));
        }
        addLines(row, lines, height);
        if (endsGroup)
            for (const Band& trailer : trailers_) add(*trailer.band, group.endRow - 1, trailer.height);
        row = endsGroup ? lineEnd : row + lines * rowsPerLine_;
    }
}

// Nested reports that don't fit begin a page, unless people want no gaps: then such a row starts where it is,
// if the rest of it has room there.
bool RVLayoutEngine::goesOnHere(const LayoutLine& line, std::int64_t headers, std::int64_t space) {
    if (!cutsRows_ || !environmentSwitch("QF_NoPageBreakForNestedReport")) return false;
    measureAt(pageY() + headers);
    return std::ranges::all_of(objects_.place(*instance_.detail, line), [=](const PlacedObject& object) {
        const bool isReport = object.gob->kind() == RVGobKind::Report;
        return isReport ? object.rect.top < space : object.rect.bottom <= space;
    });
}

// Tells where the next band begins, which its nested reports go by.
void RVLayoutEngine::measureAt(std::int64_t pageY) {
    const bool hasPages = request_.medium == LayoutRequest::Medium::Pages && breaksPages_;
    objects_.beginAt({.height = hasPages ? result_.pageHeight() : 0, .y = pageY});
    if (hasPages && instance_.printRun.active && !instance_.parent)
        context_.cutTextsAtPages(result_.pageHeight(), static_cast<int>(pageY));
}

std::int32_t RVLayoutEngine::lineHeight(const LayoutLine& line) {
    if (rowsAreHidden()) return 0;
    if (isRichText_) {
        // A window shows the document of one row.
        const bool isWindow = request_.medium == LayoutRequest::Medium::Window && !instance_.scalesForDevice;
        if (isWindow && line.firstRow != std::max(instance_.table->currentRow, 0)) return 0;
        const std::int32_t height = richTextHeight(instance_, *instance_.detail, line.firstRow);
        return isWindow ? std::max(height, result_.pageHeight()) : height;
    }
    if (!rowsVary_) return rowHeight_;
    auto own = instance_.table->rowHeights.find(instance_.table->row(line.firstRow)->id);
    if (own != instance_.table->rowHeights.end())
        return std::max(rvUnitsToPixelsY(instance_, own->second), 0);
    if (!instance_.detail->heightAutosize) return rowHeight_;
    if (previous_) {
        const ChangedRows& changed = request_.changed;
        if (line.firstRow < changed.first) return measuredBefore(line.firstRow);
        if (line.firstRow >= changed.first + changed.now)
            return measuredBefore(line.firstRow - changed.now + changed.before);
    }
    return objects_.bandHeight(*instance_.detail, line);
}

// Whether the rows that didn't change are as high as before: nothing that decides a height may look at other
// rows, the page or the time.
bool RVLayoutEngine::canReuseHeights() const {
    const RVLayout* previous = request_.previous;
    if (!previous || !instance_.table || !instance_.detail->heightAutosize) return false;
    if (isLabels_ || isTree_ || rowsPerLine_ > 1 || previous->rowsPerLine_ > 1) return false;
    if (previous->scaleGeneration_ != instance_.scaleGeneration) return false;
    auto [first, before, now] = request_.changed;
    if (first < 0 || before < 0 || first > previous->rowCount_ - before ||
        instance_.table->rowCount() != previous->rowCount_ - before + now)
        return false;
    RVDependencies& dependencies = rvDependencies(instance_);
    if (dependencies.selection) return false;
    auto readsInDetail = [&](const RVDependencies::Readers& readers, bool everyReader) {
        return std::any_of(readers.begin(), readers.end(), [&](const RVDependencies::Reader& reader) {
            return (everyReader || reader.everyRow) && reader.object->band == instance_.detail.get();
        });
    };
    for (auto* readers :
         {&dependencies.rows, &dependencies.page, &dependencies.time, &dependencies.currentRow})
        if (readsInDetail(*readers, true)) return false;
    for (int column = 1; column <= instance_.table->columnCount(); ++column)
        if (readsInDetail(dependencies.ofColumn(column), false)) return false;
    return true;
}

// Rows are asked for in their order, so that the next one is found from the last.
std::int32_t RVLayoutEngine::measuredBefore(std::int32_t row) {
    auto isBehind = [&] {
        return previous_->strips_[previousRun_].kind != RVBandKind::Detail ||
               previous_->runEnd(previousRun_) <= row;
    };
    while (isBehind()) ++previousRun_;
    return previous_->strips_[previousRun_].height;
}

// Of a band that is on every page, which also remembers it.
std::int32_t RVLayoutEngine::currentHeight(RVBand& band, std::int32_t row) {
    std::int32_t height = bandHeight(band, row);
    band.currentHeight = band.heightAutosize ? rvPixelsToUnitsY(instance_, height) : band.height;
    return height;
}

std::int32_t RVLayoutEngine::bandHeight(const RVBand& band, std::int32_t row) {
    if (isLabels_) return 0;
    if (isRichText_) return richTextHeight(instance_, band, row);
    return band.heightAutosize ? objects_.bandHeight(band, {.firstRow = row})
                               : std::max(rvUnitsToPixelsY(instance_, band.height), 0);
}

// The group headers above a line. At the top of a page those of all levels are shown again, except where a
// group keeps its header for its first row.
std::int64_t RVLayoutEngine::measureHeaders(std::int32_t row, std::int32_t startLevel, bool pageStarts) {
    headers_.clear();
    std::int64_t sum = 0;
    std::int32_t end = std::min(collapsedLevel_ + 1, levels());
    for (std::int32_t level = pageStarts && !isTree_ ? 0 : startLevel; level < end; ++level) {
        const RVGroup& group = *instance_.groups[static_cast<std::size_t>(level)];
        if (!group.header || (level < startLevel && group.suppressHeader)) continue;
        headers_.push_back({group.header.get(), bandHeight(*group.header, row)});
        sum += headers_.back().height;
    }
    return sum;
}

// The trailers of the groups that end, from the innermost, and behind the last row the summary.
std::int64_t RVLayoutEngine::measureTrailers(const Group& group) {
    trailers_.clear();
    std::int64_t sum = 0;
    auto append = [&](const RVBand* band) {
        if (!band) return;
        trailers_.push_back({band, bandHeight(*band, group.endRow - 1)});
        sum += trailers_.back().height;
    };
    for (std::int32_t level = std::min(collapsedLevel_, levels() - 1); level >= group.endLevel; --level)
        append(instance_.groups[static_cast<std::size_t>(level)]->trailer.get());
    if (group.endRow == result_.rowCount_ && !instance_.summary->objects().empty())
        append(instance_.summary.get());
    return sum;
}

void RVLayoutEngine::add(const RVBand& band, std::int32_t row, std::int32_t height) {
    if (height <= 0) return;
    result_.strips_.push_back(
        {.top = y_, .row = row, .height = height, .level = band.groupLevel, .kind = band.kind()});
    advance(height);
}

void RVLayoutEngine::addLines(std::int32_t row, std::int32_t count, std::int32_t height) {
    const LayoutStrip* last = result_.strips_.empty() ? nullptr : &result_.strips_.back();
    bool continues = last && last->kind == RVBandKind::Detail && last->height == height &&
                     (row - last->row) % rowsPerLine_ == 0 &&
                     last->top + std::int64_t{(row - last->row) / rowsPerLine_} * height == y_;
    if (!continues) result_.strips_.push_back({.top = y_, .row = row, .height = height});
    advance(std::int64_t{count} * height);
}

// What is higher than the rest of its page goes on over the next ones.
void RVLayoutEngine::advance(std::int64_t height) {
    y_ += height;
    result_.height_ = y_;
    std::int64_t page = result_.pageHeight();
    if (breaksPages_ && pageY() > page) pageTop_ += (pageY() - 1) / page * page;
}

// The other columns of the first page begin where the first one does, if there is room.
void RVLayoutEngine::startPage(bool restartsNumber, std::int64_t needed) {
    const std::int64_t height = result_.pageHeight();
    std::int64_t taken = 0;
    do {
        pageTop_ += height;
        taken = result_.pageAt(pageTop_) < result_.columns_
                    ? std::clamp<std::int64_t>(request_.begin, 0, height)
                    : 0;
    } while (taken > 0 && needed > height - taken);
    y_ = pageTop_ + taken;
    if (restartsNumber) result_.numberRestarts_.push_back(result_.pageAt(y_));
}

RVLayout layout(RVInstance& instance, const LayoutRequest& request) {
    constexpr int mostAttempts = 10;  // an owner may add a row whenever it hears of one
    for (int attempt = 1;; ++attempt) {
        RVLayout result;
        if (RVLayoutEngine(instance, request, result).run()) return result;
        if (attempt == mostAttempts) return RVLayout();
    }
}

}  // namespace rowvane
