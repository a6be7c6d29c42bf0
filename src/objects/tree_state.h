#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "core/rows/row_log.h"

namespace rowvane {

class RVInstance;

// Which nodes of a tree are expanded and which one is selected. Groups are nodes, named by any of their rows
// and their level, and so are rows, at the level behind the last group. Rows and levels count from 0.
//
// Only what differs from the state at the start is kept. It follows its rows when others come or go or
// groups start elsewhere: all parts of a group stay as it was. When rows are put into another order, it
// starts again.
class RVTreeState {
 public:
    struct Node {
        std::int32_t level = 0, row = 0;  // its first row
        auto operator<=>(const Node&) const = default;
    };

    // Null where there is no such node.
    std::optional<Node> node(const RVInstance&, std::int32_t row, std::int32_t level) const;
    // Rows have nothing below them: they always count as expanded. False where there is no such node.
    bool isExpanded(const RVInstance&, std::int32_t row, std::int32_t level);

    // This row, or the nearest in a direction (1 or -1) that no collapsed node hides. -1 or the number of
    // rows when there is none.
    std::int32_t shownRow(const RVInstance&, std::int32_t row, int direction);

    // False where there is no such group.
    bool setExpanded(const RVInstance&, std::int32_t row, std::int32_t level, bool);
    bool setBranchExpanded(const RVInstance&, std::int32_t row, std::int32_t level,
                           bool);  // and all below it
    bool setLevelExpanded(const RVInstance&, std::int32_t level, bool);
    void setAllExpanded(const RVInstance&, bool);

    std::optional<Node> selected(const RVInstance&);
    void select(const RVInstance&, std::optional<Node>);

    // The neighbours among the nodes that aren't hidden below a collapsed one.
    std::optional<Node> nextVisible(const RVInstance&, Node);
    std::optional<Node> previousVisible(const RVInstance&, Node);

 private:
    void follow(const RVInstance&);
    template <typename PlaceOf>
    void followGroups(const RVInstance&, PlaceOf);  // placeOf(row before): where it is now
    void rememberRows(const RVInstance&);           // before a change
    bool levelIsExpanded(const RVInstance&, std::int32_t level) const;

    std::map<Node, std::int32_t>
        switched_;              // groups that aren't as their level says, with the row behind them
    std::vector<bool> levels_;  // expanded or not; empty: as the definition says
    std::optional<Node> selected_;

    std::vector<std::uint32_t> rowIds_;  // of the rows for which all this is right
    std::uint32_t rowMoves_ = 0;
    std::uint64_t generation_ = 0;
    RowLog::Moment groupsFound_;  // of the groups in switched_
};

}  // namespace rowvane
