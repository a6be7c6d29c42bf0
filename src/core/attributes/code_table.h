#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "core/types.h"
#include "platform/values/cell_value.h"

namespace rowvane {

// The values of a column and what is shown for them, as the definition lists them: "Open\to/Closed\tc". "//"
// stands for a "/"; an entry without a tab is shown as it is stored.
class RVCodeTable {
 public:
    // The length is that of the column.
    RVCodeTable(std::u16string_view values, RVColumnType, int length = 0);

    struct Entry {
        std::u16string display, data;
    };
    const std::deque<Entry>& entries() const { return entries_; }
    // These answer null when there is none.

    // The entry for a value of the column, however the definition writes that; for null, "null!".
    const Entry* findValue(const CellValue&) const;
    // By the text of the code.
    const Entry* findData(std::u16string_view data) const { return find(byData_, data); }
    const Entry* findDisplay(std::u16string_view display) const { return find(byDisplay_, display); }

 private:
    using Index = std::unordered_map<std::u16string_view, const Entry*>;
    static const Entry* find(const Index& index, std::u16string_view text) {
        auto found = index.find(text);
        return found == index.end() ? nullptr : found->second;
    }
    void add(std::u16string display, std::optional<std::u16string> data);

    RVColumnType type_;
    int length_;
    std::deque<Entry> entries_;  // their texts are the keys of the indexes
    Index byData_, byDisplay_;
    std::unordered_map<std::u16string, const Entry*> byValue_;  // those that aren't texts
};

// Appends a text to such a list.
void appendCodeText(std::u16string& values, std::u16string_view text);

}  // namespace rowvane
