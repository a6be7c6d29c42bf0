#include "data/retrieve/table_column.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/attributes/code_table.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/modify.h"
#include "core/definition/syntax_read.h"
#include "core/expression.h"
#include "core/instance.h"
#include "data/retrieve/type_words.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int mostDecimals = 30;
// Marks that `dbname` is missing. An empty name is valid.
constexpr std::u16string_view noDatabaseName = u"\1";

// If a type has several names, the first one is written.
constexpr TypeWord columnTypes[] = {
    {u"char", RVColumnType::Char},         {u"number", RVColumnType::Number},
    {u"datetime", RVColumnType::DateTime}, {u"date", RVColumnType::Date},
    {u"time", RVColumnType::Time},         {u"timestamp", RVColumnType::Timestamp},
    {u"blob", RVColumnType::Blob},         {u"decimal", RVColumnType::Decimal},
    {u"real", RVColumnType::Real},         {u"long", RVColumnType::Long},
    {u"ulong", RVColumnType::ULong},       {u"unsignedlong", RVColumnType::ULong},
};

// Reads type=char(20).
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

// A name without quotes is converted to lower case, a quoted one isn't changed.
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

constexpr AttributeHooks typeHooks = {.read = readType, .write = writeType};
constexpr AttributeHooks nameHooks = {.read = readName, .write = writeName};
constexpr AttributeHooks valuesHooks = {.write = writeValues};
// Columns are numbered in their order; the id is ignored.
constexpr AttributeHooks idHooks = {.read = [](RVSyntaxContext& context, void*, const Attribute&) {
    return readInteger(context).has_value();
}};

constexpr Attribute columnRows[] = {
    {.name = u"compute", .field = at<&RVColumnDef::compute>(), .kind = RootKind::Any, .inModify = false},
    {.name = u"type", .hooks = &typeHooks},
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
    {.name = u"name", .field = at<&RVColumnDef::name>(), .form = Form::Word, .hooks = &nameHooks},
    {.name = u"dbname",
     .field = at<&RVColumnDef::databaseName>(),
     .form = Form::String,
     .written = Written::Always},
    {.name = u"dbalias", .field = at<&RVColumnDef::databaseAlias>(), .form = Form::String},
    {.name = u"values", .field = at<&RVColumnDef::values>(), .form = Form::String, .hooks = &valuesHooks},
    {.name = u"id", .written = Written::Never, .hooks = &idHooks},
};

}  // namespace

const AttributeTable& columnAttributes() {
    static const AttributeTable table{std::span(columnRows)};
    return table;
}

namespace {

void dropEmptyRules(RVColumnDef& column) {
    dropIfEmpty(column.validation);
    dropIfEmpty(column.validationMessage);
}

// Returns each entry of a list with its value: "Yes\tY/No\tN/".
std::u16string codeTableText(const RVCodeTable& codes) {
    std::u16string text;
    for (const RVCodeTable::Entry& entry : codes.entries()) {
        appendCodeText(text, entry.display);
        text += u'\t';
        appendCodeText(text, entry.data);
        text += u'/';
    }
    return text;
}

}  // namespace

void dropIfEmpty(RVAttribute& rule) {
    if (rule && rule->source.empty()) rule = nullptr;
}

std::optional<RVColumnDef> readTableColumn(RVSyntaxContext& context) {
    RVColumnDef column;
    column.type = RVColumnType::None;
    column.databaseName = noDatabaseName;
    if (!readAttributes(context, columnAttributes(), &column)) return std::nullopt;
    const bool isNamed = column.databaseName != noDatabaseName;
    if (!column.compute && (column.type == RVColumnType::None || !isNamed)) {
        syntaxError(context, isNamed ? u"'column' needs 'type'." : u"'column' needs 'dbname'.");
        return std::nullopt;
    }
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

}  // namespace rowvane
