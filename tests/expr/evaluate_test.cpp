#include "expr/evaluate.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <tuple>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "objects/compute_gob.h"
#include "platform/host_vm.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/source_folder.h"

using namespace rowvane;

namespace {

std::string numberText(double value) {
    if (isNull(value)) return "null";
    char text[40];
    std::snprintf(text, sizeof text, "%.15g", value);
    return text;
}

std::string momentText(const DateTime& value) {
    char text[60] = "null";
    int length = 0;
    if (value.hasDate())
        length =
            std::snprintf(text, sizeof text, "%04d-%02d-%02d", value.year + 1900, value.month + 1, value.day);
    if (value.hasTime())
        length +=
            std::snprintf(text + length, sizeof text - static_cast<std::size_t>(length), "%s%02d:%02d:%02d",
                          length > 0 ? " " : "", value.hour, value.minute, value.second);
    if (value.hasTime() && value.microsecond != 0)
        std::snprintf(text + length, sizeof text - static_cast<std::size_t>(length), ".%06u",
                      value.microsecond);
    return text;
}

// Returns the value of an expression in the notation of the case files, or the error message.
std::string evaluate(RVInstance& instance, std::u16string_view text, int row) {
    std::u16string message;
    RVAttribute root = rvExprCompile(instance, text, RootKind::Any, Split::Whole, &message);
    if (!root) return "error: " + toUtf8(message);
    RVExprEvalContext context(instance, row);
    TextBuffer buffer;
    switch (rvExprStaticType(*root->tree)) {
        case RVExprType::String:
        case RVExprType::Bitmap: {
            std::u16string_view value = rvExprEvalString(*root->tree, context, buffer);
            return isNull(value) ? "null" : "'" + toUtf8(value) + "'";
        }
        case RVExprType::Boolean: {
            int value = rvExprEvalBoolean(*root->tree, context);
            return value < 0 ? "null" : value == 0 ? "false" : "true";
        }
        case RVExprType::DateTime:
        case RVExprType::Time:
            return momentText(rvExprEvalDateTime(*root->tree, context));
        default:
            return numberText(rvExprEvalDouble(*root->tree, context));
    }
}

// Runs the lines "expression -> value" of a file. A line can begin with the number of a row, as in "2: id ->
// 2". "#" begins a comment.
void runCases(const std::string& file, RVInstance& instance) {
    std::ifstream cases(sourceFolder() + "/tests/expr/" + file);
    ASSERT_TRUE(cases) << file;
    std::string line;
    for (int number = 1; std::getline(cases, line); ++number) {
        std::size_t arrow = line.rfind(" -> ");
        if (line.empty() || line[0] == '#' || arrow == line.npos) continue;
        std::string expression = line.substr(0, arrow);
        int row = 0;
        if (std::size_t colon = expression.find(": "); colon == 1) {
            row = expression[0] - '1';
            expression.erase(0, colon + 2);
        }
        EXPECT_EQ(evaluate(instance, fromUtf8(expression), row), line.substr(arrow + 4))
            << file << ":" << number << ": " << line;
    }
}

void addColumn(RVTableBlock& table, const char16_t* name, RVColumnType type, int length = 0) {
    RVColumnDef column;
    column.name = name;
    column.type = type;
    column.length = length;
    table.addColumn(std::move(column));
}

// Adds four orders. The second one was changed. The last one is new and has only a number.
void fillTable(RVInstance& instance) {
    instance.table = makeOwned<RVTableBlock>();
    RVTableBlock& table = *instance.table;
    addColumn(table, u"id", RVColumnType::Long);
    addColumn(table, u"region", RVColumnType::Char, 10);
    addColumn(table, u"price", RVColumnType::Number);
    addColumn(table, u"ordered", RVColumnType::Date);
    RowSet& rows = table.rows();
    for (int id = 1; id <= 4; ++id) {
        RVRowRecord* row = rows.newRow();
        rows.primary.push_back(row);
        rows.storeValue(*row, 1, id);
        if (id == 4) continue;
        rows.storeValue(*row, 2, std::u16string_view(id == 2 ? u"South " : u"North"));
        rows.storeValue(*row, 3, 10.5 * id);
        DateTime day;
        day.year = 104;
        day.month = 1;
        day.day = static_cast<std::uint8_t>(27 + id);
        rows.storeValue(*row, 4, day);
    }
    rows.changeItem(*rows.primary[1], 3, 7.0);
    rows.setMarks(*rows.primary[3], {.isNew = true});
    instance.selectedRows.insert(rows.primary[0]->id);
}

}  // namespace

TEST(ExprEvaluate, ReturnsTheValuesInTheCaseFiles) {
    RVInstance instance;
    fillTable(instance);
    for (const char* file :
         {"numbers.txt", "texts.txt", "conditions.txt", "dates.txt", "decimals.txt", "rows.txt"})
        runCases(file, instance);
}

namespace {

// Functions of the host program: double(number), and shout(text), which returns null for an empty text.
struct Host : HostVm {
    Function vmFunctionFind(std::u16string_view name, std::span<const Type> arguments) override {
        if (name == u"double")
            return {arguments.size() == 1 && arguments[0] == Number ? Found::Yes : Found::OtherArguments,
                    Number, 1};
        if (name == u"shout") return {Found::Yes, Text, 2};
        return {};
    }
    Value vmFunctionInvoke(const Function& function, std::span<const Value> arguments) override {
        if (function.id == 1) return 2 * std::get<double>(arguments[0]);
        auto& text = std::get<std::u16string>(arguments[0]);
        return text.empty() ? Value() : text + u"!";
    }
};

std::string evaluate(RVInstance& instance, std::u16string_view text) {
    return evaluate(instance, text, 0);
}

}  // namespace

