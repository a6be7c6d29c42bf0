#include "crosstab/crosstab_definition.h"

#include <algorithm>
#include <set>
#include <utility>

#include "core/attributes/attribute_table.h"
#include "core/definition/compile.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/generated_names.h"
#include "core/expression.h"
#include "core/rows/table_block.h"
#include "crosstab/column_looks.h"
#include "data/retrieve/table_statement.h"
#include "expr/node.h"
#include "layout/control_setup.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "objects/crosstab_gob.h"
#include "objects/shared_attributes.h"
#include "objects/text_gob.h"
#include "platform/text/lexer.h"
#include "platform/text/text.h"
#include "syntaxgen/definition_writer.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

namespace {

bool isName(std::u16string_view expression) {
    TokenStream tokens(expression);
    return tokens.match(TokenKind::Word) && tokens.match(TokenKind::End);
}

struct ValueText {
    std::u16string function, argument;  // "sum(amount for crosstab)": "sum" and "amount"
};

ValueText partsOf(std::u16string_view value) {
    TokenStream tokens(value);
    auto function = tokens.next(TokenKind::Word);
    if (!function) return {};
    ValueText parts{toLower(*function), {}};
    if (!tokens.match(TokenKind::OpenParen)) return {{}, std::exchange(parts.function, {})};
    if (auto argument = tokens.next(TokenKind::Word); argument && tokens.matchWord(u"for"))
        parts.argument = toLower(*argument);
    return parts;
}

// What sums up a row of these values, or a column.
std::u16string totalFunction(const ValueText& value) {
    constexpr std::u16string_view all[] = {u"sum", u"max", u"min", u"count", u"avg"};
    return std::ranges::count(all, value.function) > 0 ? value.function : std::u16string();
}

RVColumnDef columnFor(const RVExprRoot& value) {
    constexpr int longText = 255, decimals = 2;
    RVColumnDef column;
    column.type = valueTypeOf(value);
    if (column.type == RVColumnType::Char) column.length = longText;
    if (column.type == RVColumnType::Decimal) column.length = decimals;
    return column;
}

// "font.height=-9 color=255 …": how an object looks, as a description of the style.
std::u16string lookOf(RVGob& object) {
    constexpr std::u16string_view numbers[] = {
        u"font.height", u"font.weight", u"font.italic",      u"font.charset",    u"font.pitch",
        u"font.family", u"color",       u"background.color", u"background.mode", u"border"};
    std::u16string look;
    forEachExpression(object.attributes(), object.self(),
                      [&](RVAttribute& value, const Attribute& attribute) {
                          const std::size_t tab = value->source.find(u'\t');
                          if (value->tree && tab == value->source.npos) return;
                          const std::u16string literal = value->source.substr(0, tab);
                          if (attribute.name == std::u16string_view(u"font.face"))
                              writeQuoted(look, attribute.name, literal);
                          else if (std::ranges::count(numbers, std::u16string_view(attribute.name)) > 0)
                              look.append(attribute.name).append(u"=").append(literal) += u' ';
                      });
    return look;
}

// Columns for the row values, then one for each value, with what stands over them.
class DefinitionLayout {
 public:
    // `former` is the layout that was there before, if any.
    DefinitionLayout(RVInstance& instance, const CrossTable& table, const RVInstance& former)
        : instance_(instance), table_(table), crosstab_(*findCrosstab(instance)) {
        followLook(former);
    }

    std::u16string write() {
        addColumns();
        RVInstance scale;
        const auto style = rvStyleDescParse(
            scale, u"style(type=crosstab) rowvane(units=" +
                       fromUtf8(std::to_string(static_cast<int>(instance_.units))) + u")" + looks_);
        DefinitionWriter writer(scale, style, results_);
        writer.crosstab(layout_);
        return reportStatement() + tableStatement() + writer.take() + crosstabStatement();
    }

 private:
    void followLook(const RVInstance& former);
    void addColumns();
    void add(const RVAttribute&, std::u16string name, std::u16string label);
    std::u16string reportStatement();
    std::u16string tableStatement();
    std::u16string crosstabStatement();

