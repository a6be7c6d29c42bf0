#include "data/retrieve/table_statement.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/definition/compile_finish.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/modify.h"
#include "core/definition/report_lists.h"
#include "core/definition/syntax_read.h"
#include "core/expression.h"
#include "core/instance.h"
#include "data/arrange.h"
#include "data/query/query_select.h"
#include "platform/database/graphic_select.h"
#include "platform/database/sql_text.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr std::size_t mostColumns = 1000;
constexpr int mostDecimals = 30;
// Stands for a dbname until one is read; an empty one is a name as well.
constexpr std::u16string_view noDatabaseName = u"\1";

struct TypeWord {
    const char16_t* word;
    RVColumnType type;
};

// The first word of a type is the one that is written.
constexpr TypeWord columnTypes[] = {
    {u"char", RVColumnType::Char},         {u"number", RVColumnType::Number},
    {u"datetime", RVColumnType::DateTime}, {u"date", RVColumnType::Date},
    {u"time", RVColumnType::Time},         {u"timestamp", RVColumnType::Timestamp},
    {u"blob", RVColumnType::Blob},         {u"decimal", RVColumnType::Decimal},
    {u"real", RVColumnType::Real},         {u"long", RVColumnType::Long},
    {u"ulong", RVColumnType::ULong},       {u"unsignedlong", RVColumnType::ULong},
};
constexpr TypeWord argumentTypes[] = {
    {u"string", RVColumnType::Char}, {u"number", RVColumnType::Number}, {u"datetime", RVColumnType::DateTime},
    {u"date", RVColumnType::Date},   {u"time", RVColumnType::Time},     {u"decimal", RVColumnType::Decimal},
};

template <std::size_t n>
const TypeWord* findType(const TypeWord (&types)[n], std::u16string_view word) {
    auto found =
        std::find_if(types, types + n, [&](const TypeWord& t) { return equalCaseBlind(t.word, word); });
    return found == types + n ? nullptr : found;
}
template <std::size_t n>
std::u16string_view typeWord(const TypeWord (&types)[n], RVColumnType type) {
    auto found = std::find_if(types, types + n, [&](const TypeWord& t) { return t.type == type; });
    return found == types + n ? u"" : found->word;
}

// --- Columns
// ------------------------------------------------------------------------------------------------

// type=char(20)
bool readType(RVSyntaxContext& context, void* holder, const Attribute&) {
    RVColumnDef& column = *static_cast<RVColumnDef*>(holder);
    auto word = readWord(context);
    const TypeWord* type = word ? findType(columnTypes, *word) : nullptr;
    if (!type) return false;
    column.type = type->type;
    if (column.type != RVColumnType::Char && column.type != RVColumnType::Decimal) return true;
    if (!context.tokens.match(TokenKind::OpenParen)) return false;
    auto length = readInteger(context);
    if (!length || *length < 0 || !context.tokens.match(TokenKind::CloseParen)) return false;
    column.length = column.type == RVColumnType::Decimal ? std::min(*length, mostDecimals) : *length;
    return true;
}

void writeType(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVColumnDef& column = *static_cast<RVColumnDef*>(holder);
    std::u16string_view word = typeWord(columnTypes, column.type);
    if (column.compute || word.empty()) return;
    context.output.append(u"type=").append(word);
    if (column.type == RVColumnType::Char || column.type == RVColumnType::Decimal) {
        context.output += u'(';
        writeNumber(context.output, column.length);
        context.output += u')';
    }
    context.output += u' ';
}

// A bare name is kept in lower case, a quoted one as it stands.
bool readName(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto name = readWord(context);
    if (!name) name = readString(context);
    if (!name) return false;
    static_cast<RVColumnDef*>(holder)->name = std::move(*name);
    return true;
}

void writeName(RVDescribeContext& context, void* holder, const Attribute&) {
    const std::u16string& name = static_cast<RVColumnDef*>(holder)->name;
    if (!name.empty()) writeWord(context.output, u"name", name);
}

void writeValues(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVColumnDef& column = *static_cast<RVColumnDef*>(holder);
    if (column.values.empty()) return;
    context.output += u"\r\n ";
    writeQuoted(context.output, u"values", column.values);
}

