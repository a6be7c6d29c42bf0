#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The parsed text that a page sends back: the context that it was given, and a list of the user's changes.
// html/script/README.md describes its format.

namespace rowvane {

struct PostedValue {
    int column = 0;                      // from 1
    std::optional<std::u16string> text;  // nothing for null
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
    std::int32_t row = -1;         // from 0; -1: none
    std::int32_t nameOnPage = -1;  // the number of a row that was inserted there
    std::int32_t rowId = -1;       // of a selected row
    bool isSelected = false;
};

struct PostedContext {
    std::int32_t firstRow = -1;    // of the page
    std::uint64_t pageNumber = 0;  // 0: none
    bool keepsStyleSheet =
        false;  // the browser already has the style sheet, and only needs the data of the next page
    std::uint64_t xmlSession = 0, xmlGeneration = 0;

    std::vector<PostedChange> recorded;  // changes that the rows had when the page was written
    std::vector<PostedChange> done;      // changes that the user made on the page

    // The criteria with which the rows of the page were retrieved, the criteria when the page was written,
    // and those that the user entered on the page.
    std::vector<PostedChange> searched, criteria, typedCriteria;
    bool showsCriteria = false;  // instead of data

    std::int32_t row = -1;         // to which the action refers
    std::int32_t currentRow = -1;  // from 0
    std::int32_t currentColumn = -1;
    // `sortOnPage` is the order of the rows on the page, and `sort` the one that the action requests.
    std::optional<std::u16string> sortOnPage, sort;
};

// Returns nothing if the text has another format, or is longer than any page can send.
std::optional<PostedContext> parsePostedContext(std::u16string_view text);

}  // namespace rowvane
