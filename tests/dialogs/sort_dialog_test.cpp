#include "dialogs/sort_dialog.h"

#include "core/definition/describe_write.h"
#include "core/expression.h"
#include "core/instance.h"
#include "platform/window/window_messages.h"
#include "tests/data/data_fixture.h"
#include "tests/dialogs/simulated_user.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

namespace {

constexpr int keys = 111, source = 112;

class SortDialog : public testing::Test {
 protected:
    std::string sorted() {
        UserInterfaceScope here{user};
        const auto chosen = rvSortDialog(report);
        return chosen ? toUtf8(sortText(*chosen)) : "cancelled";
    }

    SimulatedUser user;
    DataFixture report{{.name = u"name", .databaseName = u"emp.name"},
                       {.name = u"pay", .type = RVColumnType::Number},
                       {.name = u"town"}};
};

}  // namespace

TEST_F(SortDialog, SortsByTheColumnsThatAreDraggedToTheKeys) {
    using Texts = std::vector<std::u16string>;
    user.does = [](Dialog& dialog) {
        EXPECT_EQ(itemsOf(dialog, source), (Texts{u"name /* emp.name */", u"pay", u"town"}));
        dragItem(dialog, source, 2, keys);
        dragItem(dialog, source, 1, keys, 1);
        dragItem(dialog, source, 3, keys, 9);  // after the last one
        EXPECT_EQ(itemsOf(dialog, keys), (Texts{u"name", u"pay", u"town"}));
        dragItem(dialog, keys, 1, keys, 4);
        dragItem(dialog, keys, 2, 0);  // out of the list
        EXPECT_EQ(itemsOf(dialog, keys), (Texts{u"pay", u"name"}));
        dragItem(dialog, source, 3, source, 1);
        EXPECT_EQ(itemsOf(dialog, source).size(), 3u) << "what there is to choose from stays";
        // The check box next to a key reverses its direction.
        constexpr int directions = 150;
        click(childWithId(dialog.window(), keys), {directions, placeOfItem(1).y});
        typeKey(VK_RETURN);
    };
    EXPECT_EQ(sorted(), "pay D, name A");
}

TEST_F(SortDialog, StaysOpenWithAnInvalidKey) {
    report.table->source.sort = *rvExprCompileSortKeys(report, u"town D");
    user.does = [](Dialog& dialog) {
        ItemList list(dialog.window(), keys);
        EXPECT_EQ(list.text(1, 2), u"d");
        list.setText(1, u"town +");
        press(dialog, acceptButton);
        EXPECT_TRUE(dialog.isOpen());
        press(dialog, cancelButton);
    };
    EXPECT_EQ(sorted(), "cancelled");
    EXPECT_EQ(user.messages, std::vector<std::string>{"Sort statement is invalid."});
    user.does = [](Dialog& dialog) {
        dragItem(dialog, keys, 1, 0);
        press(dialog, acceptButton);
    };
    EXPECT_EQ(sorted(), "");
}
