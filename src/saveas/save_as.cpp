#include "saveas/save_as.h"

#include <memory>
#include <utility>
#include <vector>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/query/query_mode.h"
#include "data/retrieve/retrieve.h"
#include "paint/metafile.h"
#include "platform/database/sql_text.h"
#include "platform/files.h"
#include "platform/text/text.h"
#include "platform/window/wait_cursor.h"
#include "saveas/column_writer.h"
#include "saveas/file_dialog.h"
#include "saveas/report_page.h"
#include "saveas/save_pdf.h"
#include "saveas/snapshot_file.h"
#include "xml/export_rows.h"

namespace rowvane {

namespace {

constexpr int noFileName = -2;

// False when there is no name and none to be had.
bool ensureFileName(RVInstance& instance, RVSaveAsArgs& args) {
    if (args.type == RV_SAVE_CLIPBOARD) return true;
    if (args.type != RVSaveAsArgs::askForType && !args.fileName.empty()) return true;
    return !instance.noUserPrompt && rvSaveAsFileDialog(instance, args);
}

// None for formats that aren't made of columns.
std::optional<ColumnFormat> columnFormat(std::int32_t type) {
    switch (type) {
        case RV_SAVE_EXCEL:
        case RV_SAVE_CSV:
        case RV_SAVE_SYLK:
        case RV_SAVE_WKS:
        case RV_SAVE_WK1:
        case RV_SAVE_DIF:
        case RV_SAVE_DBASE2:
        case RV_SAVE_DBASE3:
        case RV_SAVE_SQL:
            return static_cast<ColumnFormat>(type);
        case RV_SAVE_CLIPBOARD:
            return ColumnFormat::Clipboard;
        case RV_SAVE_EXCEL5:
            return ColumnFormat::Excel5;
        case RV_SAVE_EXCEL8:
            return ColumnFormat::Excel8;
        case RV_SAVE_SNAPSHOT:
        case RV_SAVE_METAFILE:
        case RV_SAVE_HTML_TABLE:
        case RV_SAVE_HTML:
        case RV_SAVE_XML:
        case RV_SAVE_XSLFO:
        case RV_SAVE_PDF:
        case RV_SAVE_ENHANCED_METAFILE:
            return std::nullopt;
        default:
            return ColumnFormat::Text;
    }
}

// The last part of the name that the column has in the database.
std::u16string headingOf(const RVColumnDef& column, int number) {
    const std::u16string& name = column.databaseAlias.empty() ? column.databaseName : column.databaseAlias;
    if (name.empty()) return u"col_" + fromUtf8(std::to_string(number));
    return shrSqlHeading(name);
}

ColumnWriter::Column describe(const RVColumnDef& column, int number) {
    using Kind = ColumnWriter::Kind;
    std::u16string name = headingOf(column, number);
    switch (column.type) {
        case RVColumnType::DateTime:
            return {name, 0, Kind::DateTime};
        case RVColumnType::Date:
            return {name, 0, Kind::Date};
        case RVColumnType::Time:
            return {name, 0, Kind::Time};
        case RVColumnType::Decimal:
            return {name, column.length, Kind::Decimal};
        case RVColumnType::Long:
        case RVColumnType::ULong:
            return {name, 0, Kind::Decimal};
        case RVColumnType::Number:
        case RVColumnType::Real:
            return {name, 0, Kind::Number};
        default:
            return {name, column.length, Kind::Text};
    }
}

bool leavesOutBinary(ColumnFormat format) {
    return format == ColumnFormat::Text || format == ColumnFormat::Excel;
}

// Adds the columns that the format takes and answers their numbers. Text and the plain worksheet leave out
// what has no text; the others refuse it, except large values, which they leave empty.
Result<std::vector<int>> addColumns(ColumnWriter& writer, const RVTableBlock& table, ColumnFormat format) {
    std::vector<int> numbers;
    for (int number = 1; number <= table.columnCount(); ++number) {
        const RVColumnDef& column = table.column(number);
        if (column.destroyed) continue;
        bool isBinary = column.type == RVColumnType::Timestamp || column.type == RVColumnType::Blob;
        if (leavesOutBinary(format) && (isBinary || column.type == RVColumnType::LargeValue)) continue;
        if (isBinary || column.type == RVColumnType::None)
            return Error{-1, u"The format has no place for the column \"" + column.name + u"\"."};
        if (Status status = writer.addColumn(describe(column, number)); !status) return status.error();
        numbers.push_back(number);
    }
    if (numbers.empty()) return Error{-1, u"The report has no columns that can be saved."};
    return numbers;
}

Status writeRows(ColumnWriter& writer, const RowSet& rows, const std::vector<int>& columns) {
    return writer.writeRows(rows.primary.size(), [&](std::size_t row, std::size_t column) {
        return rows.value(*rows.primary[row], columns[column]);
    });
}

// A database may have its own way to write dates.
Status writeStatements(ColumnWriter& writer, const RowSet& rows, const std::vector<int>& columns,
                       const Database& database) {
    for (const RVRowRecord* row : rows.primary)
        for (int column : columns) {
            CellValue value = rows.value(*row, column);
            std::optional<std::u16string> date;
            if (std::holds_alternative<DateTime>(value)) date = database.literal(value);
            if (date) value = std::u16string_view(*date);
            if (Status status = writer.writeValue(value); !status) return status;
        }
    return ok();
}

// Answers 1. Criteria that are shown aren't saved, the data is.
Result<std::int32_t> saveAsXml(RVInstance& instance, const RVSaveAsArgs& args) {
    if (!instance.table) return Error{-1, u"The report has no rows."};
    if (!instance.queryMode) acceptText(instance);
    const Status saved =
        withDataShown(instance, [&] { return saveXml(instance, args.fileName, encodingOf(args.encoding)); });
    if (!saved) return Error{-1, saved.error().text};
    return 1;
}

// A picture of the whole report.
Status saveMetafile(RVInstance& instance, const std::string& path, MetafileForm form) {
    Result<RVMetafile> metafile = reportMetafile(instance, form);
    if (!metafile) return metafile.error();
    Result<OutputFile> file = OutputFile::create(path);
    if (!file) return file.error();
    if (form == MetafileForm::Windows)
        file->write(placeableHeader(
            {hundredthsOfMillimetre(metafile->size.width), hundredthsOfMillimetre(metafile->size.height)}));
    file->write(metafile->content);
    return file->close();
}

}  // namespace

TextEncoding encodingOf(std::int32_t code) {
    for (auto encoding : {TextEncoding::Utf8, TextEncoding::Utf16LittleEndian, TextEncoding::Utf16BigEndian})
        if (code == static_cast<std::int32_t>(encoding)) return encoding;
    return TextEncoding::Ansi;
}

Result<std::int32_t> saveRowsAs(RVInstance& instance, const SaveRequest& request) {
    RVSaveAsArgs args(request);
    if (!ensureFileName(instance, args)) return Error{noFileName, u"There is no file name to save under."};
    const RVCursor waiting;
    if (instance.table)
        if (Status came = retrieveRest(instance); !came) return Error{-1, came.error().text};
    if (args.type == RV_SAVE_XML) return saveAsXml(instance, args);
    if (args.type == RV_SAVE_HTML_TABLE || args.type == RV_SAVE_HTML) {
        if (instance.style == RVPresentationStyle::RichText)
            return Error{-1, u"A rich text can't be saved as a web page. PDF shows it as it is printed."};
        if (instance.table && !instance.queryMode) acceptText(instance);
        const auto save = args.type == RV_SAVE_HTML ? saveHtmlPage : saveHtmlTable;
        Status saved = save(instance, toUtf8(args.fileName), encodingOf(args.encoding));
        if (!saved) return Error{-1, saved.error().text};
        return instance.table ? static_cast<std::int32_t>(instance.table->data().primary.size()) : 0;
    }
    if (args.type == RV_SAVE_METAFILE || args.type == RV_SAVE_ENHANCED_METAFILE) {
        if (instance.table && !instance.queryMode) acceptText(instance);
        const bool isOld = args.type == RV_SAVE_METAFILE;
        Status saved = saveMetafile(instance, toUtf8(args.fileName),
                                    isOld ? MetafileForm::Windows : MetafileForm::Enhanced);
        if (!saved) return Error{-1, saved.error().text};
        return instance.table ? static_cast<std::int32_t>(instance.table->data().primary.size()) : 0;
    }
    if (args.type == RV_SAVE_XSLFO || args.type == RV_SAVE_PDF) {
        if (instance.table && !instance.queryMode) acceptText(instance);
        const std::string path = toUtf8(args.fileName);
        Status saved = args.type == RV_SAVE_PDF ? savePdf(instance, path) : saveXslFo(instance, path);
        if (!saved) return Error{-1, saved.error().text};
        return instance.table ? static_cast<std::int32_t>(instance.table->data().primary.size()) : 0;
    }
    if (args.type == RV_SAVE_SNAPSHOT) {
        if (instance.table && !instance.queryMode) acceptText(instance);
        if (Status saved = saveSnapshotFile(instance, args.fileName); !saved)
            return Error{-1, saved.error().text};
        return instance.table ? static_cast<std::int32_t>(instance.table->data().primary.size()) : 0;
    }
    std::optional<ColumnFormat> format = columnFormat(args.type);
    if (!format) return Error{-1, u"Saving in this format isn't possible yet."};

    if (!instance.table) return Error{-1, u"The report has no rows."};
    // Who saves in one of the other formats gets the rows without what was refused.
    if (!instance.queryMode && !acceptText(instance) && leavesOutBinary(*format))
        return Error{-1, u"The value that is being typed isn't valid."};
    const RVTableBlock& table = *instance.table;
    const RowSet& rows = table.data();  // in query mode, others are shown

    std::unique_ptr<ColumnWriter> writer = shrColumnWriterCreate(*format);
    ColumnWriter::Options options{.headings = args.headings, .encoding = encodingOf(args.encoding)};
    if (Status status = writer->open(toUtf8(args.fileName), options); !status)
        return Error{-1, status.error().text};
    Result<std::vector<int>> columns = addColumns(*writer, table, *format);
    if (!columns) return columns.error();

    const RVTransaction& transaction = table.transaction;
    const std::shared_ptr<Database>& database = transaction.bound ? transaction.bound : transaction.current;
    bool asStatements = *format == ColumnFormat::Sql && database;
    Status status = asStatements ? writeStatements(*writer, rows, *columns, *database)
                                 : writeRows(*writer, rows, *columns);
    if (status) status = writer->close();
    if (!status) return Error{-1, status.error().text};
    return static_cast<std::int32_t>(rows.primary.size());
}

}  // namespace rowvane
