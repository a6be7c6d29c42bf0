/*
 * Checks the dialog that asks the user for the values of a report's retrieve arguments. In each
 * test a simulated user answers from inside rvRetrieveArgsPrompt(), which returns the values, or
 * nothing after a cancel. The dialog shows four arguments at a time in lines whose control ids are
 * 5 apart, so further arguments are reached by scrolling.
 */
#include <gtest/gtest.h>

#include "data/retrieve/retrieve.h"
#include "platform/window/dialogs.h"
#include "platform/window/input.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"
#include "tests/data/data_fixture.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

TEST(RetrieveArgsDialog, AsksForEveryArgument) {
    // The value fields of the four lines are 114, 119, 124 and 129. The id before the last one,
    // 128, shows the type of that argument.
    constexpr int firstValue = 114, lastValue = 129, ok = 1;
    struct SimulatedUser : UserInterface {
        void answerDialog(Dialog& dialog) override {
            type(dialog, firstValue, u"ann");
            press(dialog, ok);
            EXPECT_TRUE(dialog.isOpen()) << "others are missing";
            type(dialog, firstValue + 5, u"1.5");
            type(dialog, firstValue + 10, u"2020-02-03");
            type(dialog, lastValue, u"'a b', c");
            EXPECT_EQ(dialog.text(lastValue - 1), u"String Array");
            // Five arguments don't fit into four lines. One line down puts the second argument,
            // 1.5, into the first field and the fifth into the last field, where 7 is typed next.
            sendMessage(dialog.window(), WM_VSCROLL, SB_LINEDOWN);
            EXPECT_EQ(dialog.text(firstValue), u"1.5");
            type(dialog, lastValue, u"7");
            press(dialog, ok);
        }
    } user;
    UserInterfaceScope here{user};

    DataFixture report{{.name = u"a"}};
    report.table->source.arguments = {{u"name", RVColumnType::Char},
                                      {u"pay", RVColumnType::Number},
                                      {u"since", RVColumnType::Date},
                                      {u"towns", RVColumnType::Char, true},
                                      {u"floor", RVColumnType::Decimal}};
    std::optional<RetrieveArguments> args = rvRetrieveArgsPrompt(report);
    ASSERT_TRUE(args);
    EXPECT_TRUE(rvRetrieveArgsValidate(report, *args));
    // std::get throws if the variant holds another type, so this also checks that the typed text
    // became a number.
    EXPECT_EQ(std::get<double>(args->arguments[1].values.front()), 1.5);
    const std::vector<RetrieveArguments::Value>& towns = args->arguments[3].values;
    ASSERT_EQ(towns.size(), 2u);
    EXPECT_EQ(std::get<std::u16string>(towns[0]), u"a b");
}

TEST(RetrieveArgsDialog, OpensNoFurtherDialogAfterCancelAll) {
    struct SimulatedUser : UserInterface {
        void answerDialog(Dialog& dialog) override {
            constexpr int cancelAll = 133;
            press(dialog, cancelAll);
            ++asked;
        }
        int asked = 0;
    } user;
    UserInterfaceScope here{user};

    DataFixture report{{.name = u"a"}}, first{{.name = u"a"}}, second{{.name = u"a"}};
    // Both nested reports have the same parent. The second prompt must return nothing too, but
    // without a dialog, so the count stays at 1.
    for (DataFixture* inside : {&first, &second}) {
        inside->parent = &report;
        inside->table->source.arguments = {{u"name", RVColumnType::Char}};
        EXPECT_FALSE(rvRetrieveArgsPrompt(*inside));
    }
    EXPECT_EQ(user.asked, 1);
}

TEST(RetrieveArgsDialog, ScrollsToFurtherArgumentsWithKeys) {
    constexpr int mark = 110, value = 114, apart = 5;
    struct SimulatedUser : UserInterface {
        void answerDialog(Dialog& dialog) override {
            EXPECT_EQ(dialog.text(mark), u"\u25B8");
            for (std::u16string_view text : {u"1", u"2", u"3", u"4", u"5", u"6"}) {
                typeText(text);
                // Tab leaves the first three arguments and Down the others. From 4 on, Down
                // scrolls line by line until arguments 3 to 6 are visible; the Down after 6
                // changes nothing.
                typeKey(text < u"4" ? VK_TAB : VK_DOWN);
            }
            EXPECT_EQ(dialog.text(value), u"3");
            EXPECT_EQ(dialog.text(mark + 3 * apart), u"\u25B8");
            typeKey(VK_PRIOR);
            EXPECT_EQ(dialog.text(value), u"1");
            typeKey(VK_NEXT);
            EXPECT_EQ(dialog.text(value), u"3");
            setKeyDown(VK_CONTROL, true);
            typeKey(VK_HOME);
            setKeyDown(VK_CONTROL, false);
            typeKey(VK_DELETE);
            EXPECT_EQ(dialog.text(value), u"");
            typeKey(VK_RETURN);
        }
    } user;
    UserInterfaceScope here{user};
    DataFixture report{{.name = u"a"}};
    for (const char16_t* name : {u"a", u"b", u"c", u"d", u"e", u"f"})
        report.table->source.arguments.push_back({name, RVColumnType::Char});
    const std::optional<RetrieveArguments> args = rvRetrieveArgsPrompt(report);
    ASSERT_TRUE(args);
    // A cleared text is an empty value, not a missing one, so the dialog could be closed with it.
    EXPECT_EQ(std::get<std::u16string>(args->arguments[0].values.front()), u"") << "typed and deleted";
    EXPECT_EQ(std::get<std::u16string>(args->arguments[5].values.front()), u"6");
}
