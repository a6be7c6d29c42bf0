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

// Tells which rows a page means, however old it is. A row that was new on the page is known by its number
// there, any other by the key that it has in the database; without key columns by its number, too.
class PostedRows {
 public:
    // Looks for the keys that are named, among the rows that the database has. Comes before anything is
    // changed.
    PostedRows(const RVInstance&, const PostedContext&, ServedPages::Page&);

    bool haveKeys() const { return haveKeys_; }
    // The new row that has this number on the page; null for none.
    ServedPages::NewRow* newRow(std::int32_t number) const;
    void addNewRow(std::int32_t number, ServedPages::NewRow row) { page_.newRows[number] = row; }

    struct Row {
        std::uint32_t id = 0;  // 0: it is gone
        int near = 0;          // where it stood; -1: hidden by a filter
    };
    // Of several rows with one key the one at the number is meant, otherwise the first that is there.
    Row find(const PostedChange&) const;
    // The same for what people did on the page. Without key columns only recorded changes name a row by its
    // values: an answer to others would tell hidden ones.
    Row findPosted(const PostedChange&) const;

    // Where a row stands by now, from 0; -1 when it isn't in this buffer.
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