constexpr AttributeWays typeWays = {.read = readType, .write = writeType};
constexpr AttributeWays nameWays = {.read = readName, .write = writeName};
constexpr AttributeWays valuesWays = {.write = writeValues};
// The columns are numbered as they stand.
constexpr AttributeWays idWays = {.read = [](RVSyntaxContext& context, void*, const Attribute&) {
    return readInteger(context).has_value();
}};

constexpr Attribute columnRows[] = {
    {.name = u"compute", .field = at<&RVColumnDef::compute>(), .kind = RootKind::Any, .inModify = false},
    {.name = u"type", .ways = &typeWays},
    {.name = u"key", .field = at<&RVColumnDef::key>(), .form = Form::YesNo},
    {.name = u"identity", .field = at<&RVColumnDef::identity>(), .form = Form::YesNo},
    {.name = u"update", .field = at<&RVColumnDef::update>(), .form = Form::YesNo},
    {.name = u"binaryhex", .field = at<&RVColumnDef::binaryHex>(), .form = Form::YesNo},
    {.name = u"updatewhereclause",
     .field = at<&RVColumnDef::updateWhereClause>(),
     .form = Form::YesNo,
     .written = Written::Always},
    {.name = u"criteria.dialog", .field = at<&RVColumnDef::criteriaDialog>(), .form = Form::YesNo},
    {.name = u"validation", .field = at<&RVColumnDef::validation>(), .kind = RootKind::Boolean},
    {.name = u"validationmsg", .field = at<&RVColumnDef::validationMessage>(), .kind = RootKind::Text},
    {.name = u"initial", .field = at<&RVColumnDef::initial>(), .form = Form::String, .absent = u"null"},
    {.name = u"name", .field = at<&RVColumnDef::name>(), .form = Form::Word, .ways = &nameWays},
    {.name = u"dbname",
     .field = at<&RVColumnDef::databaseName>(),
     .form = Form::String,
     .written = Written::Always},
    {.name = u"dbalias", .field = at<&RVColumnDef::databaseAlias>(), .form = Form::String},
    {.name = u"values", .field = at<&RVColumnDef::values>(), .form = Form::String, .ways = &valuesWays},
    {.name = u"id", .written = Written::Never, .ways = &idWays},
};

}  // namespace

const AttributeTable& columnAttributes() {
    static const AttributeTable table{std::span(columnRows)};
    return table;
}