TEST(ExprEvaluate, CallsFunctionsOfTheHost) {
    RVInstance instance;
    EXPECT_EQ(evaluate(instance, u"double(1)"), "error: Expression is not valid.");
    Host host;
    instance.host = &host;
    EXPECT_EQ(evaluate(instance, u"Double(1 + 2) + 1"), "7");
    EXPECT_EQ(evaluate(instance, u"shout('hey') + '?'"), "'hey!?'");
    EXPECT_EQ(evaluate(instance, u"shout('') + '?'"), "null");
    EXPECT_EQ(evaluate(instance, u"double('x')"), "error: Invalid argument to function.");
    EXPECT_EQ(evaluate(instance, u"treble(1)"), "error: User function was not found.");
}

TEST(ExprEvaluate, ReadsTheRetrievalArguments) {
    RVInstance instance;
    fillTable(instance);
    RVTableSource& source = instance.table->source;
    auto add = [&source](const char16_t* name, RVColumnType type, bool list,
                         std::vector<RVArgumentValue::Value> values) {
        source.arguments.push_back({name, type, list});
        source.argumentValues.push_back({type, list, std::move(values)});
    };
    add(u"area", RVColumnType::Char, false, {u"North"});
    add(u"least", RVColumnType::Number, false, {10.0});
    add(u"areas", RVColumnType::Char, true, {u"a", std::monostate(), u"b"});
    add(u"limits", RVColumnType::Number, true, {1.0, 2.5});
    add(u"missing", RVColumnType::Number, false, {std::monostate()});
    EXPECT_EQ(evaluate(instance, u"region = area and price > Least"), "true");
    EXPECT_EQ(evaluate(instance, u"areas"), "''a' '' 'b''");
    EXPECT_EQ(evaluate(instance, u"limits"), "'1 2.5'");
    EXPECT_EQ(evaluate(instance, u"isnull(missing)"), "true");
    source.argumentValues.clear();  // not retrieved yet
    EXPECT_EQ(evaluate(instance, u"isnull(least)"), "true");
}

TEST(ExprEvaluate, ReturnsNullForAFieldThatDependsOnItself) {
    auto instance = compileReport(uR"(
        release 10.5; rowvane()
        table(column=(type=long name=id dbname="id"))
        compute(name=a band=detail x="0" y="0" width="9" height="9" expression="1")
        compute(name=b band=detail x="0" y="0" width="9" height="9" expression="a + 1"))");
    EXPECT_EQ(evaluate(*instance, u"a + b"), "3");
    auto& field = static_cast<RVComputeGob&>(*instance->findObject(u"a"));
    field.expression = rvExprCompile(*instance, u"b + b", RootKind::Any, Split::Whole);
    EXPECT_EQ(evaluate(*instance, u"a"), "null");
    field.expression = rvExprCompile(*instance, u"2", RootKind::Any, Split::Whole);
    EXPECT_EQ(evaluate(*instance, u"a + b"), "5");
    auto sum = rvExprCompile(*instance, u"a + 1", RootKind::Number, Split::Whole);
    EXPECT_EQ(rvExprEvalDoubleAttr(*instance, sum), 3);
    instance->forgetName(field);
    EXPECT_EQ(rvExprEvalDoubleAttr(*instance, sum), 0);
}

namespace {

// Columns 1, 3 and 4 contain the first value of a crosstab. Column 3 is below the heading "2004".
struct CrosstabRoot : RVRowvane {
    using RVRowvane::RVRowvane;
    bool holdsCrosstabValue(int column, int value) const override { return value == 1 && column != 2; }
    bool holdsCrosstabValue(int column, int value, int level, std::u16string_view header) const override {
        return value == 1 && column == 3 && level == 1 && header == u"2004";
    }
};

}  // namespace

TEST(ExprEvaluate, SumsUpTheColumnsOfACrosstab) {
    RVInstance instance;
    fillTable(instance);
    addColumn(*instance.table, u"tax", RVColumnType::Decimal);
    instance.table->rows().storeValue(*instance.table->row(1), 5, shrDecimalFromLong(1));
    instance.root = std::make_unique<CrosstabRoot>(instance);
    // The second row contains 2, 7 and 1. The last row contains only its number.
    constexpr std::tuple<const char16_t*, int, const char*> cases[] = {
        {u"crosstabsum(1)", 1, "10"},
        {u"crosstabcount(1)", 1, "3"},
        {u"crosstabavg(1)", 3, "4"},
        {u"crosstabmin(1)", 1, "1"},
        {u"crosstabmax(1)", 1, "7"},
        {u"crosstabsum(2)", 1, "0"},
        {u"crosstabmax(2)", 1, "null"},
        {u"crosstabsum(1, 1, '2004')", 1, "7"},
        {u"crosstabsum(1, 1, '2005')", 1, "0"},
        {u"crosstabavg(1, 1, '2004')", 3, "null"},
        {u"crosstabsum(1)", 4, "null"},
        {u"crosstabsumdec(1)", 1, "1"},
        {u"crosstabmaxdec(1)", 0, "null"},
        {u"crosstabavgdec(1, 1, '2004')", 1, "null"},
    };
    for (auto& [expression, row, value] : cases)
        EXPECT_EQ(evaluate(instance, expression, row), value) << toUtf8(expression);

    // Another control shares these rows.
    RVInstance sharer;
    fillTable(sharer);
    sharer.table->sharePrimary = &instance;
    EXPECT_EQ(evaluate(sharer, u"crosstabcount(1)", 1), "2");
    sharer.table->sharePrimary = nullptr;
}
