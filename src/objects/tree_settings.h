#pragma once

#include <memory>
#include <vector>

#include "core/attributes/attribute_table.h"
#include "core/object.h"
#include "objects/tree_state.h"

namespace rowvane {

// The tree of a report, whose nodes are its groups: the style of the nodes, and which of them are expanded.
class RVTree : public RVObject {
 public:
    struct Level {
        RVAttribute expandedIcon, collapsedIcon;
        RVAttribute expandedTransparentColor, collapsedTransparentColor;
    };

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    std::int32_t type = 0;  // 1: the groups are nodes, and the rows are their leaves
    bool connectLines = false, leafConnectLines = false, nodeIcons = false;
    std::int32_t indent = 0;
    // Number of levels that are initially expanded, one less than the attribute.
    std::int32_t expandToLevel = 0;
    std::int32_t iconAlignment = 0;
    bool selectsByMouse = false, rightToLeft = false;
    std::vector<Level> levels;  // from the outermost

    RVTreeState state;
};

// The attributes of the tree statement, and of each level in it.
const AttributeTable& treeAttributes();
const AttributeTable& levelAttributes();
// Reads a tree statement, after its opening parenthesis.
bool readTree(RVSyntaxContext&);

}  // namespace rowvane
