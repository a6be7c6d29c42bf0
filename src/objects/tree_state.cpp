#include "objects/tree_state.h"

#include <algorithm>
#include <utility>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "objects/tree_settings.h"

namespace rowvane {

namespace {

std::int32_t levelOfRows(const RVInstance& instance) {
    return static_cast<std::int32_t>(instance.groups.size());
}

std::int32_t groupStart(const RVInstance& instance, std::int32_t row, std::int32_t level) {
    const GroupBreaks& groups = groupsOf(instance);
    auto start = groups.from(row + 1);
    while (start != groups.starts.begin())
        if ((--start)->level <= level) return start->row;
    return 0;
}

std::int32_t groupEnd(const RVInstance& instance, std::int32_t row, std::int32_t level) {
    const GroupBreaks& groups = groupsOf(instance);
    const auto end = groups.starts.end();
    auto next = std::find_if(groups.from(row + 1), end,
                             [&](const GroupBreaks::Start& start) { return start.level <= level; });
    return next == end ? instance.table->rowCount() : next->row;
}

// Returns the outermost level of the nodes that begin at a row.
std::int32_t outermostLevel(const RVInstance& instance, std::int32_t row) {
    const std::int32_t rows = levelOfRows(instance);
    return instance.tree->type == 1 ? groupsOf(instance).firstLevelThatBreaks(row, rows) : rows;
}

}  // namespace

std::optional<RVTreeState::Node> RVTreeState::node(const RVInstance& instance, std::int32_t row,
                                                   std::int32_t level) const {
    const std::int32_t rows = levelOfRows(instance);
    if (!instance.table || row < 0 || row >= instance.table->rowCount() || level < 0 || level > rows)
        return {};
    if (level == rows) return Node{level, row};
    if (instance.tree->type != 1) return {};
    return Node{level, groupStart(instance, row, level)};
}

bool RVTreeState::levelIsExpanded(const RVInstance& instance, std::int32_t level) const {
    const auto index = static_cast<std::size_t>(level);
    return index < levels_.size() ? levels_[index] : level < instance.tree->expandToLevel;
}

bool RVTreeState::isExpanded(const RVInstance& instance, std::int32_t row, std::int32_t level) {
    follow(instance);
    const auto group = node(instance, row, level);
    if (!group) return false;
    if (level == levelOfRows(instance)) return true;
    return levelIsExpanded(instance, level) != switched_.contains(*group);
}

std::int32_t RVTreeState::shownRow(const RVInstance& instance, std::int32_t row, int direction) {
    const std::int32_t levels = instance.tree->type == 1 ? levelOfRows(instance) : 0,
                       rows = instance.table->rowCount();
    follow(instance);
    for (std::int32_t level = 0; level < levels; ++level)
        if (switched_.empty() && !levelIsExpanded(instance, level)) return direction > 0 ? rows : -1;
    std::int32_t level = 0;
    while (row >= 0 && row < rows && level < levels) {
        if (levelIsExpanded(instance, level) !=
            switched_.contains({level, groupStart(instance, row, level)})) {
            ++level;
            continue;
        }
        row = direction > 0 ? groupEnd(instance, row, level) : groupStart(instance, row, level) - 1;
        level = 0;
    }
    return row;
}

// --- Changes

bool RVTreeState::setExpanded(const RVInstance& instance, std::int32_t row, std::int32_t level,
                              bool expanded) {
    rememberRows(instance);
    const auto group = node(instance, row, level);
    if (!group || level == levelOfRows(instance)) return false;
    if (levelIsExpanded(instance, level) == expanded)
        switched_.erase(*group);
    else
        switched_[*group] = groupEnd(instance, row, level);
    return true;
}

bool RVTreeState::setBranchExpanded(const RVInstance& instance, std::int32_t row, std::int32_t level,
                                    bool expanded) {
    if (!setExpanded(instance, row, level, expanded)) return false;
    const std::int32_t end = groupEnd(instance, row, level);
    const GroupBreaks& groups = groupsOf(instance);
    auto start = groups.from(groupStart(instance, row, level));
    for (; start != groups.starts.end() && start->row < end; ++start)
        for (std::int32_t below = std::max(start->level, level + 1); below < levelOfRows(instance); ++below)
            setExpanded(instance, start->row, below, expanded);
    return true;
}

bool RVTreeState::setLevelExpanded(const RVInstance& instance, std::int32_t level, bool expanded) {
    if (level < 0 || level >= levelOfRows(instance)) return false;
    rememberRows(instance);
    while (levels_.size() < instance.groups.size())
        levels_.push_back(levelIsExpanded(instance, static_cast<std::int32_t>(levels_.size())));
    levels_[static_cast<std::size_t>(level)] = expanded;
    std::erase_if(switched_, [&](const auto& group) { return group.first.level == level; });
    return true;
}

void RVTreeState::setAllExpanded(const RVInstance& instance, bool expanded) {
    for (std::int32_t level = 0; level < levelOfRows(instance); ++level)
        setLevelExpanded(instance, level, expanded);
}

std::optional<RVTreeState::Node> RVTreeState::selected(const RVInstance& instance) {
    follow(instance);
    return selected_;
}

void RVTreeState::select(const RVInstance& instance, std::optional<Node> selected) {
    rememberRows(instance);
    selected_ = selected;
}

// --- Next and previous nodes

std::optional<RVTreeState::Node> RVTreeState::nextVisible(const RVInstance& instance, Node from) {
    const bool isRow = from.level == levelOfRows(instance);
    if (!isRow && isExpanded(instance, from.row, from.level)) return Node{from.level + 1, from.row};
    const std::int32_t next = isRow ? from.row + 1 : groupEnd(instance, from.row, from.level);
    if (next >= instance.table->rowCount()) return {};
    return Node{outermostLevel(instance, next), next};
}

std::optional<RVTreeState::Node> RVTreeState::previousVisible(const RVInstance& instance, Node from) {
    if (from.level > outermostLevel(instance, from.row)) return Node{from.level - 1, from.row};
    if (from.row == 0) return {};
    std::int32_t level = instance.tree->type == 1 ? 0 : levelOfRows(instance);
    while (level < levelOfRows(instance) && isExpanded(instance, from.row - 1, level)) ++level;
    return node(instance, from.row - 1, level);
}

// --- Inserted and deleted rows

void RVTreeState::rememberRows(const RVInstance& instance) {
    follow(instance);
    if (!rowIds_.empty()) return;
    const RVTableBlock& table = *instance.table;
    rowMoves_ = table.rowMoves;
    generation_ = table.rows().generation();
    for (const RVRowRecord* row : table.rows().primary) rowIds_.push_back(row->id);
}

void RVTreeState::follow(const RVInstance& instance) {
    const RVTableBlock& table = *instance.table;
    if (rowIds_.empty()) return;
    if (rowMoves_ == table.rowMoves) {
        for (auto row = static_cast<std::int32_t>(rowIds_.size()); row < table.rowCount(); ++row)
            rowIds_.push_back(table.row(row)->id);  // rows that were retrieved in the meantime
        if (groupsFound_ != groupsOf(instance).found)
            followGroups(instance, [](std::int32_t row) { return row; });
        return;
    }
    const std::vector<std::uint32_t> before = std::exchange(rowIds_, {});
    auto switched = std::exchange(switched_, {});
    const auto selected = std::exchange(selected_, {});
    const auto levels = std::exchange(levels_, {});
    if (generation_ != table.rows().generation()) return;

    std::vector<std::uint32_t> known = before;
    std::ranges::sort(known);
    // For each previous row, its current position, or that of the next one that still exists.
    std::vector<std::int32_t> places;
    places.reserve(before.size() + 1);
    for (std::int32_t row = 0; row < table.rowCount(); ++row) {
        const std::uint32_t id = table.row(row)->id;
        const bool isNext = places.size() < before.size() && before[places.size()] == id;
        if (!isNext && !std::ranges::binary_search(known, id)) continue;  // a new row
        while (places.size() < before.size() && before[places.size()] != id) places.push_back(row);
        if (places.size() == before.size()) return;  // the rows are in another order
        places.push_back(row);
    }
    places.resize(before.size() + 1, table.rowCount());
    levels_ = levels;
    switched_ = std::move(switched);
    selected_ = selected;
    rememberRows(instance);
    followGroups(instance, [&](std::int32_t row) { return places[static_cast<std::size_t>(row)]; });
}

template <typename PlaceOf>
void RVTreeState::followGroups(const RVInstance& instance, PlaceOf placeOf) {
    groupsFound_ = groupsOf(instance).found;
    for (const auto& [group, end] : std::exchange(switched_, {})) {
        if (group.level >= levelOfRows(instance)) continue;
        const std::int32_t groupEndRow = std::min(placeOf(end), instance.table->rowCount());
        for (std::int32_t row = placeOf(group.row); row < groupEndRow;) {
            const Node part{group.level, groupStart(instance, row, group.level)};
            row = groupEnd(instance, row, group.level);
            switched_[part] = row;
        }
    }
    if (const auto selected = std::exchange(selected_, {});
        selected && placeOf(selected->row) < placeOf(selected->row + 1))
        selected_ = node(instance, placeOf(selected->row), selected->level);
}

}  // namespace rowvane
