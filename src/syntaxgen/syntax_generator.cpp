#include "syntaxgen/syntax_generator.h"

#include <algorithm>

#include "core/generated_names.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "data/result_columns.h"
#include "data/retrieve_statement.h"
#include "data/table_statement.h"
#include "platform/database/sql_text.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "syntaxgen/definition_writer.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

namespace {

constexpr std::size_t mostColumns = 1000;

Error failure(int message, std::initializer_list<FormatArgument> arguments = {}) {
    return {-1, rvMessageFormat(message, arguments).value_or(u"")};
}

// --- Columns

int widestValue(const RVColumnDef& column) {
    switch (column.type) {
        case RVColumnType::Char: {
            // Where no length is declared, texts are as long as names mostly.
            constexpr int undeclared = 255, usual = 30;
            return column.length < undeclared ? column.length + 1 : usual;
        }
        case RVColumnType::Time:
            return 10;
        case RVColumnType::DateTime:
            return 22;
        default:
            return 12;
    }
}

bool isNumber(RVColumnType type) {
    return type == RVColumnType::Number || type == RVColumnType::Decimal || type == RVColumnType::Real ||
           type == RVColumnType::Long || type == RVColumnType::ULong;
}

// --- The data source

// Something that each type can be compared with, so that the select has rows to tell the types of
// expressions.
RVArgumentValue::Value anyValue(RVColumnType type) {
    switch (type) {
        case RVColumnType::Number:
            return 0.0;
        case RVColumnType::Decimal:
            return shrDecimalFromDouble(0);
        case RVColumnType::Char:
            return u"0";
        default:
            return shrDateTimeMake(1990, 7, 14);
    }
}

// Whether the column of the select gives numbers, whatever its rows hold: "pay * 2", "sum(pay)".
bool isArithmetic(std::u16string_view select, int column) {
    const std::u16string expression = shrSqlSelectColumnExpr(select, column).value_or(u"");
    for (std::u16string_view function : {u"sum(", u"avg(", u"count(", u"total("})
        if (equalCaseBlind(std::u16string_view(expression).substr(0, function.size()), function)) return true;
    bool calculates = false;
    char16_t quote = 0;
    int depth = 0;
    for (std::size_t i = 0; i < expression.size(); ++i) {
        const char16_t sign = expression[i];
        if (quote != 0 || sign == u'\'' || sign == u'"') {
            quote = quote == 0 ? sign : quote == sign ? char16_t{0} : quote;
            continue;
        }
        depth += (sign == u'(') - (sign == u')');
        if (depth > 0) continue;
        if (std::u16string_view(u"|<>=").find(sign) != std::u16string_view::npos) return false;
        calculates |= std::u16string_view(u"+-*/%").find(sign) != std::u16string_view::npos;
    }
    return calculates && !shrSqlFindKeyword(u"case", expression, SqlLevel::Outermost);
}

Result<std::vector<DbColumn>> describeSelect(const RVTableSource& source, Database& database) {
    RVRetrieveArgs any;
    for (const RVArgument& argument : source.arguments)
        any.arguments.push_back({argument.type, argument.list, {anyValue(argument.type)}});
    auto statement =
        rvRetrieveStatementBuild(source, source.text, any, database, DbManners::Parameters::Literals);
    if (!statement) return statement.error();
    std::unique_ptr<DbCursor> cursor = database.openCursor();
    Status status = statement->procedure ? cursor->prepareProcedure(statement->text, 1)
                                         : cursor->prepare(statement->text);
    if (status) status = cursor->describe();
    if (!status) return failure(text_id::TwoParagraphs, {status.error().text, source.text});
    std::vector<DbColumn> columns = std::move(cursor->columns());
    for (std::size_t i = 0; i < columns.size(); ++i) {
        DbColumn& column = columns[i];
        if (!column.isGuess) continue;
        if (column.type == DbType::Long)
            column.type = DbType::Double;  // the next rows may have decimals
        else if (column.type == DbType::Unknown && isArithmetic(source.text, static_cast<int>(i) + 1))
            column.type = DbType::Double;
    }
    return columns;
}

// Marks the key. False when rows can't be written back: they come from several tables, are worked out, or
// lack a part of the key.
bool findKey(RVTableBlock& table, const std::vector<DbColumn>& results, Database& database) {
    const std::vector<SqlTable> tables = shrSqlParse(table.source.text);
    if (tables.size() != 1) return false;
    for (const DbColumn& result : results)
        if (result.sourceColumn.empty()) return false;
    const auto keys = database.keyColumns(tables[0].name);
    if (!keys || keys->empty()) return false;
    for (const std::u16string& key : *keys) {
        const auto isKey = [&](const DbColumn& result) { return equalCaseBlind(result.sourceColumn, key); };
        const auto found = std::ranges::find_if(results, isKey);
        if (found == results.end()) return false;
        table.column(static_cast<int>(found - results.begin()) + 1).key = true;
    }
    const std::u16string& owner = tables[0].owner;
    table.source.updateTable =
        owner.empty() || owner == database.userName ? tables[0].name : owner + u'.' + tables[0].name;
    table.source.updateWhere = 1;
    for (int column = 1; column <= table.columnCount(); ++column) table.column(column).update = true;
    return true;
}

// --- The report

void writeHeader(std::u16string& out, const StyleDescription& style) {
    const bool isTree =
        style.processing == RVPresentationStyle::Tree || style.processing == RVPresentationStyle::GridTree;
    out += u"release 10.5;";
    StatementWriter report(out, u"rowvane");
    report.number(u"units", style.units)
        .number(u"timer_interval", style.timerInterval)
        .number(u"color", style.color)
        .number(u"processing", static_cast<int>(style.processing))
        .number(u"print.margin.bottom", style.marginBottom)
        .number(u"print.margin.left", style.marginLeft)
        .number(u"print.margin.right", style.marginRight)
        .number(u"print.margin.top", style.marginTop)
        .yesNo(u"print.preview.buttons", style.previewButtons);
    if (isTree) report.yesNo(u"hidegrayline", true);
    if (!style.messageTitle.empty()) report.quoted(u"message.title", style.messageTitle);
    if (style.rowResize > 0) report.number(u"row.resize", style.rowResize);
    if (style.processing != RVPresentationStyle::Label) {
        if (style.rowsPerDetail != 1) report.number(u"rows_per_detail", style.rowsPerDetail);
        return;
    }
    const StyleDescription::Label& label = style.label;
    report.number(u"label.columns", std::max(label.columns, 1))
        .number(u"label.columns.spacing", label.columnSpacing)
        .number(u"label.ellipse_height", label.ellipseHeight)
        .number(u"label.ellipse_width", label.ellipseWidth)
        .number(u"label.height", label.height)
        .number(u"label.rows", std::max(label.rows, 1))
        .number(u"label.rows.spacing", label.rowSpacing)
        .word(u"label.shape", label.shape == 5   ? u"rectangle"
                              : label.shape == 3 ? u"oval"
                                                 : u"roundrectangle")
        .yesNo(u"label.sheet", label.sheet)
        .yesNo(u"label.topdown", label.topDown)
        .number(u"label.width", label.width)
        .quoted(u"label.name", label.name);
}

void writeHtmlTable(std::u16string& out, const StyleDescription::HtmlTable& table) {
    StatementWriter(out, u"htmltable")
        .quoted(u"border", table.border)
        .quoted(u"cellpadding", table.cellPadding)
        .quoted(u"cellspacing", table.cellSpacing)
        .quoted(u"generatecss", table.generateCss ? u"yes" : u"no")
        .quoted(u"nowrap", table.noWrap ? u"yes" : u"no");
}

// Rows come in the order of their groups. Without a column to group by, it is a table.
void sortGroups(StyleDescription& style, RVTableBlock& table) {
    if (style.layout != Layout::Group) return;
    std::erase_if(style.groupColumns, [&](int number) { return number < 1 || number > table.columnCount(); });
    for (int number : style.groupColumns)
        table.source.sort.push_back({std::make_shared<RVExprRoot>(RootKind::Any, table.column(number).name)});
    if (!style.groupColumns.empty()) return;
    style.layout = Layout::Tabular;
    style.processing = style.processing == RVPresentationStyle::GridTree ? RVPresentationStyle::Grid
                                                                         : RVPresentationStyle::Tabular;
}

Status writeObjects(DefinitionWriter& writer, const StyleDescription& style) {
    switch (style.layout) {
        case Layout::Tabular:
            writer.tabular();
            return ok();
        case Layout::Form:
            writer.form();
            return ok();
        case Layout::Label:
        case Layout::Nested:
            writer.fields();
            return ok();
        case Layout::Group:
            if (style.processing == RVPresentationStyle::Tabular)
                writer.group();
            else
                writer.tree();
            return ok();
        default:
            return Error{-1, u"Definitions in this style can't be generated yet."};
    }
}

}  // namespace

