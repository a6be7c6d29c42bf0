#include <gtest/gtest.h>

#include "data/retrieve.h"
#include "platform/window/dialogs.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"
#include "tests/data/data_fixture.h"

using namespace rowvane;

TEST(RetrieveArgsDialog, AsksForEveryArgument) {
    constexpr int firstValue = 114, lastValue = 129, ok = 1;
    struct Person : UserInterface {
        void answerDialog(Dialog& dialog) override {
            dialog.type(firstValue, u"ann");
            dialog.press(ok);
            EXPECT_TRUE(dialog.isOpen()) << "others are missing";
            dialog.type(firstValue + 5, u"1.5");
            dialog.type(firstValue + 10, u"2020-02-03");
            dialog.type(lastValue, u"'a b', c");
            EXPECT_EQ(dialog.text(lastValue - 1), u"String Array");
            sendMessage(dialog.window(), WM_VSCROLL, SB_LINEDOWN);
            EXPECT_EQ(dialog.text(firstValue), u"1.5");
            dialog.type(lastValue, u"7");
            dialog.press(ok);
        }
    } person;
    UserPresence here{person};

    DataFixture report{{.name = u"a"}};
    report.table->source.arguments = {{u"name", RVColumnType::Char},
                                      {u"pay", RVColumnType::Number},
                                      {u"since", RVColumnType::Date},
                                      {u"towns", RVColumnType::Char, true},
                                      {u"floor", RVColumnType::Decimal}};
    std::optional<RVRetrieveArgs> args = rvRetrieveArgsPrompt(report);
    ASSERT_TRUE(args);
    EXPECT_TRUE(rvRetrieveArgsValidate(report, *args));
    EXPECT_EQ(std::get<double>(args->arguments[1].values.front()), 1.5);
    const std::vector<RVRetrieveArgs::Value>& towns = args->arguments[3].values;
    ASSERT_EQ(towns.size(), 2u);
    EXPECT_EQ(std::get<std::u16string>(towns[0]), u"a b");
}

TEST(RetrieveArgsDialog, AsksNoMoreWhenAllIsCancelled) {
    struct Person : UserInterface {
        void answerDialog(Dialog& dialog) override {
            constexpr int cancelAll = 133;
            dialog.press(cancelAll);
            ++asked;
        }
        int asked = 0;
    } person;
    UserPresence here{person};

    DataFixture report{{.name = u"a"}}, first{{.name = u"a"}}, second{{.name = u"a"}};
    for (DataFixture* inside : {&first, &second}) {
        inside->parent = &report;
        inside->table->source.arguments = {{u"name", RVColumnType::Char}};
        EXPECT_FALSE(rvRetrieveArgsPrompt(*inside));
    }
    EXPECT_EQ(person.asked, 1);
}
