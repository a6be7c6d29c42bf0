#include "data/update/update_method.h"

#include "core/attributes/attribute_table.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/expression.h"
#include "core/rows/table_block.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Reads what follows the name of the column: , orig, inout
bool readColumnArgument(RVSyntaxContext& context, RVMethodArg& argument) {
    argument.source = RVMethodArg::Source::Column;
    if (!context.tokens.matchOperator(u",")) return false;
    const auto version = readWord(context);
    if (version != u"orig" && version != u"new") return false;
    argument.original = version == u"orig";
    if (!context.tokens.matchOperator(u",")) return false;
    const auto direction = readWord(context);
    if (direction == u"in")
        argument.direction = RVMethodArg::Direction::In;
    else if (direction == u"out")
        argument.direction = RVMethodArg::Direction::Out;
    else if (direction == u"inout")
        argument.direction = RVMethodArg::Direction::InOut;
    else
        return false;
    return true;
}

// Reads the source of an argument: column=(…), compute=("total"), expression=("price * 2") or unused.
bool readArgumentSource(RVSyntaxContext& context, RVMethodArg& argument) {
    TokenStream& tokens = context.tokens;
    const auto kind = readWord(context);
    if (kind == u"unused") return true;
    if (!kind || !tokens.matchOperator(u"=") || !tokens.match(TokenKind::OpenParen)) return false;
    if (kind == u"expression") {
        argument.source = RVMethodArg::Source::Expression;
        argument.expression = readExpression(context, RootKind::Any);
        if (!argument.expression) return false;
    } else {
        auto name = readString(context);
        if (!name) return false;
        argument.column = std::move(*name);
        if (kind == u"compute")
            argument.source = RVMethodArg::Source::Compute;
        else if (kind != u"column" || !readColumnArgument(context, argument))
            return false;
    }
    return tokens.match(TokenKind::CloseParen);
}

// Reads an argument such as ("city", column=("city", new, in)).
bool readMethodArgument(RVSyntaxContext& context, RVMethodArg& argument) {
    TokenStream& tokens = context.tokens;
    if (!tokens.match(TokenKind::OpenParen)) return false;
    auto name = readString(context);
    if (!name || !tokens.matchOperator(u",")) return false;
    argument.name = std::move(*name);
    return readArgumentSource(context, argument) && tokens.match(TokenKind::CloseParen);
}

// Returns whether the method exists. Modify creates a method by its type; its name and arguments can only be
// set afterwards.
bool isThere(const RVSyntaxContext& context, const RVUpdateMethod& method) {
    return method.given || context.mode == RVSyntaxContext::Mode::Definition;
}

bool readMethodArguments(RVSyntaxContext& context, void* holder, const Attribute&) {
    std::vector<RVMethodArg> arguments;
    if (!isThere(context, *static_cast<RVUpdateMethod*>(holder)) ||
        !context.tokens.match(TokenKind::OpenParen))
        return false;
    while (context.tokens.peek() == TokenKind::OpenParen) {
        if (!readMethodArgument(context, arguments.emplace_back())) return false;
        context.tokens.matchOperator(u",");
    }
    if (!context.tokens.match(TokenKind::CloseParen)) return false;
    static_cast<RVUpdateMethod*>(holder)->arguments = std::move(arguments);
    return true;
}

template <typename SourceOf>
std::u16string methodArgumentsText(const RVUpdateMethod& method, SourceOf sourceOf) {
    std::u16string out = u"( ";
    for (const RVMethodArg& argument : method.arguments) {
        if (out.size() > 2) out += u", ";
        out += u"( ";
        appendQuotedSyntax(out, argument.name);
        out += u", ";
        switch (argument.source) {
            case RVMethodArg::Source::Column:
                out += u"COLUMN=(";
                appendQuotedSyntax(out, argument.column);
                out += argument.original ? u", ORIG, " : u", NEW, ";
                out += argument.direction == RVMethodArg::Direction::In    ? u"IN)"
                       : argument.direction == RVMethodArg::Direction::Out ? u"OUT)"
                                                                           : u"INOUT)";
                break;
            case RVMethodArg::Source::Compute:
                out += u"COMPUTE=(";
                appendQuotedSyntax(out, argument.column);
                out += u')';
                break;
            case RVMethodArg::Source::Expression:
                out += u"EXPRESSION=(";
                appendQuotedSyntax(out, sourceOf(*argument.expression));
                out += u')';
                break;
            case RVMethodArg::Source::Unused:
                out += u"UNUSED";
                break;
        }
        out += u')';
    }
    return out += u" )";
}

