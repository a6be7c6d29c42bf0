#include "expr/compile.h"

#include "core/group.h"
#include "core/instance.h"
#include "platform/text/text.h"

using namespace rowvane;

namespace {

std::string opcodeName(RVExprOpcode opcode) {
    switch (opcode) {
#define OPCODE(number, name, layout, type) \
    case RVExprOpcode::name:               \
        return #name;
#include "expr/opcodes.def"
        default:
            return "-";
    }
}

std::string dump(const RVExprNode& node) {
    std::string text = opcodeName(node.opcode);
    if (auto* number = std::get_if<double>(&node.value)) return std::to_string(static_cast<int>(*number));
    if (auto* constant = std::get_if<RVExprNode::Text>(&node.value)) text = toUtf8(**constant);
    if (node.column != 0) text += "#" + std::to_string(node.column);
    if (node.range != allRows) text += "@" + std::to_string(node.range);
    if (node.operands.empty()) return text;
    for (auto& operand : node.operands) text += " " + dump(operand);
    return "(" + text + ")";
}

// Returns the compiled tree, or the error message.
std::string compile(std::u16string_view text, RootKind kind = RootKind::Any, Split split = Split::Whole) {
    RVInstance instance;
    instance.groups.push_back(std::make_unique<RVGroup>());
    instance.groups.push_back(std::make_unique<RVGroup>());
    std::u16string message;
    RVAttribute root = rvExprCompile(instance, text, kind, split, &message);
    if (root) return root->tree ? dump(*root->tree) : "literal";
    return message.empty() ? "nothing" : toUtf8(message);
}

struct Case {
    const char16_t* text;
    const char* result;
};

}  // namespace

TEST(ExprCompile, ChecksTheTypesOfEveryOperation) {
    constexpr Case cases[] = {
        {u"1 + 2 * 3 - 4", "(Subtract (Add 1 (Multiply 2 3)) 4)"},
        {u"2 ^ 3 ^ 2", "(Power (Power 2 3) 2)"},
        {u"1=1 or 2=2 and 3=3", "(And (Or (Equal 1 1) (Equal 2 2)) (Equal 3 3))"},
        {u"not 1 = 1 and 2 = 2", "(Not (And (Equal 1 1) (Equal 2 2)))"},
        {u"1 not = 3", "(NotEqual 1 3)"},
        {u"1 not between 1 + 1 and 5 - 1", "(Not (Between 1 (Add 1 1) (Subtract 5 1)))"},
        {u"'a' not in ('b', 'c')", "(Not (InText a (Values b c)))"},
        {u"('a' like 'A%') and 2 > 1", "(And (Like a A% -) (Greater 2 1))"},
        {u"'a' like 'A%' and 2 > 1",
         "LIKE treats everything after it as its pattern. Write parentheses: (name like 'A%')."},
        {u"'a' + 1", "(Concat a 1)"},
        {u"true + 'a'", "(Concat (Equal 1 1) a)"},
        {u"1 + true", "Expecting NUMBER expression."},
        {u"true = false", "Expecting NUMBER expression."},
        {u"'a' = 1", "Expression types must match."},
        {u"", "nothing"},
        {u"1 +", "Expression is not valid."},
        {u"1 2", "Expression is not valid."},
        {u"(1", "Missing closing parenthesis."},
        {u"#1", "Column number is not valid."},

        {u"if(1=1, 'a', 'b')", "(IfText (Equal 1 1) a b)"},
        {u"if(1=1, 'a', 2)", "Second and third arguments of IF must be same type."},
        {u"upper 'a'", "'(' expected after function name."},
        {u"upper('a'", "')' expected to close expression after function."},
        {u"left('a' 1)", "Comma missing."},
        {u"left('a')", "Comma missing."},
        {u"left('a', 'b')", "Expecting NUMBER expression."},
        {u"isselected()", "IsSelected"},
        {u"isselected('a')", "Expecting NUMBER expression."},
        {u"date('2004-01-31')", "(TextToDate 2004-01-31)"},
        {u"date(2004, 1, 31)", "(MakeDate 2004 1 31)"},
        {u"datetime(today())", "(MakeDateTime Today)"},
        {u"date(true)", "Invalid argument to function."},
        {u"lookupdisplay(1)", "Invalid argument to function."},
        {u"crosstabsum(1)", "CrosstabSum#1"},
        {u"crosstabsum('x')", "Invalid argument to function."},
        {u"nosuch(1)", "Expression is not valid."},

        {u"count('a')", "(CountText a)"},
        {u"sum(1 for 2)", "(Sum@1 1)"},
        {u"sum(1 for group 3)", "Group level specified is not valid."},
        {u"sum(1 for crosstab)", "(Sum@-3 1)"},
        {u"percent(1 for crosstab)", "Crosstab is not allowed with the percent function."},
        {u"percent(1 for page)", "(Divide 1 (Sum@-2 1))"},
        {u"sum(1 for all distinct 'y')", "(Sum 1 y)"},
        {u"sum(1 distinct 'y')", "Expression is not valid."},
        {u"sum(max(1))", "Aggregate functions cannot be nested with an aggregate function."},
        {u"cumcount(1)", "Invalid argument to function."},
        {u"case(1 when 1, 2 then 'a' when 3 to 5, is > 9 then 'b' else 'c')",
         "(CaseText#1 1 c (Values 1 2) a (Values (WhenRange 3 5) (WhenGreater 9)) b)"},
        {u"case(1 else 'c')", "Invalid argument to function."},
    };
    for (auto& [text, result] : cases) EXPECT_EQ(compile(text), result) << toUtf8(text);
}

