#include <algorithm>
#include <unordered_map>
#include <utility>

#include "core/attributes/text_value.h"
#include "core/rows/row_set.h"

// The state of rows for each place to which they are saved: see RowSet::turnTo. A row contains its marks,
// original values and unknown columns for the selected place. If they differ for other places,
// RowChanges::elsewhere contains them.
namespace rowvane {

using Elsewhere = RowChanges::Elsewhere;

void RowSet::exchange(RVRowRecord& row, Elsewhere& other) {
    RowChanges& changed = changes(row);
    std::swap(row.marks_, other.marks);
    std::swap(changed.originals, other.originals);
    std::swap(changed.unknown, other.unknown);
    std::vector<int> documents;
    for (int column = 1; blobColumns_ && column <= columnCount(); ++column) {
        if (!blob(row, column)) continue;
        const bool isChanged = std::ranges::find(other.documents, column) != other.documents.end();
        if (std::exchange(storeBlob(row, column)->changed, isChanged)) documents.push_back(column);
    }
    other.documents = std::move(documents);
}

Elsewhere RowSet::stateOf(const RVRowRecord& row) {
    Elsewhere state{.place = 0, .marks = row.marks_, .originals = {}, .unknown = {}, .documents = {}};
    if (row.changes_) {
        for (const RowChanges::Original& original : row.changes_->originals)
            state.originals.push_back(copyOf(original));
        state.unknown = row.changes_->unknown;
    }
    for (int column = 1; blobColumns_ && column <= columnCount(); ++column)
        if (const RVBlobValue* document = blob(row, column); document && document->changed)
            state.documents.push_back(column);
    return state;
}

void RowSet::turnTo(std::u16string_view name) {
    const auto known = std::ranges::find(places_, name);
    const auto place = static_cast<std::size_t>(known - places_.begin()) + 1;
    if (known == places_.end()) places_.emplace_back(name);
    turnTo(place);
}

void RowSet::turnTo(std::size_t place) {
    const std::size_t before = std::exchange(place_, place);
    if (place == before || changedRows_ == 0) return;
    for (const RVDataBuffer* buffer : {&primary, &deleted, &filtered, &gone})
        for (RVRowRecord* row : *buffer)
            if (row->changes_ && !row->changes_->elsewhere.empty()) turnRow(*row, before, place);
}

void RowSet::turnRow(RVRowRecord& row, std::size_t from, std::size_t to) {
    std::vector<Elsewhere>& others = row.changes_->elsewhere;
    auto meant = std::ranges::find(others, to, &Elsewhere::place);
    if (meant == others.end()) {
        const auto rest = std::ranges::find(others, 0u, &Elsewhere::place);
        if (rest != others.end()) exchange(row, *rest);
        Elsewhere state = stateOf(row);
        if (rest != others.end()) exchange(row, *rest);
        others.push_back(std::move(state));
        meant = others.end() - 1;
    }
    exchange(row, *meant);
    meant->place = from;
}

// Saves the state of the row for all other places, before it changes for the selected place.
void RowSet::keepForOthers(RVRowRecord& row) {
    if (place_ == 0) return;
    std::vector<Elsewhere>& others = changes(row).elsewhere;
    if (others.empty()) others.push_back(stateOf(row));
}

void RowSet::keepOriginalElsewhere(RVRowRecord& row, int column) {
    elsewhere(row, [&] {
        hideSavedMarks(row);
        if (!row.isNew() && !hasOriginal(row, column)) setOriginal(row, column, value(row, column));
    });
}

// Called when the database of the selected place has changed the value of an item. The value in other
// databases is unknown then.
void RowSet::forgetElsewhere(RVRowRecord& row, int column, const CellValue& answer) {
    if (!row.changes_ || row.changes_->elsewhere.empty() || sameValue(answer, value(row, column))) return;
    elsewhere(row, [&] {
        const RowChanges::Original* changed = findOriginal(row, column);
        if (row.isInDatabase() && (!changed || changed->isSaved)) forgetWhatDatabaseHas(row, column);
    });
}

void RowSet::freeElsewhere(RVRowRecord& row) {
    if (!row.changes_) return;
    for (Elsewhere& other : row.changes_->elsewhere) releaseOriginals(other.originals);
    row.changes_->elsewhere.clear();
}

bool RowSet::isInAnyDatabase(const RVRowRecord& row) {
    const auto isThere = [](const Elsewhere& other) { return other.place > 0 && other.marks.isInDatabase(); };
    return row.isInDatabase() || (row.changes_ && std::ranges::any_of(row.changes_->elsewhere, isThere));
}

// Makes the state of all rows the same for all places. If the changes in one place are rolled back later, the
// places that have saved them aren't affected.
void RowSet::forgetPlaces() {
    if (places_.empty()) return;
    std::unordered_map<std::uint32_t, const RVRowRecord*> divided;
    const RVDataBuffer* const buffers[] = {&primary, &deleted, &filtered, &gone};
    for (const RVDataBuffer* buffer : buffers)
        for (const RVRowRecord* row : *buffer)
            if (row->changes_ && !row->changes_->elsewhere.empty()) divided.emplace(row->id, row);
    if (divided.empty()) return;
    for (const auto& run : written_)
        for (WrittenRows::Row& written : run->rows) {
            const auto row = divided.find(written.id);
            if (row == divided.end()) continue;
            const auto hasIt = [&](std::size_t place, const RowMarks& marks) {
                return place > 0 && place != run->place && !marks.isPending();
            };
            written.isElsewhere |=
                hasIt(place_, row->second->marks_) ||
                std::ranges::any_of(row->second->changes_->elsewhere,
                                    [&](const Elsewhere& other) { return hasIt(other.place, other.marks); });
        }
    for (const RVDataBuffer* buffer : buffers)
        for (RVRowRecord* row : *buffer) freeElsewhere(*row);
}

}  // namespace rowvane
