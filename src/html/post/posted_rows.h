#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/types.h"
#include "html/page/served_pages.h"
#include "html/post/posted_context.h"

namespace rowvane {

class RVInstance;

// Finds the rows to which a page refers, however old it is. A row that was new on the page is identified by
// its number there, and any other row by its key in the database. Without key columns, all rows are
// identified by their numbers.
class PostedRows {
 public:
    // Searches the rows for the keys in the context. Create this object before you change any rows.
    PostedRows(const RVInstance&, const PostedContext&, ServedPages::Page&);

    bool haveKeys() const { return haveKeys_; }
    // Returns the new row that has this number on the page, or null.
    const ServedPages::NewRow* newRow(std::int32_t number) const;
    void setNewRow(std::int32_t number, ServedPages::NewRow row) { page_.usedRows[number] = row; }

    struct Row {
        std::uint32_t id = 0;  // 0: the row no longer exists
        int near = 0;          // its last known position; -1: hidden by a filter
    };
    // Returns the row to which a change refers. If several rows have the same key, this is the one with the
    // number in the change, or else the first one that still exists.
    Row find(const PostedChange&) const;
    // Returns the row to which a change of the user refers. Without key columns, only its number identifies
    // the row: the result of a search for values would reveal hidden ones.
    Row findPosted(const PostedChange&) const;

    // Returns the present position of a row, from 0, or -1 if it isn't in this buffer.
    int placeOf(Row, RVBuffer = RVBuffer::Primary) const;

 private:
    Row atNumber(std::int32_t number) const;
    std::u16string keyText(const std::vector<PostedValue>& key) const;
    void findKeys(RVBuffer);

    const RVInstance& instance_;
    const bool haveKeys_;
    ServedPages::Page& page_;
    std::unordered_map<std::u16string, std::vector<Row>> keys_;
};

}  // namespace rowvane
