#include "core/describe.h"

#include "core/attribute_table.h"
#include "core/describe_write.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool describeEvaluate(RVDescribeContext& context, TokenStream& tokens) {
    if (!tokens.match(TokenKind::OpenParen)) return false;
    auto expression = tokens.next(TokenKind::String);
    if (!expression || !tokens.matchOperator(u",")) return false;
    const bool negative = tokens.matchOperator(u"-");
    auto row = tokens.next(TokenKind::Integer);
    if (!row || !tokens.match(TokenKind::CloseParen)) return false;
    auto value = evaluateText(context.instance, *expression, negative ? 0 : textToLong(*row));
    if (value) answerText(context, *value);
    return value.has_value();
}

bool describeColumnOf(RVDescribeContext& context, int column, std::u16string_view property) {
    context.object = context.instance.findColumnObject(column);
    context.column = column;
    return describeColumn(context, column, property) == Answer::Done;
}

bool describeNumberedColumn(RVDescribeContext& context, TokenStream& tokens) {
    auto digits = tokens.next(TokenKind::ColumnNumber);
    if (!digits || !tokens.match(TokenKind::Dot)) return false;
    int column = textToLong(*digits);
    auto property = tokens.next(TokenKind::Word);
    if (!property || column < 1 || column > context.instance.table->columnCount()) return false;
    return describeColumnOf(context, column, toLower(*property));
}

// "header[2].height": the band of a chain of page headers.
bool describeHeader(RVDescribeContext& context, TokenStream& tokens) {
    auto number = tokens.next(TokenKind::Integer);
    if (!number || !tokens.matchOperator(u"]") || !tokens.match(TokenKind::Dot)) return false;
    auto property = tokens.next(TokenKind::Word);
    RVBand* band = context.instance.header(textToLong(*number));
    return property && band && band->describe(context, toLower(*property)) == Answer::Done;
}

bool describeItem(RVDescribeContext& context, TokenStream& tokens) {
    if (context.crosstab && tokens.peek() == TokenKind::Word && belongsToCrosstab(tokens.peekText())) {
        RVDescribeContext own(*context.crosstab);
        own.output = std::move(context.output);
        own.answered = context.answered;
        own.tokens = &tokens;
        const bool done = describeItem(own, tokens);
        context.output = std::move(own.output);
        context.answered = own.answered;
        return done;
    }
    auto word = tokens.next(TokenKind::Word);
    if (!word) return describeNumberedColumn(context, tokens);
    std::u16string item = toLower(*word);
    std::size_t dot = item.find(u'.');
    if (dot == item.npos) return item == u"evaluate" && describeEvaluate(context, tokens);

    std::u16string_view name = std::u16string_view(item).substr(0, dot);
    std::u16string_view property = std::u16string_view(item).substr(dot + 1);
    RVInstance& instance = context.instance;
    if (name == u"rowvane") {
        if (property == u"header" && tokens.matchOperator(u"[")) return describeHeader(context, tokens);
        return instance.root->describe(context, property) == Answer::Done;
    }
    if (RVGob* gob = instance.findObject(name)) {
        context.object = gob;
        context.column = gob->tableColumn();
        return gob->describe(context, property) == Answer::Done;
    }
    int column = instance.table->findColumn(name);
    return column > 0 && describeColumnOf(context, column, property);
}

}  // namespace

bool belongsToCrosstab(std::u16string_view item) {
    constexpr std::u16string_view ofReport = u"rowvane.";
    if (!toLower(item).starts_with(ofReport)) return equalCaseBlind(item, u"evaluate");
    const AttributeTable::Entry* property = reportProperties().find(item.substr(ofReport.size()));
    return property && property->attribute->ofRows;
}

bool rvDescribe(RVDescribeContext& context, std::u16string_view request) {
    TokenStream tokens(request);
    context.tokens = &tokens;
    while (!tokens.match(TokenKind::End)) {
        if (describeItem(context, tokens)) continue;
        context.output += u'!';
        context.tokens = nullptr;
        return false;
    }
    context.tokens = nullptr;
    return true;
}

std::u16string rvDescribe(RVInstance& instance, std::u16string_view request) {
    RVDescribeContext context(instance);
    rvDescribe(context, request);
    return std::move(context.output);
}

}  // namespace rowvane