namespace {

// An empty text is no rule, and takes one away.
void dropIfEmpty(RVAttribute& rule) {
    if (rule && rule->source.empty()) rule = nullptr;
}
void dropEmptyRules(RVColumnDef& column) {
    dropIfEmpty(column.validation);
    dropIfEmpty(column.validationMessage);
}

// column=(type=char(20) name=city dbname="customer.city")
std::optional<RVColumnDef> readColumn(RVSyntaxContext& context) {
    if (!context.tokens.match(TokenKind::OpenParen)) return std::nullopt;
    auto column = readTableColumn(context);
    if (!column || !context.tokens.match(TokenKind::CloseParen)) return std::nullopt;
    return column;
}

// --- Source
// -------------------------------------------------------------------------------------------------

// arguments=(("region", string), ("years", numberlist))
bool readArguments(RVSyntaxContext& context, void* holder, const Attribute&) {
    TokenStream& tokens = context.tokens;
    std::vector<RVArgument> arguments;
    if (!tokens.match(TokenKind::OpenParen)) return false;
    while (tokens.match(TokenKind::OpenParen)) {
        RVArgument argument;
        auto name = readString(context);
        if (!name || !tokens.matchOperator(u",")) return false;
        auto word = readWord(context);
        if (!word) return false;
        std::u16string_view type = *word;
        if (type.ends_with(u"list")) {
            argument.list = true;
            type.remove_suffix(4);
        }
        const TypeWord* known = findType(argumentTypes, type);
        if (!known || !tokens.match(TokenKind::CloseParen)) return false;
        argument.name = std::move(*name);
        argument.type = known->type;
        arguments.push_back(std::move(argument));
        tokens.matchOperator(u",");
    }
    if (!tokens.match(TokenKind::CloseParen)) return false;
    static_cast<RVTableSource*>(holder)->arguments = std::move(arguments);
    return true;
}

void appendArgumentType(std::u16string& out, const RVArgument& argument) {
    out += typeWord(argumentTypes, argument.type);
    if (argument.list) out += u"list";
}

Answer describeArguments(RVDescribeContext& context, void* holder, const Attribute&) {
    std::u16string text;
    for (const RVArgument& argument : static_cast<RVTableSource*>(holder)->arguments) {
        if (!text.empty()) text += u'\n';
        text += argument.name;
        text += u'\t';
        appendArgumentType(text, argument);
    }
    answerText(context, text.empty() ? u"?" : std::u16string_view(text));
    return Answer::Done;
}

// Takes the references to arguments (":region") out of the text.
void splitReferences(RVTableSource& source, std::u16string_view text) {
    source.text.clear();
    source.references.clear();
    source.selected.clear();
    // A graphic query has its expressions in quotes.
    std::u16string read(text);
    if (isGraphicSelect(text)) std::ranges::replace(read, u'"', u' ');
    std::size_t end = 0;
    for (const SqlRange& reference : shrSqlFindArguments(read)) {
        source.text += text.substr(end, reference.start - end);
        source.text += RVTableSource::referenceMark;
        end = reference.end;
        source.references.push_back(
            {std::u16string(text.substr(reference.start, end - reference.start)), -1});
    }
    source.text += text.substr(end);
}

bool resolveReferences(RVTableSource& source) {
    // The mark itself would be taken for an argument's place.
    if (std::ranges::count(source.text, RVTableSource::referenceMark) !=
        static_cast<std::ptrdiff_t>(source.references.size()))
        return false;
    for (RVTableSource::Reference& reference : source.references) {
        auto found =
            std::find_if(source.arguments.begin(), source.arguments.end(), [&](const RVArgument& argument) {
                return equalCaseBlind(argument.name, std::u16string_view(reference.text).substr(1));
            });
        if (found == source.arguments.end()) return false;
        reference.argument = static_cast<int>(found - source.arguments.begin());
    }
    return true;
}

template <RVTableSource::Kind kind>
bool readSource(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto text = readString(context);
    if (!text || text->find(RVTableSource::referenceMark) != text->npos) return false;
    RVTableSource& source = *static_cast<RVTableSource*>(holder);
    // Of several sources in a statement, a select counts before a procedure, and that before none.
    const bool another = source.kind != RVTableSource::Kind::None && source.kind < kind;
    if (another && context.mode == RVSyntaxContext::Mode::Definition) return true;
    source.kind = kind;
    if (kind == RVTableSource::Kind::Unbound) return true;
    if (kind == RVTableSource::Kind::Procedure && equalCaseBlind(*text, u"ADO Dataset"))
        source.kind = RVTableSource::Kind::None;
    splitReferences(source, *text);
    return true;
}

// A running report keeps its old source when the new one names an unknown argument.
template <RVTableSource::Kind kind>
Answer modifySource(RVSyntaxContext& context, void* holder, const Attribute& attribute) {
    RVTableSource& source = *static_cast<RVTableSource*>(holder);
    RVTableSource changed = source;
    if (!readSource<kind>(context, &changed, attribute) || !resolveReferences(changed)) return Answer::Failed;
    source = std::move(changed);
    return Answer::Done;
}

Answer answerEscaped(RVDescribeContext& context, std::u16string_view text) {
    std::u16string escaped;
    appendEscapedSyntax(escaped, text);
    answerText(context, escaped);
    return Answer::Done;
}

// As the definition has it.
template <RVTableSource::Kind kind>
Answer describeSource(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVTableSource& source = *static_cast<RVTableSource*>(holder);
    if (source.kind == kind) return answerEscaped(context, sourceTextWithReferences(source));
    const bool unbound = source.kind == RVTableSource::Kind::Unbound && kind == RVTableSource::Kind::Retrieve;
    answerText(context, unbound ? u"?" : u"!");
    return Answer::Done;
}

// As the database gets it.
Answer describeSelect(RVDescribeContext& context, void*, const Attribute&) {
    if (auto select = rvSelectStatement(context.instance)) return answerEscaped(context, *select);
    answerText(context, u"!");
    return Answer::Done;
}

Answer modifyFilter(RVSyntaxContext& context, void*, const Attribute&) {
    auto text = readString(context);
    return text && rvFilterSet(context.instance, *text) ? Answer::Done : Answer::Failed;
}

bool readTableSort(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto keys = readSort(context);
    if (keys) static_cast<RVTableSource*>(holder)->sort = std::move(*keys);
    return keys.has_value();
}

Answer describeColumnNames(RVDescribeContext& context, void*, const Attribute&) {
    nameColumns(context.instance);
    const RVTableBlock& table = *context.instance.table;
    std::u16string names;
    for (int column = 1; column <= table.columnCount(); ++column) {
        if (table.column(column).destroyed) continue;
        if (!names.empty()) names += u'\t';
        names += table.column(column).name;
    }
    answerText(context, names);
    return Answer::Done;
}

Answer describeSort(RVDescribeContext& context, void* holder, const Attribute&) {
    std::u16string text = sortText(static_cast<RVTableSource*>(holder)->sort);
    answerText(context, text.empty() ? u"?" : std::u16string_view(text));
    return Answer::Done;
}

constexpr Choice storageWords[] = {{u"memory", 0}, {u"disk", 1}};

// crosstabdata(2)="…"
bool readCrosstabData(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto text = readString(context);
    std::size_t number = static_cast<std::size_t>(context.keywordNumber.value_or(0));
    if (!text || number >= mostColumns) return false;
    auto& texts = static_cast<RVTableSource*>(holder)->crosstabData;
    if (texts.size() <= number) texts.resize(number + 1);
    texts[number] = std::move(*text);
    return true;
}

Answer describeCrosstabData(RVDescribeContext& context, void* holder, const Attribute&) {
    TokenStream& tokens = *context.tokens;
    if (!tokens.match(TokenKind::OpenParen)) return Answer::Failed;
    auto number = tokens.next(TokenKind::Integer);
    if (!number || !tokens.match(TokenKind::CloseParen)) return Answer::Failed;
    auto& texts = static_cast<RVTableSource*>(holder)->crosstabData;
    std::size_t index = static_cast<std::size_t>(textToLong(*number));
    answerText(context, index < texts.size() ? std::u16string_view(texts[index]) : u"?");
    return Answer::Done;
}

// --- Procedures that write rows
// -----------------------------------------------------------------------------

bool readMethodArgument(RVSyntaxContext& context, RVMethodArg& argument) {
    TokenStream& tokens = context.tokens;
    if (!tokens.match(TokenKind::OpenParen)) return false;
    auto name = readString(context);
    if (!name || !tokens.matchOperator(u",")) return false;
    argument.name = std::move(*name);
    auto kind = readWord(context);
    if (!kind) return false;
    if (*kind == u"unused") return tokens.match(TokenKind::CloseParen);

    if (!tokens.matchOperator(u"=") || !tokens.match(TokenKind::OpenParen)) return false;
    if (*kind == u"expression") {
        argument.source = RVMethodArg::Source::Expression;
        argument.expression = readExpression(context, RootKind::Any);
        if (!argument.expression) return false;
    } else {
        auto column = readString(context);
        if (!column) return false;
        argument.column = std::move(*column);
        if (*kind == u"compute") {
            argument.source = RVMethodArg::Source::Compute;
        } else if (*kind == u"column") {
            argument.source = RVMethodArg::Source::Column;
            if (!tokens.matchOperator(u",")) return false;
            auto version = readWord(context);
            if (!version || (*version != u"orig" && *version != u"new") || !tokens.matchOperator(u","))
                return false;
            argument.original = *version == u"orig";
            auto direction = readWord(context);
            if (direction == u"in")
                argument.direction = RVMethodArg::Direction::In;
            else if (direction == u"out")
                argument.direction = RVMethodArg::Direction::Out;
            else if (direction == u"inout")
                argument.direction = RVMethodArg::Direction::InOut;
            else
                return false;
        } else {
            return false;
        }
    }
    return tokens.match(TokenKind::CloseParen) && tokens.match(TokenKind::CloseParen);
}

// A Modify makes a method by telling its kind, and only then its name and arguments.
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

void appendQuotedText(std::u16string& out, std::u16string_view text) {
    out += u'"';
    appendEscapedSyntax(out, text);
    out += u'"';
}

std::u16string methodArgumentsText(const RVUpdateMethod& method) {
    std::u16string out = u"( ";
    for (const RVMethodArg& argument : method.arguments) {
        if (out.size() > 2) out += u", ";
        out += u"( ";
        appendQuotedText(out, argument.name);
        out += u", ";
        switch (argument.source) {
            case RVMethodArg::Source::Column:
                out += u"COLUMN=(";
                appendQuotedText(out, argument.column);
                out += argument.original ? u", ORIG, " : u", NEW, ";
                out += argument.direction == RVMethodArg::Direction::In    ? u"IN)"
                       : argument.direction == RVMethodArg::Direction::Out ? u"OUT)"
                                                                           : u"INOUT)";
                break;
            case RVMethodArg::Source::Compute:
                out += u"COMPUTE=(";
                appendQuotedText(out, argument.column);
                out += u')';
                break;
            case RVMethodArg::Source::Expression:
                out += u"EXPRESSION=(";
                appendQuotedText(out, argument.expression->source);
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
    answerText(context, any ? methodArgumentsText(method) : u"!");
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
        appendQuotedText(text, method.name);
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

constexpr AttributeWays methodKindWays = {.read = readMethodKind};
constexpr AttributeWays methodNameWays = {.read = readMethodName, .describe = describeMethodName};
constexpr AttributeWays methodArgumentWays = {.read = readMethodArguments,
                                              .describe = describeMethodArguments};

// --- The statement
// ------------------------------------------------------------------------------------------

constexpr AttributeWays argumentsWays = {.read = readArguments, .describe = describeArguments};
constexpr AttributeWays sortWays = {.read = readTableSort, .describe = describeSort};
constexpr AttributeWays crosstabDataWays = {.read = readCrosstabData, .describe = describeCrosstabData};
constexpr AttributeWays columnsWays = {.describe = describeColumnNames};
// Only a running grid has them.
constexpr AttributeWays gridColumnsWays = {
    .describe = [](RVDescribeContext&, void*, const Attribute&) { return Answer::NotMine; }};
constexpr AttributeWays filterWays = {.modify = modifyFilter};
constexpr AttributeWays selectWays = {.describe = describeSelect,
                                      .modify = modifySource<RVTableSource::Kind::Retrieve>};
constexpr AttributeWays ignoredText = {.read = [](RVSyntaxContext& context, void*, const Attribute&) {
    return readString(context).has_value();
}};
template <RVTableSource::Kind kind>
constexpr AttributeWays sourceWays = {
    .read = readSource<kind>, .describe = describeSource<kind>, .modify = modifySource<kind>};

using Source = RVTableSource;

constexpr Attribute sourceRows[] = {
    {.name = u"arguments", .inModify = false, .ways = &argumentsWays},
    {.name = u"columns", .inStatement = false, .inModify = false, .ways = &columnsWays},
    {.name = u"crosstabdata", .effects = Effect::Relayout, .ways = &crosstabDataWays},
    {.name = u"data", .inModify = false, .listed = false, .ways = &ignoredText},
    {.name = u"data.storage",
     .field = at<&Source::storesOnDisk>(),
     .form = Form::Choice,
     .choices = storageWords},
    {.name = u"filter", .field = at<&Source::filter>(), .kind = RootKind::Boolean, .ways = &filterWays},
    {.name = u"gridcolumns", .inStatement = false, .inModify = false, .ways = &gridColumnsWays},
    {.name = u"language",
     .field = at<&Source::language>(),
     .form = Form::String,
     .answersEscaped = true,
     .listed = false},
    {.name = u"procedure", .ways = &sourceWays<Source::Kind::Procedure>},
    {.name = u"retrieve",
     .inDescribe = false,
     .inModify = false,
     .listed = false,
     .ways = &sourceWays<Source::Kind::Retrieve>},
    {.name = u"select", .inStatement = false, .ways = &selectWays},
    {.name = u"select.attribute",
     .inStatement = false,
     .inModify = false,
     .ways = &sourceWays<Source::Kind::Retrieve>},
    {.name = u"sqlselect", .inStatement = false, .inModify = false, .ways = &selectWays},
    {.name = u"unbound",
     .inDescribe = false,
     .inModify = false,
     .listed = false,
     .ways = &sourceWays<Source::Kind::Unbound>},
    {.name = u"retrieve.asneeded",
     .field = at<&Source::retrieveAsNeeded>(),
     .form = Form::YesNo,
     .inDescribe = false,
     .inModify = false,
     .listed = false},
    {.name = u"sort", .ways = &sortWays},
    {.name = u"sort.sequence",
     .field = at<&Source::sortSequence>(),
     .form = Form::String,
     .inDescribe = false,
     .inModify = false,
     .listed = false},
    {.name = u"update",
     .field = at<&Source::updateTable>(),
     .form = Form::String,
     .answersEscaped = true,
     .listed = false},
    {.name = u"updatetable",
     .field = at<&Source::updateTable>(),
     .form = Form::String,
     .answersEscaped = true},
    {.name = u"updatewhere",
     .field = at<&Source::updateWhere>(),
     .form = Form::Integer,
     .least = 0,
     .most = 2,
     .keepsOnBadNumber = true},
    {.name = u"updatekeyinplace", .field = at<&Source::updateKeyInPlace>(), .form = Form::YesNo},
};

// The same five rows for each of the three methods.
#define METHOD_ROWS(method)                                                                              \
    {.name = method u".method", .ways = &methodNameWays},                                                \
        {.name = method u".arguments", .ways = &methodArgumentWays},                                     \
        {.name = method u".method.arguments", .listed = false, .ways = &methodArgumentWays},             \
        {.name = method u".type",                                                                        \
         .field = at<&RVUpdateMethod::procedure>(),                                                      \
         .form = Form::Choice,                                                                           \
         .choices = methodKinds,                                                                         \
         .ways = &methodKindWays},                                                                       \
    {                                                                                                    \
        .name = method u".method.type", .field = at<&RVUpdateMethod::procedure>(), .form = Form::Choice, \
        .choices = methodKinds, .listed = false, .ways = &methodKindWays                                 \
    }

constexpr Attribute deleteRows[] = {METHOD_ROWS(u"delete")};
constexpr Attribute insertRows[] = {METHOD_ROWS(u"insert")};
constexpr Attribute updateRows[] = {METHOD_ROWS(u"update")};
#undef METHOD_ROWS

}  // namespace

const AttributeTable& sourceAttributes() {
    static const AttributeTable deletes{std::span(deleteRows)}, inserts{std::span(insertRows)},
        updates{std::span(updateRows)};
    static const AttributeTable table{
        std::span(sourceRows),
        AttributeTable::Part{deletes, memberPart<&Source::deleteMethod>()},
        AttributeTable::Part{inserts, memberPart<&Source::insertMethod>()},
        AttributeTable::Part{updates, memberPart<&Source::updateMethod>()},
    };
    return table;
}

namespace {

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

// Without room for a temporary file the rows stay in memory.
void keepRowsWhereTheSourceSays(RVTableBlock& table) {
    if (!table.ownRows().setStorage(table.source.storesOnDisk)) table.source.storesOnDisk = false;
}

// Where rows lie is a matter of the control that owns them.
RVTableBlock& keeperOf(RVInstance& instance, std::u16string_view property) {
    const bool isOfRows = instance.table->sharePrimary && property == u"data.storage";
    return isOfRows ? *instance.table->sharePrimary->table : *instance.table;
}

bool readTableAttributes(RVSyntaxContext& context, RVTableBlock& table) {
    TokenStream& tokens = context.tokens;
    while (auto keyword = tokens.next(TokenKind::Word)) {
        if (equalCaseBlind(*keyword, u"column")) {
            auto column = tokens.matchOperator(u"=") ? readColumn(context) : std::nullopt;
            if (!column || context.columnNumbers.size() == mostColumns) return false;
            addTableColumn(context, std::move(*column));
            continue;
        }
        const AttributeTable::Entry* entry = sourceAttributes().find(*keyword);
        if (!entry) return false;
        if (equalCaseBlind(*keyword, u"crosstabdata") && !readKeywordNumber(context)) return false;
        if (!tokens.matchOperator(u"=") || !readAttribute(context, *entry, &table.source)) return false;
    }
    dropIfEmpty(table.source.filter);
    // What is told of a method without a name is forgotten.
    for (RVUpdateMethod* method :
         {&table.source.deleteMethod, &table.source.insertMethod, &table.source.updateMethod})
        if (!method->given) *method = {};
    return true;
}

std::u16string withReferences(const RVTableSource& source, std::u16string_view statement) {
    std::u16string text;
    auto reference = source.references.begin();
    for (char16_t c : statement) {
        if (c != RVTableSource::referenceMark)
            text += c;
        else if (reference != source.references.end())
            text += (reference++)->text;
    }
    return text;
}

void writeMethod(std::u16string& out, std::u16string_view name, const RVUpdateMethod& method) {
    if (!method.given) return;
    auto startClause = [&](std::u16string_view clause) {
        out.append(u" ").append(name).append(clause).append(u" = ");
    };
    startClause(u".method.type");
    out += method.procedure ? u"SP" : u"SQL";
    startClause(u".method");
    appendQuotedText(out, method.name);
    if (!method.arguments.empty()) {
        startClause(u".method.arguments");
        out += methodArgumentsText(method);
    }
    out += u"\r\n";
}

// "Yes\tY/No\tN/": every entry with its data, and its end.
std::u16string codeTableText(const RVCodeTable& codes) {
    std::u16string text;
    const auto add = [&](std::u16string_view value, char16_t end) {
        for (char16_t c : value) text.append(c == u'/' ? 2 : 1, c);
        text += end;
    };
    for (const RVCodeTable::Entry& entry : codes.entries()) {
        if (entry.isAdded) continue;
        add(entry.display, u'\t');
        add(entry.data, u'/');
    }
    return text;
}

}  // namespace

bool setSourceText(RVTableSource& source, std::u16string_view text) {
    splitReferences(source, text);
    return resolveReferences(source);
}

std::u16string sourceTextWithReferences(const RVTableSource& source) {
    return withReferences(source, source.text);
}

std::optional<std::u16string> rvSelectStatement(RVInstance& instance) {
    RVTableBlock& table = *instance.table;
    if (table.source.kind != RVTableSource::Kind::Retrieve) return std::nullopt;
    const Database* database = table.transaction.bound.get();
    if (!database || !isGraphicSelect(table.source.text)) return sourceTextWithReferences(table.source);
    auto sql = shrQFSelectToSql(retrieveTextWithCriteria(instance, *database), *database);
    return sql ? std::optional(withReferences(table.source, *sql)) : std::nullopt;
}

Answer describeTableColumn(RVDescribeContext& context, int column, std::u16string_view property) {
    RVColumnDef& definition = context.instance.table->column(column);
    if (definition.destroyed) return Answer::Failed;
    if (property == u"coltype") {
        RVDescribeContext type(context.instance);
        writeType(type, &definition, {});
        std::u16string_view word = type.output;
        answerText(context, word.empty() ? u"?" : word.substr(5, word.size() - 6));
        return Answer::Done;
    }
    if (property == u"values" && !definition.values.empty()) {
        answerText(context, codeTableText(context.instance.table->codeTable(column)));
        return Answer::Done;
    }
    if (property == u"name" || property == u"type" || property == u"id") return Answer::NotMine;
    return describeAttribute(context, columnAttributes(), &definition, property);
}

Answer modifyTableColumn(RVSyntaxContext& context, int column, std::u16string_view property) {
    RVColumnDef& definition = context.instance.table->column(column);
    if (definition.destroyed) return Answer::Failed;
    Answer answer = modifyAttribute(context, columnAttributes(), &definition, property);
    dropEmptyRules(definition);
    return answer;
}

std::optional<RVColumnDef> readTableColumn(RVSyntaxContext& context) {
    RVColumnDef column;
    column.type = RVColumnType::None;
    column.databaseName = noDatabaseName;
    if (!readAttributes(context, columnAttributes(), &column)) return std::nullopt;
    const bool isNamed = column.databaseName != noDatabaseName;
    if (!column.compute && (column.type == RVColumnType::None || !isNamed)) return std::nullopt;
    if (!isNamed) column.databaseName.clear();
    dropEmptyRules(column);
    return column;
}

void addTableColumn(RVSyntaxContext& context, RVColumnDef column) {
    if (column.compute) {
        context.computedColumns.push_back(std::move(column));
        context.columnNumbers.push_back(-static_cast<int>(context.computedColumns.size()));
    } else {
        RVTableBlock& table = *context.instance.table;
        table.addColumn(std::move(column));
        context.columnNumbers.push_back(table.columnCount());
    }
}

bool completeTable(RVTableBlock& table) {
    if (!resolveReferences(table.source)) return false;
    resolveMethodColumns(table);
    keepRowsWhereTheSourceSays(table);
    return true;
}

bool readTable(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    context.columnNumbers.clear();
    context.computedColumns.clear();
    // The new source stands in the instance while it is read, so that its expressions find its columns.
    Owned<RVTableBlock> before = std::exchange(instance.table, makeOwned<RVTableBlock>());
    if (readTableAttributes(context, *instance.table) && completeTable(*instance.table)) return true;
    instance.table = std::move(before);
    return syntaxError(context);
}

Answer RVTable::describe(RVDescribeContext& context, std::u16string_view property) {
    if (property == u"attributes") {
        answerText(context, sourceAttributes().listedNames());
        return Answer::Done;
    }
    return describeAttribute(context, sourceAttributes(), &keeperOf(context.instance, property).source,
                             property);
}

Answer RVTable::modify(RVSyntaxContext& context, std::u16string_view property) {
    RVTableBlock& table = keeperOf(context.instance, property);
    Answer answer = modifyAttribute(context, sourceAttributes(), &table.source, property);
    if (answer != Answer::Done) return answer;
    resolveMethodColumns(table);
    keepRowsWhereTheSourceSays(table);
    return answer;
}

void RVTable::writeSyntax(RVDescribeContext& context) {
    std::u16string& out = context.output;
    RVTableBlock& table = *context.instance.table;
    const RVTableSource& source = table.source;
    out += u"table(";
    for (int column = 1; column <= table.columnCount(); ++column) {
        if (table.column(column).destroyed) continue;
        out += u"column=(";
        writeAttributes(context, columnAttributes(), &table.column(column));
        out += u" )\r\n";
    }
    bool procedure = source.kind == RVTableSource::Kind::Procedure;
    if (procedure || source.kind == RVTableSource::Kind::Retrieve) {
        out += procedure ? u" procedure=" : u" retrieve=";
        appendQuotedText(out, sourceTextWithReferences(source));
        out += u"\r\n ";
    } else if (source.kind == RVTableSource::Kind::Unbound) {
        out += u" unbound = \"yes\"\r\n ";
    }
    if (!source.language.empty()) {
        out += u" language=";
        appendQuotedText(out, source.language);
        out += u"\r\n ";
    }
    writeMethod(out, u"insert", source.insertMethod);
    writeMethod(out, u"delete", source.deleteMethod);
    writeMethod(out, u"update", source.updateMethod);
    if (!source.updateTable.empty()) {
        out += u" update=";
        appendQuotedText(out, source.updateTable);
        out += u" updatewhere=";
        writeNumber(out, source.updateWhere);
        out += source.updateKeyInPlace ? u" updatekeyinplace=yes\r\n " : u" updatekeyinplace=no\r\n ";
    }
    if (source.retrieveAsNeeded) out += u" retrieve.asneeded=yes\r\n ";
    if (source.storesOnDisk) out += u" data.storage=disk\r\n ";
    if (!source.arguments.empty()) {
        out += u" arguments=(";
        for (const RVArgument& argument : source.arguments) {
            if (&argument != source.arguments.data()) out += u", ";
            out += u'(';
            appendQuotedText(out, argument.name);
            out += u", ";
            appendArgumentType(out, argument);
            out += u')';
        }
        out += u")\r\n";
    }
    if (!source.sort.empty()) {
        out += u" sort=";
        appendQuotedText(out, sortText(source.sort));
        out += u"\r\n";
    }
    if (source.filter) {
        out += u" filter=";
        appendQuotedText(out, source.filter->source);
        out += u"\r\n ";
    }
    for (std::size_t i = 0; i < source.crosstabData.size(); ++i) {
        out += u" crosstabdata(";
        writeNumber(out, static_cast<std::int64_t>(i));
        out += u")=";
        appendQuotedText(out, source.crosstabData[i]);
        out += u"\r\n ";
    }
    out += u")\r\n";
}

}  // namespace rowvane
