#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The text that a page sends back: the context that it was given, and a list of what was done on it. Its form
// is described in html/script/README.md.

namespace rowvane {

struct PostedValue {
    int column = 0;                      // from 1
    std::optional<std::u16string> text;  // none for null
};

struct PostedChange {
    enum class Kind : std::uint8_t {
        InsertRow,
        ModifyRow,
        DeleteRow,
        UnModifyRow,
        SelectRow,
        Query,
        QuerySort,
        CheckRow
    };

    Kind kind = Kind::InsertRow;
    std::vector<PostedValue> key, values;
    std::int32_t row = -1;         // from 0; -1 for none
    std::int32_t nameOnPage = -1;  // of a row that was inserted there
    std::int32_t rowId = -1;       // of a selected row
    bool isSelected = false;
};

struct PostedContext {
    std::int32_t firstRow = -1;    // of the page
    std::uint64_t pageNumber = 0;  // 0 for none
    bool keepsStyleSheet = false;  // of pages that the browser makes itself: the next one is mere data
    std::uint64_t xmlSession = 0, xmlGeneration = 0;

    std::vector<PostedChange> recorded;  // what had been changed when the page was made
    std::vector<PostedChange> done;      // on the page

    // What people look for: by which the rows of the page had been found, what stood there by then, and what
    // they typed on the page.
    std::vector<PostedChange> searched, criteria, typedCriteria;
    bool showsCriteria = false;  // in place of data

    std::int32_t row = -1;         // of the action
    std::int32_t currentRow = -1;  // from 0
    std::int32_t currentColumn = -1;
    std::optional<std::u16string> sortOnPage, sort;  // as the rows stood, and as the action sorts them
};

// Nothing for a text that has another form or is longer than any page makes it.
std::optional<PostedContext> parsePostedContext(std::u16string_view text);

}  // namespace rowvane
