#include "core/definition/syntax_read.h"

#include "core/definition/describe_write.h"
#include "core/expression.h"
#include "core/instance.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

using Mode = RVSyntaxContext::Mode;

std::int32_t toInteger(std::u16string_view digits, bool negative) {
    std::int64_t value = 0;
    for (char16_t c : digits)
        value = std::min<std::int64_t>(value * 10 + (c - u'0'), std::int64_t{INT32_MAX} + 1);
    return static_cast<std::int32_t>(negative ? -value : std::min<std::int64_t>(value, INT32_MAX));
}

std::optional<std::int32_t> readQuotedInteger(TokenStream& tokens) {
    auto text = tokens.next(TokenKind::String);
    if (!text) return std::nullopt;
    bool negative = text->starts_with(u'-');
    if (negative || text->starts_with(u'+')) text->remove_prefix(1);
    if (text->find_first_not_of(u"0123456789") != text->npos) return std::nullopt;
    return toInteger(*text, negative);
}

std::optional<bool> yesNo(std::u16string_view word) {
    std::u16string lower = toLower(word);
    if (lower == u"yes" || lower == u"true") return true;
    if (lower == u"no" || lower == u"false") return false;
    return std::nullopt;
}

// Modify also allows numbers without quotes, and yes or no for boolean values.
std::optional<std::u16string> readBareExpression(TokenStream& tokens, RootKind kind) {
    bool number = kind == RootKind::Number;
    if (kind == RootKind::Measure || number) {
        std::u16string text;
        if (tokens.matchOperator(u"-")) text = u"-";
        for (TokenKind token : {TokenKind::Integer, TokenKind::Number, TokenKind::Decimal}) {
            if (token != TokenKind::Integer && !number) break;
            if (auto digits = tokens.next(token)) return text.append(*digits);
        }
        if (!text.empty()) return std::nullopt;
    }
    if (auto text = tokens.next(TokenKind::String)) return std::u16string(*text);

    bool takesWord =
        kind == RootKind::Text || kind == RootKind::Boolean || kind == RootKind::Measure || number;
    auto word = takesWord ? tokens.next(TokenKind::Word) : std::nullopt;
    auto value = word ? yesNo(*word) : std::nullopt;
    bool isAnswer = word && (equalCaseBlind(*word, u"yes") || equalCaseBlind(*word, u"no"));
    if (!value || (kind == RootKind::Text && !isAnswer)) return std::nullopt;
    if (kind == RootKind::Text || kind == RootKind::Boolean) return std::u16string(*word);
    return *value ? u"1" : u"0";
}

RVAttribute shared(RVSyntaxContext& context, RVAttribute attribute) {
    if (!attribute->isLiteral() || attribute->placeholder) return attribute;
    auto [first, last] = context.constants.equal_range(attribute->source);
    for (auto known = first; known != last; ++known)
        if (known->second->kind == attribute->kind && known->second->axis == attribute->axis)
            return known->second;
    context.constants.emplace(attribute->source, attribute);
    return attribute;
}

}  // namespace

std::optional<std::int32_t> readInteger(RVSyntaxContext& context) {
    TokenStream& tokens = context.tokens;
    bool definition = context.mode == Mode::Definition;
    bool enclosed = definition && tokens.match(TokenKind::OpenParen);
    auto sign = tokens.next(TokenKind::Operator);
    auto digits = tokens.next(TokenKind::Integer);
    if (!digits) return definition ? std::nullopt : readQuotedInteger(tokens);
    std::int32_t value = toInteger(*digits, sign == u"-");
    if (enclosed) tokens.match(TokenKind::CloseParen);
    return value;
}

std::optional<bool> readYesNo(RVSyntaxContext& context) {
    auto word = context.tokens.next(TokenKind::Word);
    if (!word && context.mode == Mode::Modify) word = context.tokens.next(TokenKind::String);
    return word ? yesNo(*word) : std::nullopt;
}

std::optional<std::u16string> readString(RVSyntaxContext& context) {
    auto text = context.tokens.next(TokenKind::String);
    return text ? std::optional<std::u16string>(*text) : std::nullopt;
}

std::optional<std::u16string> readWord(RVSyntaxContext& context) {
    auto word = context.tokens.next(TokenKind::Word);
    return word ? std::optional(toLower(*word)) : std::nullopt;
}

RVAttribute readExpression(RVSyntaxContext& context, RootKind kind, Axis axis) {
    bool definition = context.mode == Mode::Definition;
    auto text = definition ? readString(context) : readBareExpression(context.tokens, kind);
    return text ? attributeOf(context, std::move(*text), kind, axis) : nullptr;
}

RVAttribute attributeOf(RVSyntaxContext& context, std::u16string text, RootKind kind, Axis axis) {
    const bool definition = context.mode == Mode::Definition;
    const bool whole = kind == RootKind::Any || (definition && kind == RootKind::Number);
    std::u16string reason;
    RVAttribute attribute = rvExprCompile(context.instance, text, kind,
                                          whole ? Split::Whole : Split::LiteralOrExpression, &reason);
    if (!attribute) {
        if (!definition) {
            context.instance.messageText = text + u": " + reason;  // host programs can read it later
            return nullptr;
        }
        attribute = std::make_shared<RVExprRoot>(kind, std::move(text));
        attribute->placeholder = true;
        context.placeholders.push_back(attribute);
    }
    attribute->axis = axis;
    if (!attribute->isLiteral() && !whole) context.instance.hasExpressionAttributes = true;
    return shared(context, std::move(attribute));
}

std::optional<std::vector<SortKey>> readSort(RVSyntaxContext& context) {
    auto text = readString(context);
    return text ? sortOf(context, std::move(*text)) : std::nullopt;
}

std::optional<std::vector<SortKey>> sortOf(RVSyntaxContext& context, std::u16string text) {
    auto keys = rvExprCompileSortKeys(context.instance, text);
    if (keys || context.mode == Mode::Modify) return keys;
    auto waiting = std::make_shared<RVExprRoot>(RootKind::Text, std::move(text));
    waiting->placeholder = true;
    return std::vector<SortKey>{{std::move(waiting), false, false}};
}

bool readKeywordNumber(RVSyntaxContext& context) {
    context.keywordNumber.reset();
    if (!context.tokens.match(TokenKind::OpenParen)) return true;
    context.keywordNumber = readInteger(context);
    return context.keywordNumber && context.tokens.match(TokenKind::CloseParen);
}

bool syntaxError(RVSyntaxContext& context, std::u16string_view reason) {
    if (!context.error.empty()) return false;
    const auto place = context.tokens.place();
    context.error = rvMessageFormat(text_id::IncorrectSyntax, {place.line, place.column}).value_or(u"");
    if (!reason.empty()) context.error.append(u" ").append(reason);
    return false;
}

}  // namespace rowvane