TEST(ExprCompile, DistinguishesLiteralsFromExpressions) {
    auto split = [](const char16_t* text, RootKind kind) {
        return compile(text, kind, Split::LiteralOrExpression);
    };
    EXPECT_EQ(split(u"1\tif(getrow() > rowcount(), 0, 1)", RootKind::Measure),
              "(If (Greater GetRow RowCount) 0 1)");
    EXPECT_EQ(split(u"if(1=1,2,3)", RootKind::Text), "literal");
    EXPECT_EQ(split(u"YES", RootKind::Boolean), "literal");
    EXPECT_EQ(split(u"2 > 1", RootKind::Boolean), "(Greater 2 1)");
    EXPECT_EQ(split(u"x", RootKind::Measure), "Expecting NUMBER expression.");
}

TEST(ExprCompile, RefusesExpressionsThatAreNestedTooDeeply) {
    std::u16string parentheses(100'000, u'('), difference = u"1", sum = u"1", negations = u"1";
    for (int i = 0; i < 100'000; ++i) difference += u"-1";
    for (int i = 0; i < 100'000; ++i) sum += u"+1";
    for (int i = 0; i < 100'000; ++i) negations += u" not";
    EXPECT_EQ(compile(parentheses), "Expression is nested too deeply.");
    EXPECT_EQ(compile(negations), "Expression is nested too deeply.");
    EXPECT_EQ(compile(difference), "Expression is nested too deeply.");
    EXPECT_TRUE(compile(sum).starts_with("(Add 1 1 1 ")) << "a chain isn't deep";
}

TEST(ExprNode, ReturnsItsStoredSizeAndCanBeCompared) {
    RVInstance instance;
    auto tree = [&instance](const char16_t* text) {
        return rvExprCompile(instance, text, RootKind::Any, Split::Whole);
    };
    auto choice = tree(u"case(1 when 1 then 1 when 2 then 2 when 3 then 3)");
    EXPECT_EQ(rvExprNodeSize(*choice->tree), 40u);
    EXPECT_EQ(rvExprNodeSize((*choice->tree)[2]), 12u);
    EXPECT_TRUE(rvExprEqual(*tree(u"sum(1 + 2)")->tree, *tree(u"SUM( 1+2 FOR ALL )")->tree));
    EXPECT_FALSE(rvExprEqual(*tree(u"sum(1 + 2)")->tree, *tree(u"sum(1 + 3)")->tree));
    EXPECT_EQ(instance.evaluation.aggregates.size(), 2u);
}
