#include "snapshot/kept_snapshot.h"

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "objects/column_gob.h"
#include "objects/report_gob.h"
#include "platform/storage/open_element.h"
#include "snapshot/document_streams.h"
#include "snapshot/load_snapshot.h"
#include "snapshot/loaded_rows.h"

namespace rowvane {

namespace {

// Returns whether a report contains nested reports or drop-down reports.
bool asksForMore(const RVInstance& report) {
    for (const RVBand* band : report.bands())
        for (const auto& object : band->objects())
            if (object->kind() == RVGobKind::Report ||
                (object->kind() == RVGobKind::Column &&
                 static_cast<const RVColumnGob&>(*object).editStyle == RVEditStyleKind::DropDownReport))
                return true;
    return false;
}

}  // namespace

std::unique_ptr<RVInstance> KeptSnapshot::loadReport(std::u16string_view name) {
    const Held<RVStorage> reports = storageIn(*storage_, element::reports);
    if (!reports) return nullptr;
    if (!reports_) reports_ = readReportList(*reports, form_);
    const auto found = reports_->find(std::u16string(name.substr(0, longestReportName)));
    if (found == reports_->end()) return nullptr;
    auto report = readDefinition(*reports, numbered(element::object, found->second),
                                 numbered(element::source, found->second), form_, host_);
    if (!report) return nullptr;
    report->libraryEntry = name;
    if (const Held<RVStorage> documents = storageIn(*storage_, element::documents))
        loadDocuments(*documents, *report, found->second);
    keepSnapshot(*report, *storage_);  // so that host programs can also show it alone
    return report;
}

void KeptSnapshot::rowsWereRead(const RVInstance& report, RVStorage& storage, RowStates states) {
    rows_.clear();
    outermost_ = report.table->data().generation();
    KnownRows& known = rows_[outermost_];
    known.nestedRows = storageIn(storage, bufferElements[0].nestedRows);
    known.ofHiddenRows = storageIn(storage, bufferElements[2].nestedRows);
    if (!report.holdsReports()) return;
    const bool isById = states == RowStates::With && report.style != RVPresentationStyle::Composite;
    const auto enter = [&](const RVDataBuffer& buffer, RVStorage* nestedRows) {
        for (std::uint32_t i = 0; i < buffer.size(); ++i)
            known.places[buffer[i]->id] = {nestedRows, isById ? buffer[i]->id + 1 : i + 1, i + 1};
    };
    enter(report.table->data().primary, known.nestedRows.get());
    enter(report.table->data().filtered, known.ofHiddenRows.get());
}

bool KeptSnapshot::containsRowsOf(const RVInstance& report) const {
    return rows_.contains(report.table->data().generation());
}

KeptSnapshot::KnownRows* KeptSnapshot::find(const RVInstance& around) {
    const auto found = rows_.find(around.table->data().generation());
    return found == rows_.end() ? nullptr : &found->second;
}

// Finds the rows of the outer report. Retrieving a composite report creates a new row. Its reports without a
// data source still need the rows from the snapshot.
KeptSnapshot::KnownRows* KeptSnapshot::findForGood(const RVInstance& around, const RVInstance& nested) {
    const bool stays = around.style == RVPresentationStyle::Composite && !around.parent &&
                       nested.table->source.kind == RVTableSource::Kind::None;
    const auto found = stays ? rows_.find(outermost_) : rows_.end();
    return found == rows_.end() ? find(around) : &found->second;
}

RVSnapshotRecord::Rows KeptSnapshot::readNestedRows(RVInstance& nested, const RVGob& object,
                                                    std::int32_t row) {
    const RVInstance& around = *nested.parent;
    const KnownRows* known = findForGood(around, nested);
    const RVRowRecord* record = around.table->row(row);
    if (!known || !record) return Rows::Elsewhere;
    const auto found = known->places.find(record->id);
    if (found == known->places.end() || !found->second.nestedRows) return Rows::Missing;
    const Place place = found->second;
    const auto& shownBy = static_cast<const RVReportGob&>(object);

    Held<RVStream> stream;
    // Outside of the detail band, a row has no stream of its own if its nested rows equal those of the
    // previous row.
    const std::uint32_t last = object.band->kind() == RVBandKind::Detail ? place.number : 1;
    for (std::uint32_t number = place.number; !stream && number >= last; --number) {
        const std::u16string name = nestedRowsName(shownBy, number, known->path);
        stream = streamIn(*place.nestedRows, name);
        if (!stream) stream = streamIn(*place.nestedRows, withoutUnderscores(name));
    }
    LoadedRows rows(nested);
    if (!stream || !rows.read(*stream, RVBuffer::Primary) || !rows.moveInto(nested)) return Rows::Missing;

    if (!asksForMore(nested)) return Rows::Read;
    KnownRows inner{.path = pathOf(shownBy, place.place, known->path),
                    .nestedRows = Held<RVStorage>(place.nestedRows)};
    if (nested.holdsReports()) {
        std::uint32_t number = 0;
        for (const RVRowRecord* each : nested.table->data().primary) {
            ++number;
            inner.places[each->id] = {place.nestedRows, number, number};
        }
    }
    rows_[nested.table->data().generation()] = std::move(inner);
    return Rows::Read;
}

RVSnapshotRecord::Rows KeptSnapshot::readDropDownRows(RVInstance& list, const RVGob& column) {
    const RVInstance& around = *list.parent;
    const KnownRows* known = find(around);
    if (!known) return Rows::Elsewhere;
    if (!known->nestedRows) return Rows::Missing;
    const auto& shownBy = static_cast<const RVColumnGob&>(column);
    Held<RVStream> stream =
        streamIn(*known->nestedRows, longDropDownRowsName(*around.table, shownBy, known->path));
    if (!stream) stream = streamIn(*known->nestedRows, dropDownRowsName(*around.table, shownBy, known->path));
    LoadedRows rows(list);
    return stream && rows.read(*stream, RVBuffer::Primary) && rows.moveInto(list) ? Rows::Read
                                                                                  : Rows::Missing;
}

}  // namespace rowvane
