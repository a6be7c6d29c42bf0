#include "control/tree_changes.h"

#include <sstream>

#include "core/definition/modify.h"
#include "core/expression.h"
#include "core/notify.h"
#include "data/arrange.h"
#include "data/editing/row_edit.h"
#include "data/row_events.h"
#include "layout/control_setup.h"
#include "objects/tree_settings.h"
#include "paint/tree_nodes.h"
#include "rowvane/codes.h"
#include "tests/layout/report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// Creates rows that are grouped by their tens, and within them by their value.
std::unique_ptr<RVInstance> tree(std::u16string_view settings, const std::vector<double>& values) {
    auto instance = report(values, withValues({settings}, uR"=(
        rowvane(units=1 processing=8) header(height=0) detail(height=10) footer(height=0)
        group(level=1 by=("int(a / 10)") header.height=10 trailer.height=0)
        group(level=2 by=("a") header.height=10 trailer.height=0)
        tree(type=1 indent=10 {}))="));
    setUpDataStore(*instance);
    return instance;
}

// Returns the nodes from top to bottom, each with its level and its first row. "+" marks a collapsed node.
std::string shown(RVInstance& instance) {
    ReportView view(instance);
    view.size = {100, 500};
    view.layOut();
    std::ostringstream text;
    for (const TreeNode& node : visibleTreeNodes(view, Pane::Left))
        text << (node.isCollapsed ? "+" : "") << node.level << ':' << node.row << ' ';
    return text.str();
}

const std::vector<double> values{11, 11, 12, 21, 21};

}  // namespace

TEST(TreeChanges, OpenToTheLevelOfTheDefinition) {
    EXPECT_EQ(shown(*tree(u"", values)), "+0:0 +0:3 ");
    EXPECT_EQ(shown(*tree(u"defaultexpandtolevel=2", values)), "0:0 +1:0 +1:2 0:3 +1:3 ");
    EXPECT_EQ(shown(*tree(u"defaultexpandtolevel=3", values)), "0:0 1:0 2:0 2:1 1:2 2:2 0:3 1:3 2:3 2:4 ");
}

TEST(TreeChanges, ExpandAndCollapse) {
    auto instance = tree(u"", values);
    // Any row of a group identifies its node.
    EXPECT_EQ(expandTreeNodes(*instance, Expand::Yes, TreeNodes::One, 1, 0), 1);
    EXPECT_EQ(shown(*instance), "0:0 +1:0 +1:2 +0:3 ");
    EXPECT_EQ(expandTreeNodes(*instance, Expand::Yes, TreeNodes::Branch, 3, 0), 1);
    EXPECT_EQ(shown(*instance), "0:0 +1:0 +1:2 0:3 1:3 2:3 2:4 ");
    EXPECT_EQ(expandTreeNodes(*instance, Expand::No, TreeNodes::Level, -1, 0), 1);
    EXPECT_EQ(shown(*instance), "+0:0 +0:3 ");
    EXPECT_EQ(expandTreeNodes(*instance, Expand::Yes, TreeNodes::All), 1);
    EXPECT_EQ(expandTreeNodes(*instance, Expand::No, TreeNodes::One, 0, 1), 1);
    EXPECT_EQ(shown(*instance), "0:0 +1:0 1:2 2:2 0:3 1:3 2:3 2:4 ");

    EXPECT_EQ(expandTreeNodes(*instance, Expand::No, TreeNodes::One, 0, 2), RV_ERR_HANDLE);
    EXPECT_EQ(expandTreeNodes(*instance, Expand::No, TreeNodes::One, 5, 0), RV_ERR_HANDLE);
    EXPECT_EQ(expandTreeNodes(*report(1, u""), Expand::No, TreeNodes::All), RV_ERR_NO_TREE);
}

TEST(TreeChanges, NodesKeepTheirStateUntilTheRowsAreSorted) {
    auto instance = tree(u"", values);
    expandTreeNodes(*instance, Expand::Yes, TreeNodes::One, 3, 0);
    EXPECT_EQ(shown(*instance), "+0:0 0:3 +1:3 ");
    // The first row of the expanded group, and one far before it.
    EXPECT_EQ(rvTableDeleteRow(*instance, 4, RVBuffer::Primary), 1);
    EXPECT_EQ(rvTableDeleteRow(*instance, 1, RVBuffer::Primary), 1);
    EXPECT_EQ(shown(*instance), "+0:0 0:2 +1:2 ");
    rvTableInsertRow(*instance, 1, RVBuffer::Primary);
    EXPECT_EQ(shown(*instance), "+0:0 +0:1 0:3 +1:3 ");

    instance->table->source.sort = *rvExprCompileSortKeys(*instance, u"a D");
    EXPECT_EQ(rvTableSort(*instance), 1);
    EXPECT_EQ(shown(*instance), "+0:0 +0:1 +0:2 ");
}

