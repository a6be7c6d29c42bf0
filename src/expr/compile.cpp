/*
 * Compiles attribute text into a shared root that holds a literal, an expression tree or both. The
 * text is split at a tab where the caller allows it, the literal is read by kind, and the
 * expression is parsed, checked against the wanted kind and bound to its aggregates. A failed
 * compilation gives null and, on request, a message; a second parse then finds the word to show to
 * the user. Requests by text go through a small cache, and sort keys have their own loop over the
 * same parser.
 */
#include "expr/compile.h"

#include <algorithm>
#include <utility>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/aggregate.h"
#include "expr/parser.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/values/datetime_text.h"
#include "platform/values/number_text.h"
#include "platform/window/user_interface.h"

namespace rowvane {

using Type = RVExprType;

namespace {

RootKind kindFor(Type type) {
    switch (type) {
        case Type::String:
            return RootKind::Text;
        case Type::Number:
            return RootKind::Number;
        case Type::Boolean:
            return RootKind::Boolean;
        case Type::Time:
            return RootKind::Time;
        case Type::DateTime:
            return RootKind::DateTime;
        case Type::Decimal:
            return RootKind::Decimal;
        case Type::Bitmap:
            return RootKind::Bitmap;
        default:
            return RootKind::Untyped;
    }
}

// Returns the message for an expression whose type doesn't fit the attribute; 0 if it does.
int mismatch(RootKind wanted, Type type) {
    const RootKind kind = kindFor(type);
    // Numbers and decimals are interchangeable here: an attribute that wants one of them, or a
    // measure, accepts an expression of either type.
    const bool isNumber = kind == RootKind::Number || kind == RootKind::Decimal;
    switch (wanted) {
        case RootKind::Any:
            return kind == RootKind::Untyped ? text_id::BitmapExpected : 0;
        case RootKind::Number:
        case RootKind::Measure:
        case RootKind::Decimal:
            return isNumber ? 0 : text_id::NumberExpected;
        case RootKind::Text:
        case RootKind::Format:
        case RootKind::Pointer:
            return kind == RootKind::Text ? 0 : text_id::StringExpected;
        case RootKind::Boolean:
            return kind == RootKind::Boolean ? 0 : text_id::BooleanExpected;
        case RootKind::Time:
            return kind == RootKind::Time ? 0 : text_id::TimeExpected;
        case RootKind::Date:
        case RootKind::DateTime:
            return kind == wanted ? 0 : text_id::DateTimeExpected;
        default:
            return wanted == kind ? 0 : text_id::BitmapExpected;
    }
}

// Tells a Boolean literal from an expression. Empty text counts as a switch word, so it is read as
// the literal false and not parsed.
bool isSwitchWord(std::u16string_view text) {
    constexpr std::u16string_view words[] = {u"", u"0", u"1", u"no", u"yes", u"false", u"true"};
    return std::ranges::any_of(words, [text](auto word) { return equalCaseBlind(word, text); });
}

// Parses the literal of an attribute. Returns 0 or the id of a message.
int readLiteral(RVExprRoot& root, std::u16string_view text) {
    switch (root.kind) {
        case RootKind::Boolean:
            // A word other than these gives false without an error, so "no", "0" and empty text
            // need no test of their own.
            root.literal = equalCaseBlind(text, u"yes") || equalCaseBlind(text, u"true") || text == u"1";
            return 0;
        case RootKind::Number:
        case RootKind::Measure: {
            const PlainNumber number = shrNumberTextPrepare(text, NumberForm::Invariant);
            if (!number.isValid) return text_id::NumberExpected;
            if (root.kind == RootKind::Number) {
                root.literal = textToDouble(number.text);
            } else {
                root.literal = textToLong(number.text);
            }
            return 0;
        }
        case RootKind::Time:
            root.literal = parseDateTime(text, DateTimeKind::Time);
            return 0;
        case RootKind::DateTime:
            root.literal = parseDateTime(text, DateTimeKind::DateTime);
            return 0;
        case RootKind::Text:
        case RootKind::Format:
        case RootKind::Pointer:
        case RootKind::Bitmap:
            root.literal = std::u16string(text);
            return 0;
        // Kinds without a case here, such as Decimal, keep the literal that the root was created
        // with and report no error.
        default:
            return 0;
    }
}

RVAttribute rootOf(RVInstance& instance, RVExprNode tree, RootKind kind, std::u16string_view source) {
    // Aggregates are bound while the tree is still a local value, before it moves into the shared
    // root. Trees from the parser have to pass through here; rvExprFromColumn can skip it because
    // its single column node contains no aggregate.
    rvExprBindAggregates(instance, tree);
    auto root = std::make_shared<RVExprRoot>(kind, std::u16string(source));
    root->tree = makeOwned<RVExprNode>(std::move(tree));
    return root;
}

RVAttribute compileList(RVInstance& instance, std::u16string_view text, RVExprParser& parser) {
    std::vector<RVExprNode> items;
    // An empty list returns null with no error set by this function, so the caller can tell it
    // from a faulty list by the missing message.
    if (parser.tokens.match(TokenKind::End)) return nullptr;
    do {
        items.push_back(parser.expression());
        Type type = rvExprStaticType(items.back());
        if (!items.back()) {
            parser.fail(text_id::ExpressionNotValid);
        } else if (type == Type::Bitmap || type == Type::Unknown) {
            parser.fail(text_id::BitmapExpected);
        }
        // Checked after each item, so that the first bad item ends the loop and its reason is the
        // one reported.
        if (parser.error != 0) return nullptr;
    } while (parser.tokens.matchOperator(u","));
    if (!parser.tokens.match(TokenKind::End)) {
        parser.fail(text_id::ExpressionNotValid);
        return nullptr;
    }
    return rootOf(instance, RVExprNode(RVExprOpcode::List, std::move(items)), RootKind::List, text);
}

}  // namespace

RVAttribute rvExprCompile(RVInstance& instance, std::u16string_view text, RootKind kind, Split split,
                          std::u16string* message) {
    auto refuse = [message](int reason) -> RVAttribute {
        // Reason 0 means that there is nothing to compile. The result is still null, but the
        // message stays empty, and expressionFault relies on that.
        if (message && reason != 0) *message = rvMessageFormat(reason).value_or(u"");
        return nullptr;
    };
    if (message) message->clear();

    // A tab in a list is ordinary text for the parser and doesn't separate a literal from an
    // expression.
    if (kind == RootKind::List) split = Split::Whole;
    // With a split, "0", a tab and "price * 2" give the literal "0" and the expression "price *
    // 2". Without a tab, the whole text is the expression, or the literal if split allows one.
    std::size_t tab = split == Split::Whole ? text.npos : text.find(u'\t');
    std::u16string_view expression = tab == text.npos ? text : text.substr(tab + 1);
    bool literalOnly = split == Split::LiteralOrExpression && tab == text.npos;
    // Filters and validation rules have no literal.
    if (kind == RootKind::Boolean && !isSwitchWord(text)) literalOnly = false;
    RVExprRoot literal(kind);
    // If there is no tab, substr(0, npos) takes the whole text, so this one call serves both the
    // pure literal and the part before the tab. The literal is checked before the expression, so
    // its error is reported first.
    if (literalOnly || tab != text.npos)
        if (int reason = readLiteral(literal, text.substr(0, tab)); reason != 0) return refuse(reason);
    if (literalOnly) {
        auto root = std::make_shared<RVExprRoot>(kind, std::u16string(text));
        root->literal = std::move(literal.literal);
        return root;
    }

    RVExprParser parser(instance, expression);
    if (kind == RootKind::List) {
        RVAttribute list = compileList(instance, text, parser);
        return list ? list : refuse(parser.error);
    }
    RVExprNode tree = parser.expression();
    bool empty = !tree && parser.tokens.peek() == TokenKind::End;
    // Text left over after a complete expression is an error: "1 2" yields a tree for "1", but the
    // remaining "2" makes the compilation fail. Empty text is exempt and ends as null without an
    // error from this line.
    if (!empty && !parser.tokens.match(TokenKind::End)) parser.fail(text_id::ExpressionNotValid);
    if (tree) {
        if (int reason = mismatch(kind, rvExprStaticType(tree)); reason != 0) parser.fail(reason);
    }
    if (!tree || parser.error != 0) return refuse(parser.error);
    // mismatch has already refused untyped results for Any, so the root always gets a concrete
    // kind here.
    if (kind == RootKind::Any) kind = kindFor(rvExprStaticType(tree));
    RVAttribute root = rootOf(instance, std::move(tree), kind, text);
    // The literal from before the tab stays next to the tree. Evaluation falls back to it when the
    // tree gives null.
    root->literal = std::move(literal.literal);
    return root;
}

std::u16string messageCaption(const RVInstance& instance) {
    return instance.messageTitle.empty() ? stringOrNotice(text_id::Rowvane) : instance.messageTitle;
}

// Returns the token at which the expression becomes invalid.
static std::u16string whereToLook(RVExprParser& parser) {
    const TokenKind kind = parser.tokens.peek();
    if (kind == TokenKind::End) return {};
    const auto token = parser.tokens.next(kind);
    return token && !token->empty() ? u" Look at \"" + std::u16string(*token) + u"\"." : std::u16string();
}

std::u16string expressionFault(RVInstance& instance, std::u16string_view text, RootKind kind, Split split) {
    std::u16string fault;
    if (rvExprCompile(instance, text, kind, split, &fault) || fault.empty()) return fault;
    const std::size_t tab = split == Split::Whole ? text.npos : text.find(u'\t');
    // The compiler doesn't hand back its parser, so the text is parsed again to bring a new one to
    // the place where the first stopped. The split has to be the same as in the compilation, or
    // the word shown would come from other text.
    RVExprParser parser(instance, tab == text.npos ? text : text.substr(tab + 1));
    parser.expression();
    return fault + whereToLook(parser);
}

RVAttribute rvExprCompileReport(RVInstance& instance, std::u16string_view text, RootKind kind) {
    RVAttribute root = rvExprCompile(instance, text, kind, Split::Whole);
    // The text is compiled again only after a failure, to obtain the message. Empty text gives
    // null with an empty message, so no box appears and messageText keeps its earlier value.
    const std::u16string message = root ? std::u16string() : expressionFault(instance, text, kind);
    // Stored even if noUserPrompt suppresses the message box, so the reason remains available to
    // the program.
    if (!message.empty()) instance.messageText = message;
    if (!message.empty() && !instance.noUserPrompt)
        showMessageBox(
            {{}, message, messageCaption(instance), MessageBox::exclamation | MessageBox::taskModal});
    return root;
}

RVAttribute rvExprForRequest(RVInstance& instance, std::u16string_view text, RootKind kind) {
    constexpr std::size_t mostRequests = 8;
    if (!instance.table) return rvExprCompileReport(instance, text, kind);
    std::vector<RequestedExpression>& known = instance.evaluation.requests;
    const std::uint64_t generation = instance.table->log.generation();
    // The exchange stores the current generation and compares the previous one in a single step. A
    // difference drops the whole cache, because the compiled aggregates belong to the earlier
    // state of the rows.
    if (std::exchange(instance.evaluation.requestsGeneration, generation) != generation) known.clear();
    auto found = std::ranges::find_if(known, [&](const RequestedExpression& request) {
        return request.kind == kind && request.text == text;
    });
    if (found == known.end()) {
        RVAttribute compiled = rvExprCompileReport(instance, text, kind);
        // Failures aren't cached, so a faulty text is compiled and reported again at each request.
        if (!compiled) return nullptr;
        // The last element is the one unused for longest. Removing it before the insertion keeps
        // the cache at eight entries or fewer.
        if (known.size() == mostRequests) known.pop_back();
        found = known.insert(known.end(), {std::u16string(text), kind, std::move(compiled)});
    }
    // Moves the found entry to the front and shifts those before it by one: with A, B, C, a
    // request for C gives C, A, B. A new entry is inserted at the end and takes the same way.
    std::rotate(known.begin(), found, found + 1);  // the least recently used one is removed first
    return known.front().compiled;
}

// The table has to exist and the number has to be one of its columns; neither is checked here. The
// source text is the column's name if that starts with a letter, and otherwise a form such as
// "#3".
RVAttribute rvExprFromColumn(const RVInstance& instance, int number) {
    const RVColumnDef& column = instance.table->column(number);
    RVExprNode reference(columnForm(column.type));
    if (!reference) return nullptr;
    reference.column = static_cast<std::uint16_t>(number);
    bool named = !column.name.empty() && isLetter(column.name[0]);
    auto root = std::make_shared<RVExprRoot>(kindFor(rvExprStaticType(reference)),
                                             named ? column.name : formatText(u"#%d", {number}));
    root->tree = makeOwned<RVExprNode>(std::move(reference));
    return root;
}

namespace {

// Parses a column number with a sort order, such as "3A" or "3D". The "A" remains in the stream.
std::optional<SortKey> numberedSortKey(const RVInstance& instance, TokenStream& tokens) {
    const std::size_t start = tokens.mark();
    const TokenKind kind = tokens.peek();
    // The tokenizer reads "3D" as one decimal constant, so the sort letter arrives inside the
    // token and is cut off below. In "3A" the token is just the integer "3".
    const bool descending = kind == TokenKind::Decimal;
    if (!descending && kind != TokenKind::Integer) return std::nullopt;
    std::u16string_view digits = *tokens.next(kind);
    if (descending) digits.remove_suffix(1);
    // Setting bit 32 turns an ASCII capital into its small letter, so "3A" and "3a" are treated
    // alike. A plain "3" has no order and is left to the expression parser.
    const bool ordered = descending || (tokens.nextCharacter() | 32) == u'a';
    const int column = textToLong(digits);
    // The test for a point refuses "3.5D", which is also a decimal token but can't be a column
    // number.
    if (ordered && digits.find(u'.') == digits.npos && column >= 1 && column <= instance.table->columnCount())
        if (RVAttribute expression = rvExprFromColumn(instance, column))
            return SortKey{std::move(expression), descending};
    // The number was already consumed, so the stream goes back to let the caller parse the same
    // text as an ordinary expression.
    tokens.rewind(start);
    return std::nullopt;
}

}  // namespace

// Returns no value if a key can't be parsed, but an empty vector for empty text, so callers can
// tell "no sorting" from an error.
std::optional<std::vector<SortKey>> rvExprCompileSortKeys(RVInstance& instance, std::u16string_view text,
                                                          std::u16string* message) {
    struct Order {
        std::u16string_view word;
        bool descending, codeOrder;
    };
    static constexpr Order orders[] = {
        {u"a", false, false},         {u"ascending", false, false}, {u"asc", false, false},
        {u"i", false, false},         {u"ai", false, false},        {u"d", true, false},
        {u"descending", true, false}, {u"desc", true, false},       {u"di", true, false},
        {u"s", false, true},          {u"as", false, true},         {u"ds", true, true},
    };

    std::vector<SortKey> keys;
    RVExprParser parser(instance, text);
    while (!parser.tokens.match(TokenKind::End)) {
        std::optional<SortKey> numbered = numberedSortKey(instance, parser.tokens);
        SortKey key = numbered.value_or(SortKey());
        if (!numbered) {
            std::size_t start = parser.tokens.mark();
            RVExprNode tree = parser.expression();
            if (!tree) {
                parser.fail(text_id::ExpressionNotValid);
                if (message) *message = rvMessageFormat(parser.error).value_or(u"") + whereToLook(parser);
                return std::nullopt;
            }
            RootKind kind = kindFor(rvExprStaticType(tree));
            if (kind == RootKind::Bitmap || kind == RootKind::Untyped) break;
            // The marks before and after parsing enclose this key alone. In "price d, name", the
            // first source is "price", without the order word.
            std::u16string_view source = trimSpace(text.substr(start, parser.tokens.mark() - start));
            key.expression = rootOf(instance, std::move(tree), kind, source);
        }
        // The first matching word sets both flags. Without a match they keep their values, so "3D"
        // stays descending. For "3A", the "A" left in the stream is matched here.
        for (auto& order : orders) {
            if (!parser.tokens.matchWord(order.word)) continue;
            key.descending = order.descending;
            key.codeOrder = order.codeOrder;
            break;
        }
        keys.push_back(std::move(key));
        // The result isn't tested, so the comma between keys is optional and one at the end does
        // no harm.
        parser.tokens.matchOperator(u",");
    }
    return keys;
}

}  // namespace rowvane
