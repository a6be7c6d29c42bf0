#include "html/post/posted_rows.h"

#include <algorithm>
#include <utility>

#include "core/attributes/text_value.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "html/page/row_context.h"

namespace rowvane {

PostedRows::PostedRows(const RVInstance& instance, const PostedContext& context, ServedPages::Page& page)
    : instance_(instance), haveKeys_(hasKeyColumns(*instance.table)), page_(page) {
    for (const auto* changes : {&context.recorded, &context.done})
        for (const PostedChange& change : *changes)
            if (std::u16string key = keyText(change.key); !key.empty()) keys_.try_emplace(std::move(key));
    if (keys_.empty()) return;
    findKeys(RVBuffer::Primary);
    findKeys(RVBuffer::Filter);
}

void PostedRows::findKeys(RVBuffer buffer) {
    std::u16string key;
    int place = 0;
    for (const RVRowRecord* row : instance_.table->data().buffer(buffer)) {
        const int near = buffer == RVBuffer::Primary ? place++ : -1;
        if (row->isNew()) continue;
        key.clear();
        appendChangeKey(key, instance_, *row);
        if (const auto entry = keys_.find(key); entry != keys_.end())
            entry->second.push_back({row->id, near});
    }
}

// Returns the key in a uniform notation, however the page wrote its values. Returns an empty string if no row
// can have this key.
std::u16string PostedRows::keyText(const std::vector<PostedValue>& key) const {
    if (key.empty()) return {};
    const RVTableBlock& table = *instance_.table;
    std::u16string text = u"(";
    for (const PostedValue& part : key) {
        if (part.column < 1 || part.column > table.columnCount()) return {};
        if (haveKeys_ && !table.column(part.column).key) return {};
        const RVColumnDef& column = table.column(part.column);
        CellValue value;
        if (part.text) {
            const TextValue read = valueOfText(*part.text, column.type, column.length, NumberForm::Invariant);
            if (!read.fits) return {};
            value = read.value;
        }
        appendContextValue(text, part.column, value, column.type);
    }
    return text += u')';
}

const ServedPages::NewRow* PostedRows::newRow(std::int32_t number) const {
    if (const auto used = page_.usedRows.find(number); used != page_.usedRows.end()) return &used->second;
    if (!page_.newRows) return nullptr;
    const auto found = page_.newRows->find(number);
    return found == page_.newRows->end() ? nullptr : &found->second;
}

PostedRows::Row PostedRows::findPosted(const PostedChange& change) const {
    return haveKeys_ ? find(change) : atNumber(change.row);
}

PostedRows::Row PostedRows::atNumber(std::int32_t number) const {
    if (const ServedPages::NewRow* row = newRow(number)) return {row->id, number};
    const std::int64_t place = std::int64_t{number} - page_.firstRow;
    const bool isThere = page_.rows && place >= 0 && place < std::ssize(*page_.rows);
    return {isThere ? (*page_.rows)[static_cast<std::size_t>(place)] : 0, number};
}

PostedRows::Row PostedRows::find(const PostedChange& change) const {
    // Hidden rows have no numbers that distinguish them.
    const bool hasNumber = change.row >= 0 || change.key.empty();
    // Without key columns, recorded changes have all original values as their key.
    if ((hasNumber && newRow(change.row)) || (!haveKeys_ && change.key.empty())) return atNumber(change.row);
    const auto found = keys_.find(keyText(change.key));
    if (found == keys_.end()) return {};
    const RVRowRecord* atNumber = instance_.table->row(change.row);
    if (atNumber && std::ranges::find(found->second, atNumber->id, &Row::id) != found->second.end())
        return {atNumber->id, change.row};
    const auto isIn = [this](const Row& row) {
        return placeOf(row) >= 0 || placeOf(row, RVBuffer::Filter) >= 0;
    };
    const auto first =
        found->second.size() == 1 ? found->second.begin() : std::ranges::find_if(found->second, isIn);
    return first == found->second.end() ? Row() : *first;
}

// Rows rarely move far, so begin the search at the last known position.
int PostedRows::placeOf(Row row, RVBuffer buffer) const {
    if (row.id == 0) return -1;
    const RVDataBuffer& rows = instance_.table->data().buffer(buffer);
    const int count = static_cast<int>(rows.size()), near = std::clamp(row.near, 0, count);
    for (int distance = 0; distance <= std::max(near, count - near); ++distance)
        for (int place : {near - distance, near + distance})
            if (place >= 0 && place < count && rows[static_cast<std::size_t>(place)]->id == row.id)
                return place;
    return -1;
}

}  // namespace rowvane