// A row with a new value stays in the group above it until the groups are computed again.
TEST(TreeChanges, PartsOfASplitNodeKeepItsState) {
    auto instance = tree(u"", values);
    expandTreeNodes(*instance, Expand::Yes, TreeNodes::One, 0, 0);
    EXPECT_EQ(shown(*instance), "0:0 +1:0 +1:2 +0:3 ");
    auto setValue = [&](int row, double value) {
        RowSet& rows = instance->table->rows();
        rows.storeValue(*rows.primary[static_cast<std::size_t>(row)], 1, value);
        itemChanged(*instance, row, 1);
    };
    setValue(2, 31);
    EXPECT_EQ(shown(*instance), "0:0 +1:0 0:2 +1:2 +0:3 ");
    expandTreeNodes(*instance, Expand::No, TreeNodes::One, 0, 0);
    EXPECT_EQ(shown(*instance), "+0:0 0:2 +1:2 +0:3 ");
    setValue(2, 22);
    EXPECT_EQ(shown(*instance), "+0:0 0:2 +1:2 +1:3 ");
}

TEST(TreeChanges, NodesKeepTheirStateWhileMoreRowsAreRetrieved) {
    auto instance = tree(u"", values);
    expandTreeNodes(*instance, Expand::Yes, TreeNodes::One, 0, 0);
    RowSet& rows = instance->table->rows();
    for (double value : {31, 32}) {
        rows.primary.push_back(rows.newRow());
        rows.storeValue(*rows.primary.back(), 1, value);
        rowArrived(*instance);
    }
    expandTreeNodes(*instance, Expand::Yes, TreeNodes::One, 6, 0);
    EXPECT_EQ(rvTableDeleteRow(*instance, 4, RVBuffer::Primary), 1);
    EXPECT_EQ(shown(*instance), "0:0 +1:0 +1:2 +0:3 0:4 +1:4 +1:5 ");
}

TEST(TreeChanges, AnEventHandlerCanRefuse) {
    auto instance = tree(u"", values);
    std::ostringstream told;
    instance->owner.listener = [&](RVInstance& control, RVNotifyCode code) {
        told << std::hex << static_cast<int>(code) << ' ' << control.owner.words()[0] << ' '
             << control.owner.words()[1] << ", ";
        control.owner.answer(code == RVNotifyCode::TreeNodeCollapsing);
    };
    EXPECT_EQ(expandTreeNodes(*instance, Expand::Yes, TreeNodes::One, 3, 0), 1);
    EXPECT_EQ(expandTreeNodes(*instance, Expand::No, TreeNodes::All), 0);
    EXPECT_EQ(told.str(), "c01 4 1, c03 4 1, c02 ffffffffffffffff ffffffffffffffff, ");
    EXPECT_EQ(shown(*instance), "+0:0 0:3 +1:3 ");
}

TEST(TreeChanges, TheSelectionMovesThroughTheVisibleNodes) {
    auto instance = tree(u"selectnodebymouse=yes", values);
    expandTreeNodes(*instance, Expand::Yes, TreeNodes::Branch, 3, 0);
    EXPECT_EQ(selectNextTreeNode(*instance, TreeStep::Down), 0);
    EXPECT_EQ(selectTreeNode(*instance, Select::Yes, 2, 0), 1);
    auto walk = [&](TreeStep step) {
        std::ostringstream path;
        for (int i = 0; i < 5; ++i) {
            EXPECT_EQ(selectNextTreeNode(*instance, step), 1);
            const auto node = *instance->tree->state.selected(*instance);
            path << node.level << ':' << node.row << ' ';
        }
        return path.str();
    };
    EXPECT_EQ(walk(TreeStep::Down), "0:3 1:3 2:3 2:4 2:4 ");
    EXPECT_EQ(walk(TreeStep::Up), "2:3 1:3 0:3 0:0 0:0 ");
    EXPECT_EQ(modifyProperties(*instance, u"rowvane.tree.selectnodebymouse=no"), u"");
    EXPECT_FALSE(instance->tree->state.selected(*instance));
}

TEST(TreeChanges, AClickOnTheBoxExpandsAGroup) {
    auto instance = tree(u"selectnodebymouse=yes", values);
    ReportView view(*instance);
    view.size = {100, 500};
    view.layOut();
    const TreeNode second = visibleTreeNodes(view, Pane::Left)[1];
    const Point box = rvTreeGetNodeBoxPos(view, Pane::Left, second);
    EXPECT_FALSE(openTreeNodeAt(view, {box.x + 20, box.y}));
    EXPECT_TRUE(selectTreeNodeAt(view, {box.x + 20, box.y}));
    EXPECT_EQ(instance->tree->state.selected(*instance), (RVTreeState::Node{.level = 0, .row = 3}));
    EXPECT_TRUE(openTreeNodeAt(view, box));
    EXPECT_EQ(shown(*instance), "+0:0 0:3 +1:3 ");
    EXPECT_FALSE(openTreeNodeAt(view, {box.x, 400}));
}
