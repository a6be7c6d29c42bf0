#include "graph/graph_file.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "core/definition/compile.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "layout/control_setup.h"
#include "platform/text/text.h"
#include "saveas/column_writer.h"
#include "saveas/formats.h"
#include "saveas/import_reader.h"
#include "xml/export_rows.h"

namespace rowvane {

namespace {

constexpr std::u16string_view columnNames[] = {u"series", u"category", u"value"};

// Calls work(series, category, value) for each point that has a value, until a call fails.
template <typename Work>
Status forEachPoint(const BGRGraph& graph, Work work) {
    const bool isScatter = graph.baseType() == BGRBaseType::Scatter;
    for (int number = 1; number <= graph.seriesCount(); ++number) {
        const BGRSeries& series = *graph.series(number);
        const std::u16string& name = series.name ? *series.name : series.label;
        for (int i = 1; i <= series.pointCount(); ++i) {
            const BGRItem& item = *series.point(i);
            if (item.isNull()) continue;
            const BGRValue* category = isScatter ? &item.x : graph.categories().at(i);
            if (!category || category->isNull())
                return Error{-1, u"A point of \"" + name + u"\" has no category."};
            if (Status status = work(name, *category, item.value); !status) return status;
        }
    }
    return ok();
}

// Creates a report without rows. The types of its columns match those of the axes.
std::unique_ptr<RVInstance> reportFor(const BGRGraph& graph) {
    constexpr std::u16string_view types[] = {u"char(0)",  u"char(0)", u"number",
                                             u"datetime", u"date",    u"time"};
    std::u16string text = u"release 9; rowvane(units=1) detail(height=0) table(";
    const BGRDataType wanted[] = {BGRDataType::String, graph.categoryAxis().dataType,
                                  graph.valueAxis().dataType};
    for (std::size_t i = 0; i < std::size(columnNames); ++i) {
        text.append(u"column=(type=").append(types[static_cast<std::size_t>(wanted[i])]);
        text.append(u" name=").append(columnNames[i]);
        text.append(u" dbname=\"").append(columnNames[i]).append(u"\") ");
    }
    text += u")";
    std::u16string error;
    std::unique_ptr<RVInstance> report = compileDefinition(text, &error);
    if (report) setUpDataStore(*report);
    return report;
}

Status saveAsXml(const BGRGraph& graph, const GraphFile& file) {
    const std::unique_ptr<RVInstance> report = reportFor(graph);
    if (!report) return Error{-1, u"The rows can't be created."};
    RowSet& rows = report->table->rows();
    const Status filled = forEachPoint(
        graph, [&](const std::u16string& series, const BGRValue& category, const BGRValue& value) -> Status {
            RVRowRecord* row = rows.newRow();
            rows.primary.push_back(row);
            rows.storeValue(*row, 1, std::u16string_view(series));
            rows.storeValue(*row, 2, category.cell());
            rows.storeValue(*row, 3, value.cell());
            return ok();
        });
    return filled ? saveXml(*report, file.name, file.encoding) : filled;
}

}  // namespace

Status saveGraphData(const BGRGraph& graph, const GraphFile& file) {
    const SaveFormat* format = graphFormat(file.format);
    if (!format) return Error{-1, u"There is no such format."};
    if (!format->makeWriter) return saveAsXml(graph, file);
    const std::unique_ptr<ColumnWriter> writer = format->makeWriter();
    if (Status status = writer->open(toUtf8(file.name), {file.hasHeadings, file.encoding}); !status)
        return status;

    const BGRAxis* axes[] = {&graph.seriesAxis(), &graph.categoryAxis(), &graph.valueAxis()};
    std::size_t longest[] = {1, 1, 1};
    const Status measured = forEachPoint(
        graph, [&](const std::u16string& series, const BGRValue& category, const BGRValue& value) {
            longest[0] = std::max(longest[0], series.size());
            if (category.text()) longest[1] = std::max(longest[1], category.text()->size());
            if (value.text()) longest[2] = std::max(longest[2], value.text()->size());
            return ok();
        });
    if (!measured) return measured;
    for (std::size_t i = 0; i < std::size(axes); ++i) {
        const std::u16string& label = axes[i]->label;
        const bool isNamed = !label.empty() && label != noLabel;
        if (Status status = writer->addColumn({isNamed ? label : std::u16string(columnNames[i]),
                                               static_cast<int>(longest[i]),
                                               static_cast<ColumnWriter::Kind>(axes[i]->dataType)});
            !status)
            return status;
    }
    const Status written = forEachPoint(
        graph, [&](const std::u16string& series, const BGRValue& category, const BGRValue& value) {
            Status status = writer->writeValue(std::u16string_view(series));
            if (status) status = writer->writeValue(category.cell());
            if (status) status = writer->writeValue(value.cell());
            return status;
        });
    return written ? writer->close() : written;
}

int importGraphData(BGRGraph& graph, ImportSource wanted) {
    using From = ImportSource;
    constexpr int known = From::Clipboard | From::Text | From::FileByEnding | From::File |
                          From::TabSeparated | From::Dbase | From::Xml | From::Csv;
    if ((wanted.flags & known) == 0) return RV_IMPORT_ERR_ARGUMENT;
    wanted.startColumn = std::max(wanted.startColumn, 1);
    wanted.endColumn = wanted.startColumn + 2;
    wanted.targetColumn = 1;
    const std::unique_ptr<RVInstance> report = reportFor(graph);
    if (!report) return RV_IMPORT_ERR_ARGUMENT;

    // The report reads the rows and converts their text to values. If it fails at a row, this row is
    // incomplete.
    const int answer = importRows(*report, std::move(wanted));
    const RowSet& rows = report->table->data();
    std::size_t count = rows.primary.size();
    if (answer == RV_IMPORT_ERR_VALUE && count > 0) --count;
    for (std::size_t i = 0; i < count; ++i) {
        constexpr char16_t endOfFile = 26;
        const RVRowRecord& row = *rows.primary[i];
        const BGRValue series(rows.value(row, 1)), value(rows.value(row, 3));
        BGRValue category(rows.value(row, 2));
        const std::u16string name = series.text() ? *series.text() : std::u16string();
        if (name.starts_with(endOfFile)) return static_cast<int>(i);
        if (category.isNull() && graph.categoryAxis().dataType == BGRDataType::String)
            category = BGRValue(std::u16string());
        if (category.isNull() || value.isNull()) return RV_IMPORT_ERR_SOURCE;
        graph.insertPoint(graph.createSeries(name), 0, category, value);
    }
    return answer == RV_IMPORT_ERR_VALUE ? RV_IMPORT_ERR_SOURCE
           : answer < 0                  ? answer
                                         : static_cast<int>(count);
}

}  // namespace rowvane
