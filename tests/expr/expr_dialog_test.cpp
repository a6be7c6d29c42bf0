#include "expr/expr_dialog.h"

#include <functional>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "platform/window/dialogs.h"
#include "platform/window/user_interface.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

namespace {

constexpr int okButton = 1, cancel = 2, expressionField = 110, verify = 111, columnList = 112,
              functionList = 113, plus = 114;

struct SimulatedUser : UserInterface {
    std::function<void(Dialog&)> act;
    void answerDialog(Dialog& dialog) override { act(dialog); }
};

class ExprDialog : public testing::Test {
 protected:
    ExprDialog() {
        instance.table = makeOwned<RVTableBlock>();
        for (const char16_t* name : {u"total", u"picture", u"2005", u"Order Date", u"total-2005"}) {
            RVColumnDef column;
            column.name = name;
            column.type = column.name == u"picture" ? RVColumnType::Blob : RVColumnType::Number;
            instance.table->addColumn(std::move(column));
        }
        forgetShown();
    }

    int run(std::function<void(Dialog&)> act) {
        user.act = std::move(act);
        return rvExprDialogRun(instance, {}, u"Rule", text, EmptyExpression::Refused);
    }

    RVInstance instance;
    SimulatedUser user;
    UserInterfaceScope here{user};
    std::optional<std::u16string> text;
};

}  // namespace

TEST_F(ExprDialog, InsertsTheChosenFunctionAndColumn) {
    int answer = run([](Dialog& dialog) {
        EXPECT_EQ(dialog.caption(), u"Rule");
        EXPECT_EQ(dialog.items(columnList),
                  (std::vector<std::u16string>{u"total", u"2005", u"Order Date", u"total-2005"}));
        choose(dialog, functionList, u"abs( x )");
        // The argument is selected, so the column replaces it.
        choose(dialog, columnList, u"2005");
        EXPECT_EQ(dialog.text(expressionField), u"abs( #3 )");
        for (const auto& [name, inserted] :
             {std::pair(u"total", u" total "), {u"Order Date", u" #4 "}, {u"total-2005", u" #5 "}}) {
            type(dialog, expressionField, u"");
            choose(dialog, columnList, name);
            EXPECT_EQ(dialog.text(expressionField), inserted);
        }
        type(dialog, expressionField, u"1");
        press(dialog, plus);
        press(dialog, okButton);
        EXPECT_TRUE(dialog.isOpen());  // the expression is incomplete
        type(dialog, expressionField, u"1 + 2");
        press(dialog, verify);
        EXPECT_EQ(shownToUser().back().text, u"Expression is OK.");
        press(dialog, okButton);
        EXPECT_FALSE(dialog.isOpen());
    });
    EXPECT_EQ(answer, 1);
    EXPECT_EQ(text, u"1 + 2");
}

TEST_F(ExprDialog, KeepsTheTextWhenCanceledOrEmpty) {
    text = u"1";
    EXPECT_EQ(run([](Dialog& dialog) {
                  type(dialog, expressionField, u" ");
                  press(dialog, okButton);
                  EXPECT_TRUE(dialog.isOpen());
                  EXPECT_EQ(shownToUser()[shownToUser().size() - 2].text, u"NULL expression is not valid.");
                  press(dialog, cancel);
              }),
              0);
    EXPECT_EQ(text, u"1");

    user.act = [](Dialog& dialog) {
        type(dialog, expressionField, u"");
        press(dialog, okButton);
    };
    EXPECT_EQ(rvExprDialogRun(instance, {}, u"", text, EmptyExpression::Allowed), 1);
    EXPECT_FALSE(text);
}

TEST_F(ExprDialog, RequiresAConditionForAValidationRule) {
    user.act = [](Dialog& dialog) {
        type(dialog, expressionField, u"1 + 2");
        press(dialog, okButton);
        EXPECT_TRUE(dialog.isOpen());
        type(dialog, expressionField, u"1 + 2 = 3");
        press(dialog, okButton);
    };
    EXPECT_EQ(rvValidationExprDialogRun(instance, {}, u"", text, EmptyExpression::Refused), 1);
    EXPECT_EQ(text, u"1 + 2 = 3");
}

TEST_F(ExprDialog, EditsTheFilter) {
    constexpr int filterField = 103, filterVerify = 104, filterColumns = 106, greater = 108;
    instance.table->source.filter = rvExprCompile(instance, u"total < 9", RootKind::Boolean, Split::Whole);
    user.act = [](Dialog& dialog) {
        EXPECT_EQ(dialog.text(filterField), u"total < 9");
        type(dialog, filterField, u"sum(total for all) > 1");
        press(dialog, okButton);
        EXPECT_TRUE(dialog.isOpen());
        type(dialog, filterField, u"");
        choose(dialog, filterColumns, u"total");
        press(dialog, greater);
        type(dialog, filterField, dialog.text(filterField) + u"2");
        press(dialog, filterVerify);
        EXPECT_EQ(shownToUser().back().text, u"Filter is OK.");
        EXPECT_EQ(focusWindow(), childWithId(dialog.window(), filterField)) << "people go on writing";
        press(dialog, okButton);
    };
    EXPECT_EQ(rvFilterDialogRun(instance), u" total  > 2");
    user.act = [](Dialog& dialog) {
        type(dialog, filterField, u" ");
        press(dialog, okButton);
    };
    EXPECT_EQ(rvFilterDialogRun(instance), u"") << "no filter any more";
    user.act = [](Dialog& dialog) { press(dialog, cancel); };
    EXPECT_FALSE(rvFilterDialogRun(instance));
}
