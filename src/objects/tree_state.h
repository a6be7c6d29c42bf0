#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "core/rows/row_log.h"

namespace rowvane {

class RVInstance;

// Stores which nodes of a tree are expanded, and which one is selected. The nodes are the groups and the
// rows. A group is identified by its level and any of its rows. The level of the rows follows that of the
// innermost group. Rows and levels are numbered from 0.
//
// Only differences from the initial state are stored. They remain correct if rows are inserted or deleted, or
// if groups begin at other rows: if a group is split, all its parts keep its state. If the rows are sorted,
// the initial state is restored.
class RVTreeState {
 public:
    struct Node {
        std::int32_t level = 0, row = 0;  // the first row of the node
        auto operator<=>(const Node&) const = default;
    };

    // Returns nothing if there is no such node.
    std::optional<Node> node(const RVInstance&, std::int32_t row, std::int32_t level) const;
    // Returns whether a node is expanded. Rows have no child nodes and are always expanded. Returns false if
    // there is no such node.
    bool isExpanded(const RVInstance&, std::int32_t row, std::int32_t level);

    // Returns this row, or the nearest one in a direction (1 or -1) that isn't hidden in a collapsed node. If
    // there is none, returns the number of rows or -1.
    std::int32_t shownRow(const RVInstance&, std::int32_t row, int direction);

    // These functions return false if there is no such group.
    bool setExpanded(const RVInstance&, std::int32_t row, std::int32_t level, bool);
    bool setBranchExpanded(const RVInstance&, std::int32_t row, std::int32_t level,
                           bool);  // and all groups in it
    bool setLevelExpanded(const RVInstance&, std::int32_t level, bool);
    void setAllExpanded(const RVInstance&, bool);

    std::optional<Node> selected(const RVInstance&);
    void select(const RVInstance&, std::optional<Node>);

    // Return the next and the previous node that isn't hidden in a collapsed one.
    std::optional<Node> nextVisible(const RVInstance&, Node);
    std::optional<Node> previousVisible(const RVInstance&, Node);

 private:
    void follow(const RVInstance&);
    template <typename PlaceOf>
    void followGroups(const RVInstance&, PlaceOf);  // placeOf returns the current position of a row
    void rememberRows(const RVInstance&);           // before a change
    bool levelIsExpanded(const RVInstance&, std::int32_t level) const;

    // The groups whose state differs from that of their level, with the number of the row after the group.
    std::map<Node, std::int32_t> switched_;
    std::vector<bool> levels_;  // whether each level is expanded; empty: as in the definition
    std::optional<Node> selected_;

    std::vector<std::uint32_t> rowIds_;  // the rows to which the stored row numbers refer
    std::uint32_t rowMoves_ = 0;
    std::uint64_t generation_ = 0;
    RowLog::Moment groupsFound_;  // the state of the rows in which the groups of switched_ were found
};

}  // namespace rowvane
