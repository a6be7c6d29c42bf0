#pragma once

#include <memory>
#include <vector>

#include "core/attributes/attribute_table.h"
#include "core/object.h"
#include "objects/tree_state.h"

namespace rowvane {

// How the groups of a report look as a tree: lines, icons, indent, how far it opens, and what is open now.
class RVTree : public RVObject {
 public:
    struct Level {
        RVAttribute expandedIcon, collapsedIcon;
        RVAttribute expandedTransparentColor, collapsedTransparentColor;
    };

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    std::int32_t type = 0;  // 1: the rows are leaves of their own
    bool connectLines = false, leafConnectLines = false, nodeIcons = false;
    std::int32_t indent = 0;
    std::int32_t expandToLevel = 0;  // less 1: deeper nodes start collapsed
    std::int32_t iconAlignment = 0;
    bool selectsByMouse = false, rightToLeft = false;
    std::vector<Level> levels;  // from the outermost

    RVTreeState state;
};

// Of the statement, and of the levels inside it.
const AttributeTable& treeAttributes();
const AttributeTable& levelAttributes();
// Reads "tree(…)" behind its parenthesis.
bool readTree(RVSyntaxContext&);

}  // namespace rowvane
