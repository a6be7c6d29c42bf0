#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace rowvane {

class RVInstance;

// The data about web pages that a control keeps from one request to the next.
struct ServedPages {
    // A row that wasn't in the database when its page was written. It has no key, so its number on the page
    // identifies it.
    struct NewRow {
        std::uint32_t id = 0;  // 0: the row no longer exists
        // Hash values of what the page sent last: the values of a row that was inserted there, and the
        // changed values of a row.
        std::size_t inserted = 0, changed = 0;
        bool isStored = false;  // the database has these values
        bool operator==(const NewRow&) const = default;
    };
    using NewRows = std::map<std::int32_t, NewRow>;  // by their numbers on the page
    struct Page {
        bool showsCriteria = false;        // instead of data
        std::shared_ptr<NewRows> newRows;  // when the page was written. Pages with the same ones share them
        NewRows usedRows;                  // the new rows that the page has changed or inserted
        // The ids of all rows of the page, beginning with `firstRow`. They are only needed if there are no
        // key columns.
        std::int32_t firstRow = 0;
        std::shared_ptr<const std::vector<std::uint32_t>> rows;
    };

    // The first row of the page that is shown, or -1 if no page was written yet. The page with criteria has
    // its own number.
    std::int32_t firstRow = -1, firstCriteriaRow = 0;
    // The pages that the control has written or accepted, by their numbers. If there are too many, or if they
    // need the memory of too many new rows, the oldest ones are deleted.
    static constexpr std::size_t mostPages = 100'000, mostNewRows = 3'000'000;
    std::unordered_map<std::uint64_t, Page> pages;
    std::deque<std::uint64_t> pagesInTurn;
    std::size_t newRowCount = 0;  // in the memory of all pages
    bool hasForgotten = false;
    bool isInUse = false;  // a request refers to a page, so don't delete any
    Page& addPage(std::uint64_t number);
    // Stores the new rows of the page that was added last.
    void setNewRows(NewRows);
    // The ids of the last page, if there are no key columns. Pages with the same rows share them.
    std::shared_ptr<const std::vector<std::uint32_t>> lastRows;
    std::uint64_t rowsGeneration = 0;  // to which these ids belong
    std::uint64_t rowsNumber = 0;      // a random number that identifies these rows, also across processes
    // Removes the ids of rows if the rows have been retrieved again: they have other ids now.
    void keepTo(std::uint64_t generation);
    // Marks rows that an update has saved.
    void markStored(const std::unordered_set<std::uint32_t>& ids);
    std::u16string searched;  // the criteria with which the rows were retrieved, as written in the context

    // The files of one XHTML session share a random number. The numbers in their names are the sum of it and
    // `pagesBefore`, the number of previous pages.
    std::uint64_t session = 0, pagesBefore = 0;
    bool isTakenOver = false;  // the session began in another control, which may write further pages
    struct Files {
        std::uint64_t number = 0;  // in their names
        std::uint32_t since = 0;   // when they were written, in milliseconds
    };
    std::deque<Files> files;  // of the last pages
    // The numbers in the names of the style sheet and the transformation that the pages of this session
    // share.
    std::u16string sharedStyles, sharedTransform;
    bool hasOwnStyles = false;     // the present page doesn't use the shared style sheet
    bool keepsStyleSheet = false;  // the browser that sent the request only needs the data of the next page
    // For each class, a hash value of its declarations in the shared style sheet.
    std::unordered_map<std::u16string, std::size_t> publishedLooks;
};

ServedPages& servedPages(RVInstance&);
// The first row of the page that the control shows now, either of data or of criteria.
std::int32_t& firstRowShown(RVInstance&);

}  // namespace rowvane
