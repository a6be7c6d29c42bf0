#include "core/definition/describe.h"

#include "core/definition/address.h"
#include "core/definition/describe_write.h"
#include "core/instance.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool describeEvaluate(RVDescribeContext& context) {
    TokenStream& tokens = *context.tokens;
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

bool describeItem(RVDescribeContext& context) {
    if (context.tokens->matchWord(u"evaluate")) return describeEvaluate(context);
    const std::optional<Address> address = readAddress(*context.tokens, context.instance, context.definition);
    if (!address) return false;
    Answer answer = Answer::Failed;
    const auto describe = [&](RVDescribeContext& own) {
        answer = address->object ? address->object->describe(own, address->property)
                                 : describeColumn(own, address->column, address->property);
    };
    if (address->report == &context.instance)
        describe(context);
    else
        context.continueWith(*address->report, describe);
    return answer == Answer::Done;
}

}  // namespace

std::u16string describeProperties(RVInstance& instance, std::u16string_view request) {
    return describeProperties(instance, nullptr, request);
}

std::u16string describeProperties(RVInstance& instance, RVInstance* definition, std::u16string_view request) {
    RVDescribeContext context(instance, definition);
    TokenStream tokens(request);
    context.tokens = &tokens;
    while (!tokens.match(TokenKind::End)) {
        if (describeItem(context)) continue;
        context.output += u'!';
        break;
    }
    return std::move(context.output);
}

}  // namespace rowvane