Answer describeMethodArguments(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVUpdateMethod& method = *static_cast<RVUpdateMethod*>(holder);
    bool any = method.given && !method.arguments.empty();
    const auto source = [](const RVExprRoot& expression) { return expression.source; };
    answerText(context, any ? methodArgumentsText(method, source) : u"!");
    return Answer::Done;
}

bool readMethodName(RVSyntaxContext& context, void* holder, const Attribute&) {
    RVUpdateMethod& method = *static_cast<RVUpdateMethod*>(holder);
    auto name = readString(context);
    if (!name || !isThere(context, method)) return false;
    method.name = std::move(*name);
    method.given = true;
    return true;
}

Answer describeMethodName(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVUpdateMethod& method = *static_cast<RVUpdateMethod*>(holder);
    std::u16string text = u"!";
    if (method.given) {
        text.clear();
        appendQuotedSyntax(text, method.name);
    }
    answerText(context, text);
    return Answer::Done;
}

constexpr Choice methodKinds[] = {{u"SQL", 0}, {u"SP", 1}};

bool readMethodKind(RVSyntaxContext& context, void* holder, const Attribute&) {
    RVUpdateMethod& method = *static_cast<RVUpdateMethod*>(holder);
    auto kind = readWord(context);
    const bool isModify = context.mode == RVSyntaxContext::Mode::Modify;
    if (!kind && isModify) kind = readString(context);
    for (const Choice& choice : methodKinds) {
        if (!kind || !equalCaseBlind(*kind, choice.word)) continue;
        method.procedure = choice.value != 0;
        method.given |= isModify;
        return true;
    }
    return false;
}

constexpr AttributeHooks methodKindHooks = {.read = readMethodKind};
constexpr AttributeHooks methodNameHooks = {.read = readMethodName, .describe = describeMethodName};
constexpr AttributeHooks methodArgumentHooks = {.read = readMethodArguments,
                                                .describe = describeMethodArguments};

// The same five rows for each of the three methods.
#define METHOD_ROWS(method)                                                                              \
    {.name = method u".method", .hooks = &methodNameHooks},                                              \
        {.name = method u".arguments", .hooks = &methodArgumentHooks},                                   \
        {.name = method u".method.arguments", .listed = false, .hooks = &methodArgumentHooks},           \
        {.name = method u".type",                                                                        \
         .field = at<&RVUpdateMethod::procedure>(),                                                      \
         .form = Form::Choice,                                                                           \
         .choices = methodKinds,                                                                         \
         .hooks = &methodKindHooks},                                                                     \
    {                                                                                                    \
        .name = method u".method.type", .field = at<&RVUpdateMethod::procedure>(), .form = Form::Choice, \
        .choices = methodKinds, .listed = false, .hooks = &methodKindHooks                               \
    }

constexpr Attribute deleteRows[] = {METHOD_ROWS(u"delete")};
constexpr Attribute insertRows[] = {METHOD_ROWS(u"insert")};
constexpr Attribute updateRows[] = {METHOD_ROWS(u"update")};
#undef METHOD_ROWS

}  // namespace

const AttributeTable& deleteMethodAttributes() {
    static const AttributeTable table{std::span(deleteRows)};
    return table;
}
const AttributeTable& insertMethodAttributes() {
    static const AttributeTable table{std::span(insertRows)};
    return table;
}
const AttributeTable& updateMethodAttributes() {
    static const AttributeTable table{std::span(updateRows)};
    return table;
}

void resolveMethodColumns(RVTableBlock& table) {
    for (RVUpdateMethod* method :
         {&table.source.deleteMethod, &table.source.insertMethod, &table.source.updateMethod}) {
        for (RVMethodArg& argument : method->arguments) {
            if (argument.source != RVMethodArg::Source::Column) continue;
            for (int column = 1; column <= table.columnCount(); ++column) {
                const RVColumnDef& definition = table.column(column);
                if (equalCaseBlind(definition.databaseName, argument.column) ||
                    equalCaseBlind(definition.name, argument.column))
                    argument.columnNumber = column;
            }
        }
    }
}

void writeMethod(RVDescribeContext& context, std::u16string_view name, const RVUpdateMethod& method) {
    std::u16string& out = context.output;
    if (!method.given) return;
    auto startClause = [&](std::u16string_view clause) {
        out.append(u" ").append(name).append(clause).append(u" = ");
    };
    startClause(u".method.type");
    out += method.procedure ? u"SP" : u"SQL";
    startClause(u".method");
    appendQuotedSyntax(out, method.name);
    if (!method.arguments.empty()) {
        startClause(u".method.arguments");
        out += methodArgumentsText(method, [&](const RVExprRoot& expression) {
            return writtenSource(context.instance, expression);
        });
    }
    out += u"\r\n";
}

}  // namespace rowvane
