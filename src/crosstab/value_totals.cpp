#include "crosstab/value_totals.h"

#include <algorithm>
#include <optional>

#include "platform/text/lexer.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

std::u16string totalOf(std::u16string_view function) {
    constexpr std::u16string_view all[] = {u"sum", u"max", u"min", u"count", u"avg"};
    std::u16string total = toLower(function);
    if (std::ranges::count(all, total) == 0) return {};
    return total == u"count" ? u"sum" : total;  // the total of several counts is their sum
}

// Reads an expression such as "(sum(income for crosstab) - sum(cost for crosstab)) / 1000". The functions
// return the total function of each part, an empty string for constants, or nothing if totals can't be
// computed.
class ValueReader {
 public:
    explicit ValueReader(std::u16string_view value) : tokens_(value) {}

    using Total = std::optional<std::u16string>;
    Total whole() {
        Total total = sum();
        return tokens_.match(TokenKind::End) ? total : std::nullopt;
    }

 private:
    Total sum();
    Total product();
    Total factor();
    Total call();

    TokenStream tokens_;
    int nesting_ = 0;
};

ValueReader::Total ValueReader::sum() {
    bool isSum = tokens_.matchOperator(u"-");
    Total total = product();
    while (total && (tokens_.matchOperator(u"+") || tokens_.matchOperator(u"-"))) {
        isSum = true;
        if (product() != total) return std::nullopt;
    }
    // The maximum of a difference isn't the difference of the maxima. A constant would be added once for each
    // column.
    if (isSum && total != u"sum" && total != u"avg") return std::nullopt;
    return total;
}

ValueReader::Total ValueReader::product() {
    Total total = factor();
    while (total) {
        const bool isDivided = tokens_.matchOperator(u"/");
        if (!isDivided && !tokens_.matchOperator(u"*")) break;
        const Total other = factor();
        if (!other || (!other->empty() && (isDivided || !total->empty()))) return std::nullopt;
        if (total->empty()) total = other;
    }
    return total;
}

ValueReader::Total ValueReader::factor() {
    constexpr int deepest = 20;
    if (tokens_.match(TokenKind::OpenParen)) {
        if (++nesting_ > deepest) return std::nullopt;
        Total total = sum();
        --nesting_;
        return tokens_.match(TokenKind::CloseParen) ? total : std::nullopt;
    }
    for (const TokenKind constant : {TokenKind::Integer, TokenKind::Number, TokenKind::Decimal})
        if (tokens_.match(constant)) return std::u16string();
    return call();
}

ValueReader::Total ValueReader::call() {
    const auto function = tokens_.next(TokenKind::Word);
    std::u16string total = function ? totalOf(*function) : std::u16string();
    if (total.empty() || !tokens_.match(TokenKind::OpenParen)) return std::nullopt;
    bool isOfCell = false, isDistinct = false;
    for (int depth = 1; depth > 0;) {
        if (tokens_.peek() == TokenKind::End || tokens_.peek() == TokenKind::Malformed) return std::nullopt;
        if (depth == 1 && tokens_.matchWord(u"for")) {
            isOfCell = tokens_.matchWord(u"crosstab");
            isDistinct = tokens_.matchWord(u"distinct");
            continue;
        }
        depth += tokens_.peek() == TokenKind::OpenParen    ? 1
                 : tokens_.peek() == TokenKind::CloseParen ? -1
                                                           : 0;
        tokens_.match(tokens_.peek());
    }
    // A distinct value that is counted in one column can also occur in others, so the counts can't be added.
    const bool isChoice = total == u"max" || total == u"min";
    if (!isOfCell || (isDistinct && !isChoice)) return std::nullopt;
    return total;
}

}  // namespace

std::u16string totalFunction(std::u16string_view value) {
    return ValueReader(value).whole().value_or(std::u16string());
}

std::u16string formerTotalFunction(std::u16string_view value) {
    TokenStream tokens(value);
    const auto function = tokens.next(TokenKind::Word);
    return function && tokens.match(TokenKind::OpenParen) ? totalOf(*function) : std::u16string();
}

}  // namespace rowvane