    RVInstance& instance_;
    const CrossTable& table_;
    const RVCrosstabGob& crosstab_;
    RVInstance report_;  // holds the data source while it is written
    std::vector<ResultColumn> results_;
    CrosstabLayout layout_;
    std::u16string looks_, numberFormat_;
    std::set<std::u16string> names_;
};

void DefinitionLayout::followLook(const RVInstance& former) {
    for (auto& object : former.headers.back()->objects()) {
        if (object->kind() != RVGobKind::Text) continue;
        looks_ += u" text(" + lookOf(*object) + u")";
        break;
    }
    bool isFirst = true;
    for (auto& object : former.detail->objects()) {
        if (object->kind() != RVGobKind::Column) continue;
        if (std::exchange(isFirst, false)) looks_ += u" column(" + lookOf(*object) + u")";
        const auto& column = static_cast<const RVColumnGob&>(*object);
        const RVColumnType type = former.table->column(column.column).type;
        if (type != RVColumnType::Number && type != RVColumnType::Decimal) continue;
        if (column.format) numberFormat_ = column.format->source;
        break;
    }
}

void DefinitionLayout::add(const RVAttribute& value, std::u16string name, std::u16string label) {
    name = rvFreeName(std::move(name), names_);
    RVColumnDef column = columnFor(*value);
    column.name = column.databaseName = name;
    const bool isNumber = column.type == RVColumnType::Number || column.type == RVColumnType::Decimal;
    constexpr int usualNumber = 12, usualText = 20;
    results_.push_back({.number = report_.table->columnCount() + 1,
                        .name = std::move(name),
                        .heading = std::move(label),
                        .isNumber = isNumber,
                        .characters = isNumber ? usualNumber : usualText});
    report_.table->addColumn(std::move(column));
}

void DefinitionLayout::addColumns() {
    report_.table = makeOwned<RVTableBlock>();
    for (const RVAttribute& row : table_.rowValues) {
        const bool named = isName(row->source);
        add(row, named ? toLower(row->source) : u"row_column",
            named ? shrMakeLabel(row->source) : row->source);
    }
    layout_.rowColumns = static_cast<int>(table_.rowValues.size());
    const std::vector<std::u16string> values = splitList(crosstab_.values->source);
    std::vector<std::u16string> totals;  // "sum_amount"
    for (std::size_t i = 0; i < values.size(); ++i) {
        const ValueText value = partsOf(values[i]);
        const std::u16string name = value.argument.empty() ? u"val" : value.argument;
        add(table_.values[i], name,
            shrMakeLabel(value.function.empty() ? name : value.function + u" of " + name));
        if (results_.back().isNumber && value.function != u"count") results_.back().format = numberFormat_;
        layout_.functions.push_back(results_.back().isNumber ? totalFunction(value) : std::u16string());
        totals.push_back(layout_.functions.back() + u'_' + name);
    }
    for (const std::u16string& column : splitList(crosstab_.columns->source)) {
        const bool named = isName(column);
        layout_.headers.push_back(u'@' + (named ? column : u"col"));
        if (!layout_.title.empty()) layout_.title += u", ";
        layout_.title += named ? shrMakeLabel(column) : column;
    }
    for (std::size_t level = 1; level <= layout_.headers.size(); ++level)
        for (const std::u16string& name : totals)
            layout_.totals.push_back(
                rvFreeName(level < layout_.headers.size() ? name : u"grand_" + name, names_));
}

// Units, margins, colours: as they were.
std::u16string DefinitionLayout::reportStatement() {
    const std::u16string syntax = describeProperties(instance_, u"rowvane.syntax");
    TokenStream tokens(syntax);
    while (!tokens.match(TokenKind::CloseParen)) tokens.match(tokens.peek());
    return syntax.substr(0, tokens.mark()) + u"\r\n";
}

std::u16string DefinitionLayout::tableStatement() {
    RVTableSource& source = report_.table->source = instance_.table->source;
    source.sort.clear();
    source.filter = nullptr;
    for (int row = 0; row < layout_.rowColumns; ++row)
        source.sort.push_back(
            {std::make_shared<RVExprRoot>(RootKind::Any, results_[static_cast<std::size_t>(row)].name)});
    RVDescribeContext context(report_);
    RVTable().writeSyntax(context);
    return context.output;
}

std::u16string DefinitionLayout::crosstabStatement() {
    std::u16string out;
    writeCrosstab(out, listsOf(crosstab_), crosstab_.sourceNames);
    return out;
}

// Whether the definition was laid out for these lists. Other columns may stand under the same headers.
bool followsLists(const RVInstance& definition, const RVCrosstabGob& lists) {
    RVCrosstabGob& own = *findCrosstab(definition);
    if (!sharesLayout(listsOf(own), listsOf(lists))) return false;
    own.columns = lists.columns;
    own.sourceNames = lists.sourceNames;
    return true;
}

}  // namespace

CrosstabLists listsOf(const RVCrosstabGob& crosstab) {
    auto textOf = [](const RVAttribute& list) {
        return list ? std::u16string_view(list->source) : std::u16string_view();
    };
    return {textOf(crosstab.columns), textOf(crosstab.rows), textOf(crosstab.values)};
}

bool canHold(RVColumnType type, const RVExprRoot& value) {
    const auto isNumber = [](RVColumnType any) {
        return any != RVColumnType::Char && any != RVColumnType::Date && any != RVColumnType::Time &&
               any != RVColumnType::DateTime && any != RVColumnType::Timestamp;
    };
    const auto hasDate = [](RVColumnType any) {
        return any == RVColumnType::Date || any == RVColumnType::DateTime;
    };
    const RVColumnType wanted = valueTypeOf(value);
    return type == wanted || (isNumber(type) && isNumber(wanted)) || (hasDate(type) && hasDate(wanted));
}

bool sharesLayout(const CrosstabLists& a, const CrosstabLists& b) {
    return a.rows == b.rows && a.values == b.values &&
           splitList(a.columns).size() == splitList(b.columns).size();
}

bool keepDefinition(RVCrosstabRV& root, const CrossTable& table) {
    RVInstance& instance = root.instance;
    if (root.definition && followsLists(*root.definition, *findCrosstab(instance))) return true;
    // Columns that were made for some rows once can't be copied for others.
    const bool isLaidOut = !root.definition && !instance.detail->objects().empty() && !root.needsLayout &&
                           instance.table->source.crosstabData.empty();
    const std::u16string text =
        isLaidOut ? describeProperties(instance, u"rowvane.syntax")
                  : DefinitionLayout(instance, table, root.definition ? *root.definition : instance).write();
    std::u16string error;
    std::unique_ptr<RVInstance> definition = compileFor(instance, text, &error);
    if (!definition) return false;
    if (root.definition)
        keepLooks(*root.definition, *definition);
    else if (root.madeFrom)
        takeLooks(*root.madeFrom, table, *definition);
    setUpDataStore(*definition);
    if (!isLaidOut) {
        instance.table->source.sort = definition->table->source.sort;
        // What people had chosen in place of the former layout's stays.
        if (instance.sparseNames == (root.definition ? root.definition->sparseNames : std::u16string()))
            instance.sparseNames = definition->sparseNames;
    }
    root.definition = std::move(definition);
    root.needsLayout = false;
    return true;
}

}  // namespace rowvane
