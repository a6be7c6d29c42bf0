#include "data/retrieve/left_documents.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/band.h"
#include "core/gob.h"
#include "core/instance.h"
#include "core/missing_rows.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/exchange/sharing.h"
#include "data/report_job.h"
#include "data/transaction.h"
#include "data/update/blob_cells.h"
#include "platform/clock.h"
#include "platform/text/string_table.h"

namespace rowvane {

namespace {

using Rows = std::span<RVRowRecord* const>;

enum class Patience : std::uint8_t {
    None,   // only uses an open connection, and doesn't wait for locks
    Short,  // like None, but opens a connection, which the window can then use to draw other records
    Full
};

Status read(RVInstance& instance, std::vector<DocumentColumn> columns, Rows rows, std::int32_t first,
            Patience patience) {
    RVInstance& owner = rowsOwner(instance);
    const RowSet& set = owner.table->data();
    const auto waits = [&](const RVRowRecord* row) {
        return row->isInDatabase() && std::ranges::any_of(columns, [&](const DocumentColumn& column) {
                   return set.isLeft(*row, column.column);
               });
    };
    const bool isAnyLeft = std::ranges::any_of(rows, waits);
    if (patience != Patience::Short && !isAnyLeft) return ok();
    std::optional<ConnectFor> whom;
    if (patience != Patience::None)
        whom = patience == Patience::Full ? ConnectFor::Program : ConnectFor::WaitingUser;
    const auto connection = documentConnection(owner, whom);
    if (!connection) return connection.error();
    if (!*connection || !isAnyLeft) return ok();
    std::optional<Database::Hurry> hurry;
    if (patience != Patience::Full) hurry.emplace(**connection);
    if (patience == Patience::None && !*hurry) return Database::busyError();

    BlobReader reader(owner, **connection, std::move(columns));
    const AtRow at(owner);
    for (RVRowRecord* row : rows) {
        at.moveTo(first < 0 ? first : first++);
        if (!row->isInDatabase()) continue;
        if (Status came = reader.fetchLeft(*row); !came) return came;
    }
    return ok();
}

// Reads documents for a window, which does without those that aren't available now.
void readForWindow(RVInstance& instance, Rows rows, std::int32_t first, Patience patience) {
    MissingRows* window = MissingRows::of(instance);
    if (window && !window->mayTry()) return;
    const std::uint32_t since = systemClock().ticks();
    const Status came = read(instance, shownDocumentColumns(instance), rows, first, patience);
    if (!came && window) window->failed(since);
}

Rows rowsFrom(RVInstance& instance, std::int32_t first, std::int32_t last) {
    const RVDataBuffer& rows = instance.table->data().primary;
    const std::int32_t end = std::min(last + 1, static_cast<std::int32_t>(rows.size()));
    if (first < 0 || first >= end) return {};
    return {rows.data() + first, rows.data() + end};
}

}  // namespace

Status readLeftDocuments(RVInstance& instance, Rows rows, std::int32_t first) {
    return read(instance, documentColumns(instance), rows, first, Patience::Full);
}

bool takeDocumentsAlong(RVInstance& instance, Rows rows, std::int32_t first) {
    const Status came = readLeftDocuments(instance, rows, first);
    return came || reportDatabaseError(rowsOwner(instance), text_id::SelectError, came.error());
}

void bringDocumentsToDraw(RVInstance& instance, std::int32_t row) {
    ReportJob* const job = ReportJob::of(instance);
    if (job || !MissingRows::of(instance)) {
        if (job && !job->status()) return;
        const Status came =
            read(instance, shownDocumentColumns(instance), rowsFrom(instance, row, row), row, Patience::Full);
        if (job && !came) job->fail(came.error());
        return;
    }
    // The other visible rows will be drawn, too.
    const RVTableBlock& table = *instance.table;
    const bool isAmongThem = row >= table.firstVisibleRow && row <= table.lastVisibleRow;
    const std::int32_t first = isAmongThem ? std::max(table.firstVisibleRow, 0) : row;
    readForWindow(instance, rowsFrom(instance, first, isAmongThem ? table.lastVisibleRow : row), first,
                  Patience::None);
}

void bringDocumentsOfRecord(RVInstance& instance, std::int32_t row) {
    const auto isSource = [](const auto& object) { return object->largeValueSource().has_value(); };
    const auto hasSource = [&](const RVBand* band) { return std::ranges::any_of(band->objects(), isSource); };
    if (std::ranges::any_of(instance.bands(), hasSource))
        readForWindow(instance, rowsFrom(instance, row, row), row, Patience::Short);
}

}  // namespace rowvane
