#include "core/definition/describe_write.h"

#include <charconv>
#include <cmath>

#include "platform/text/lexer.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

void startAnswer(RVDescribeContext& context) {
    if (context.answered) context.output += u'\n';
    context.answered = true;
}

}  // namespace

std::u16string sortText(const std::vector<SortKey>& keys) {
    std::u16string text;
    for (const SortKey& key : keys) {
        if (!text.empty()) text += u", ";
        text += key.expression->source;
        if (key.expression->placeholder) continue;  // a whole text that nothing could be made of
        text += key.codeOrder ? (key.descending ? u" ds" : u" s") : (key.descending ? u" D" : u" A");
    }
    return text;
}

void writeNumber(std::u16string& out, std::int64_t number) {
    char digits[24];
    auto end = std::to_chars(digits, digits + sizeof digits, number).ptr;
    out.append(digits, end);
}

std::u16string numberText(std::int64_t number) {
    std::u16string text;
    writeNumber(text, number);
    return text;
}

void writeDouble(std::u16string& out, double number) {
    constexpr double exact = 1e15;  // whole numbers below
    if (std::abs(number) < exact && number == std::trunc(number))
        return writeNumber(out, static_cast<std::int64_t>(number));
    char digits[32];
    auto end = std::to_chars(digits, digits + sizeof digits, number).ptr;
    out.append(digits, end);
}

void writeWord(std::u16string& out, std::u16string_view name, std::u16string_view word) {
    TokenStream tokens(word);
    const bool isBare = tokens.next(TokenKind::Word) == word && word == toLower(word);
    if (!isBare) return writeQuoted(out, name, word);
    out.append(name).append(u"=").append(word).append(u" ");
}

void writeQuoted(std::u16string& out, std::u16string_view name, std::u16string_view text) {
    out.append(name).append(u"=");
    appendQuotedSyntax(out, text);
    out += u' ';
}

void answerNumber(RVDescribeContext& context, std::int64_t number) {
    startAnswer(context);
    writeNumber(context.output, number);
}

void answerText(RVDescribeContext& context, std::u16string_view text) {
    startAnswer(context);
    context.output += text;
}

void answerYesNo(RVDescribeContext& context, bool value) {
    answerText(context, value ? u"yes" : u"no");
}

void answerExpression(RVDescribeContext& context, const RVAttribute& attribute, std::u16string_view absent) {
    startAnswer(context);
    if (!attribute) {
        context.output += absent;
        return;
    }
    const std::u16string& text = attribute->source;
    bool plain = text.find_first_of(u"?!\t\n") == text.npos && !text.starts_with(u'"');
    if (plain) {
        context.output += text;
        return;
    }
    context.output += u'"';
    for (char16_t c : text) {
        if (c == u'"') context.output += u'~';
        context.output += c;
    }
    context.output += u'"';
}

}  // namespace rowvane
