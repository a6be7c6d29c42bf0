#include "data/row_events.h"

#include <algorithm>
#include <utility>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/program_call.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "data/exchange/sharing.h"

namespace rowvane {

namespace {

enum class Changed : bool { Data, Criteria };

Changed whatIsShown(const RVInstance& instance) {
    return instance.queryMode ? Changed::Criteria : Changed::Data;
}

constexpr int everyRow = -1;

void enterIntoLog(RVInstance& member, int row) {
    if (row == everyRow)
        member.table->log.everythingChanged();
    else
        member.table->log.itemChanged(row);
}

// Calls work(member) for every control that shows what has changed, an item on one row or more. Its view may
// let the owner end any of them.
template <typename Work>
void forAllMembers(RVInstance& instance, Changed changed, int row, Work work) {
    if (!instance.table->sharePrimary && instance.table->sharers.empty()) {
        enterIntoLog(instance, row);
        if (changed == whatIsShown(instance)) work(instance);
        return;
    }
    forAllThatShow(instance, [&](RVInstance& member) {
        enterIntoLog(member, row);
        // Each control has criteria of its own.
        if (changed == whatIsShown(member) && (changed == Changed::Data || member.id == instance.id))
            work(member);
    });
    stopIfEnded(instance);
}

void showItem(RVInstance& member, int row, int column) {
    const RVTableBlock& table = *member.table;
    if (column == table.currentColumn && row == currentDataRow(member)) rvCurrentEditReload(member);
    tellViews(member, [&](ControlView& view) { view.itemChanged(row, column); });
}

// Group starts keep to their rows.
void insertIntoGroups(RVInstance& instance, int row, int count) {
    for (GroupBreaks::Start& start : instance.groupBreaks.starts)
        if (start.row >= row && start.row > 0) start.row += count;
}

// Leaves no starts when a group went as a whole, or when the order of groups depends on their rows.
void removeFromGroups(RVInstance& instance, int row, int count) {
    std::vector<GroupBreaks::Start>& starts = instance.groupBreaks.starts;
    for (GroupBreaks::Start& start : starts)
        if (start.row > row) start.row = std::max(start.row - count, row);
    auto sorts = [](auto& group) { return !group->sort.empty(); };
    auto sameRow = [](auto& a, auto& b) { return a.row == b.row; };
    if (std::any_of(instance.groups.begin(), instance.groups.end(), sorts) ||
        std::adjacent_find(starts.begin(), starts.end(), sameRow) != starts.end() ||
        (!starts.empty() && starts.back().row >= instance.table->rowCount()))
        starts.clear();
}

// True when there were none.
bool findMissingGroups(RVInstance& instance) {
    if (instance.groups.empty() || !instance.groupBreaks.starts.empty()) return false;
    rvGroupsRecalc(instance);
    return true;
}

}  // namespace

void itemChanged(RVInstance& instance, int row, int column) {
    forAllMembers(instance, Changed::Data, row, [&](RVInstance& member) { showItem(member, row, column); });
}

void criterionChanged(RVInstance& instance, int row, int column) {
    forAllMembers(instance, Changed::Criteria, row,
                  [&](RVInstance& member) { showItem(member, row, column); });
}

void rowArrived(RVInstance& instance) {
    if (!instance.table->sharePrimary && instance.table->sharers.empty()) return rvGroupLastRow(instance);
    forAllThatShow(instance, rvGroupLastRow);
}

// All controls are up to date, with their cells where they belong, before the first owner hears of it: it may
// change the rows again.

void rowsInserted(RVInstance& instance, int row, int count) {
    const Changed shown = whatIsShown(instance);
    forAllMembers(instance, shown, everyRow, [&](RVInstance& member) {
        ++member.table->rowMoves;
        insertIntoGroups(member, row, count);
    });
    forAllMembers(instance, shown, everyRow, [&](RVInstance& member) {
        findMissingGroups(member);
        tellViews(member, [&](ControlView& view) { view.rowsInserted(row, count); });
        followCurrentRow(member, row);
    });
    forAllMembers(instance, shown, everyRow, [](RVInstance& member) {
        if (member.table->currentRow < 0)
            rvSetEditCell(member, 0);
        else
            tellCurrentRow(member);
    });
}

void rowsRemoved(RVInstance& instance, int row, int count, int successor) {
    const Changed shown = whatIsShown(instance);
    forAllMembers(instance, shown, everyRow, [&](RVInstance& member) {
        ++member.table->rowMoves;
        removeFromGroups(member, row, count);
        const int current = currentDataRow(member);
        if (current >= row && current < row + count) loseCurrentRow(member);
    });
    forAllMembers(instance, shown, everyRow, [&](RVInstance& member) {
        const bool otherGroups = findMissingGroups(member);
        tellViews(member, [&](ControlView& view) {
            if (otherGroups)
                view.rowsReplaced();
            else
                view.rowsRemoved(row, count);
        });
        followCurrentRow(member, successor);
    });
    forAllMembers(instance, shown, everyRow, tellCurrentRow);
}

void rowsReplaced(RVInstance& instance, CurrentRow current) {
    const Changed shown = whatIsShown(instance);
    forAllMembers(instance, shown, everyRow, [&](RVInstance& member) {
        RVTableBlock& table = *member.table;
        ++table.rowMoves;
        // Other rows may have the ids of those before.
        if (std::exchange(table.rowsGeneration, table.data().generation()) != table.data().generation()) {
            table.rowHeights.clear();
            member.selectedRows.clear();
        }
        // Whoever replaced the rows has looked after its own groups.
        if (&member != &instance) rvGroupsRecalc(member);
        tellViews(member, [](ControlView& view) { view.rowsReplaced(); });
        followCurrentRow(member, currentDataRow(member));
    });
    forAllMembers(instance, shown, everyRow, [&](RVInstance& member) {
        const bool isGone = member.table->currentRow < 0;
        // Nobody is told that there are none: others may be on their way.
        if (isGone && member.table->toldCell.row >= 0) renumberCurrentRow(member, -1);
        const bool stays = &member == &instance ? current == CurrentRow::Stays : !isGone;
        if (stays || !rvSetEditCell(member, 0)) tellCurrentRow(member);
    });
}

void marksChanged(RVInstance& instance) {
    forAllMembers(instance, Changed::Data, everyRow, [](RVInstance& member) {
        tellViews(member, [](ControlView& view) { view.rowsReplaced(); });
    });
}

}  // namespace rowvane