Result<std::u16string> rvSyntaxFromSQL(const std::shared_ptr<Database>& database, std::u16string_view select,
                                       std::vector<RVArgument> arguments, std::u16string_view description) {
    if (select.empty()) return failure(text_id::SelectEmpty);
    RVInstance report;  // what the definition says, as far as the library writes it by itself
    auto style = rvStyleDescParse(report, description);
    if (!style) return failure(text_id::StyleNotValid, {description});

    report.table = makeOwned<RVTableBlock>();
    RVTableBlock& table = *report.table;
    table.source.arguments = std::move(arguments);
    if (!setSourceText(table.source, select)) return failure(text_id::SelectArgumentsNotValid);
    table.source.kind = RVTableSource::Kind::Retrieve;
    const auto results = describeSelect(table.source, *database);
    if (!results) return results.error();
    if (results->size() > mostColumns) return failure(text_id::TooManyColumns, {u"1000"});

    const bool isJoin = shrSqlParse(table.source.text).size() > 1;
    const bool namesTables = style->namesTables || isJoin;
    if (Status taken = takeColumns(table, *results, namesTables); !taken) return taken.error();
    sortGroups(*style, table);
    const bool canUpdate =
        !style->isReport && style->layout != Layout::Group && findKey(table, *results, *database);

    std::vector<ResultColumn> columns;
    for (int number = 1; number <= table.columnCount(); ++number) {
        const RVColumnDef& column = table.column(number);
        const DbColumn& result = (*results)[static_cast<std::size_t>(number) - 1];
        // Of several tables, each stands in a line above its columns.
        const bool hasTableLine = isJoin && !result.sourceTable.empty() &&
                                  (style->layout == Layout::Tabular || style->layout == Layout::Group);
        columns.push_back(
            {.number = number,
             .name = column.name,
             .label = (hasTableLine ? shrMakeLabel(result.sourceTable) + u"\r\n" : u"") +
                      shrMakeLabel(result.name),
             .isNumber = isNumber(column.type),
             .canBeEntered = canUpdate || style->isQuery,
             .characters = widestValue(column),
             .limit = column.type == RVColumnType::Char && !style->isQuery ? column.length : 0});
    }

    std::u16string definition;
    writeHeader(definition, *style);
    RVDescribeContext written(report);
    RVTable().writeSyntax(written);
    definition.append(u"\r\n").append(written.output);
    DefinitionWriter writer(report, *style, std::move(columns));
    if (Status status = writeObjects(writer, *style); !status) return status.error();
    definition += writer.take();
    writeHtmlTable(definition, style->htmlTable);
    return definition;
}

}  // namespace rowvane
