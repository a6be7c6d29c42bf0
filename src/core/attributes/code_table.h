#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "core/types.h"
#include "platform/values/cell_value.h"

namespace rowvane {

// The code table of a column: its possible values, and the text that is displayed for each. A definition
// lists them as "Open\to/Closed\tc". "//" represents a "/" in a text. If an entry has no tab, the displayed
// text is also the value.
class RVCodeTable {
 public:
    // `length` is the length of the column.
    RVCodeTable(std::u16string_view values, RVColumnType, int length = 0);

    struct Entry {
        std::u16string display, data;
    };
    const std::deque<Entry>& entries() const { return entries_; }
    // The following functions return null if there is no such entry.

    // Finds the entry for a value of the column, even if the definition writes the value in another form. The
    // entry for null has the data "null!".
    const Entry* findValue(const CellValue&) const;
    // Finds an entry by the text of its data.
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
    std::deque<Entry> entries_;  // the indexes refer to their strings
    Index byData_, byDisplay_;
    std::unordered_map<std::u16string, const Entry*> byValue_;  // only for columns that don't contain text
};

// Appends a string to a list of values, and doubles each "/".
void appendCodeText(std::u16string& values, std::u16string_view text);

}  // namespace rowvane
