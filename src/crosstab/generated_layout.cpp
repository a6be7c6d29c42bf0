#include "crosstab/generated_layout.h"

#include <algorithm>
#include <set>
#include <utility>

#include "core/attributes/attribute_table.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/generated_names.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/cross_table.h"
#include "crosstab/value_totals.h"
#include "data/retrieve/table_statement.h"
#include "objects/column_gob.h"
#include "objects/crosstab_gob.h"
#include "platform/text/lexer.h"
#include "platform/text/text.h"
#include "syntaxgen/definition_writer.h"

namespace rowvane {

namespace {

bool isName(std::u16string_view expression) {
    TokenStream tokens(expression);
    return tokens.match(TokenKind::Word) && tokens.match(TokenKind::End);
}

struct ValueText {
    std::u16string function, argument;  // "sum(amount for crosstab)": "sum" and "amount"
    std::u16string heading;             // "Sum Of Amount"
};

// Removes "for crosstab" from the heading of a computed value, such as "sum(amount) / 1000".
std::u16string withoutRange(std::u16string value) {
    constexpr std::u16string_view range = u" for crosstab";
    for (std::size_t at; (at = toLower(value).find(range)) != value.npos;) value.erase(at, range.size());
    return value;
}

ValueText partsOf(const std::u16string& value) {
    if (isName(value)) return {{}, toLower(value), shrMakeLabel(value)};
    ValueText parts{{}, u"val", withoutRange(value)};
    TokenStream tokens(value);
    const auto function = tokens.next(TokenKind::Word);
    if (!function || !tokens.match(TokenKind::OpenParen)) return parts;
    parts.function = toLower(*function);
    if (auto argument = tokens.next(TokenKind::Word); argument && tokens.matchWord(u"for"))
        parts.argument = toLower(*argument);
    int depth = 1;
    while (depth > 0 && tokens.peek() != TokenKind::End && tokens.peek() != TokenKind::Malformed) {
        depth += tokens.peek() == TokenKind::OpenParen ? 1 : tokens.peek() == TokenKind::CloseParen ? -1 : 0;
        tokens.match(tokens.peek());
    }
    if (tokens.match(TokenKind::End)) parts.heading = shrMakeLabel(parts.function + u" of " + parts.argument);
    return parts;
}

// Returns the appearance of an object as attributes of a style, such as "font.height=-9 color=255".
std::u16string appearanceOf(RVGob& object) {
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

class LayoutWriter {
 public:
    LayoutWriter(RVInstance& crosstab, const CrosstabLists& lists, std::vector<LayoutColumn> columns,
                 const RVInstance* former)
        : crosstab_(crosstab), lists_(lists), columns_(std::move(columns)) {
        if (former) copyAppearance(*former);
    }

    std::u16string write() {
        addColumns();
        RVInstance scale;
        const auto style = rvStyleDescParse(
            scale, u"style(type=crosstab) rowvane(units=" +
                       fromUtf8(std::to_string(static_cast<int>(crosstab_.units))) + u")" + appearance_);
        DefinitionWriter writer(scale, style, results_);
        writer.crosstab(layout_);
        std::u16string statement;
        writeCrosstab(statement, lists_, findCrosstab(crosstab_)->sourceNames);
        return reportStatement() + tableStatement() + writer.take() + statement;
    }

 private:
    void copyAppearance(const RVInstance& former);
    void addColumns();
    void add(std::u16string name, std::u16string label);
    std::u16string reportStatement();
    std::u16string tableStatement();

    RVInstance& crosstab_;
    const CrosstabLists& lists_;
    std::vector<LayoutColumn> columns_;
    RVInstance report_;  // for writing the data source
    std::vector<ResultColumn> results_;
    CrosstabLayout layout_;
    std::u16string appearance_;
    std::set<std::u16string> names_;
};

void LayoutWriter::copyAppearance(const RVInstance& former) {
    const auto follow = [&](const RVBand& band, RVGobKind kind, std::u16string_view statement) {
        for (auto& object : band.objects()) {
            if (object->kind() != kind) continue;
            appearance_.append(u" ").append(statement).append(u"(") += appearanceOf(*object) + u")";
            return;
        }
    };
    follow(*former.headers.back(), RVGobKind::Text, u"text");
    follow(*former.detail, RVGobKind::Column, u"column");
}

void LayoutWriter::add(std::u16string name, std::u16string label) {
    name = rvFreeName(std::move(name), names_);
    LayoutColumn& from = columns_[results_.size()];
    RVColumnDef& column = from.definition;
    column.name = column.databaseName = name;
    constexpr int usualNumber = 12, usualText = 20;
    const bool isNumeric = isNumber(column.type);
    results_.push_back({.number = report_.table->columnCount() + 1,
                        .name = std::move(name),
                        .heading = std::move(label),
                        .isNumber = isNumeric,
                        .hasCodeTable = !column.values.empty(),
                        .characters = from.characters > 0 ? from.characters
                                      : isNumeric         ? usualNumber
                                                          : usualText,
                        .format = std::move(from.format),
                        .attributes = std::move(from.attributes)});
    report_.table->addColumn(std::move(column));
}

void LayoutWriter::addColumns() {
    report_.table = makeOwned<RVTableBlock>();
    for (const std::u16string& row : splitList(lists_.rows)) {
        const bool named = isName(row);
        const std::u16string& heading = columns_[results_.size()].heading;
        add(named ? toLower(row) : u"row_column", !heading.empty() ? heading
                                                  : named          ? shrMakeLabel(row)
                                                                   : row);
    }
    layout_.rowColumns = static_cast<int>(results_.size());
    std::vector<std::u16string> totals;  // "sum_amount"
    for (const std::u16string& expression : splitList(lists_.values)) {
        const ValueText value = partsOf(expression);
        add(value.argument, value.heading);
        layout_.functions.push_back(results_.back().isNumber ? totalFunction(expression) : std::u16string());
        const std::u16string& total = layout_.functions.back();
        totals.push_back((total.empty() || value.function.empty() ? total : value.function) + u'_' +
                         value.argument);
    }
    for (const std::u16string& column : splitList(lists_.columns))
        layout_.headers.push_back(headerReference(column));
    layout_.title = headerTitle(lists_.columns);
    layout_.longestHeaders = std::move(columns_.back().over);
    for (std::size_t level = 1; level <= layout_.headers.size(); ++level)
        for (const std::u16string& name : totals)
            layout_.totals.push_back(
                rvFreeName(level < layout_.headers.size() ? name : u"grand_" + name, names_));
}

// Returns the statement "rowvane(…)" of the crosstab, with its units, margins and colors.
std::u16string LayoutWriter::reportStatement() {
    const std::u16string syntax = describeProperties(crosstab_, u"rowvane.syntax");
    TokenStream tokens(syntax);
    while (!tokens.match(TokenKind::CloseParen)) tokens.match(tokens.peek());
    return syntax.substr(0, tokens.mark()) + u"\r\n";
}

std::u16string LayoutWriter::tableStatement() {
    RVTableSource& source = report_.table->source = crosstab_.table->source;
    source.sort.clear();
    source.filter = nullptr;
    source.crosstabData.clear();
    for (int row = 0; row < layout_.rowColumns; ++row)
        source.sort.push_back(
            {std::make_shared<RVExprRoot>(RootKind::Any, results_[static_cast<std::size_t>(row)].name)});
    RVDescribeContext context(report_);
    RVTable().writeSyntax(context);
    return context.output;
}

}  // namespace

std::u16string writeLayout(RVInstance& crosstab, const CrosstabLists& lists,
                           std::vector<LayoutColumn> columns, const RVInstance* former) {
    return LayoutWriter(crosstab, lists, std::move(columns), former).write();
}

std::u16string headerReference(std::u16string_view column) {
    return u'@' + (isName(column) ? std::u16string(column) : u"col");
}

std::u16string headerTitle(std::u16string_view columns) {
    std::u16string title;
    for (const std::u16string& column : splitList(columns)) {
        if (!title.empty()) title += u", ";
        title += isName(column) ? shrMakeLabel(column) : column;
    }
    return title;
}

}  // namespace rowvane
