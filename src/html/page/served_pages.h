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

// What a control remembers of its web pages from one request to the next.
struct ServedPages {
    // A row that the database didn't have when its page came: it has no key by which to be found.
    struct NewRow {
        std::uint32_t id = 0;  // 0: it is gone
        // Stand for the values that the page sent last: of a row that it inserted, and of what it changed in
        // one.
        std::size_t inserted = 0, changed = 0;
        bool isStored = false;  // with these values
    };
    struct Page {
        bool showsCriteria = false;              // in place of data
        std::map<std::int32_t, NewRow> newRows;  // by their numbers on the page
        // All rows that it has, from the first one, where there are no key columns.
        std::int32_t firstRow = 0;
        std::shared_ptr<const std::vector<std::uint32_t>> rows;
    };

    // Of the page shown; -1: none was. Criteria have a page of their own.
    std::int32_t firstRow = -1, firstCriteriaRow = 0;
    // Those that the control made or took over, by their numbers. The oldest of very many are forgotten.
    static constexpr std::size_t mostPages = 100'000;
    std::unordered_map<std::uint64_t, Page> pages;
    std::deque<std::uint64_t> pagesInTurn;
    bool hasForgotten = false;
    Page& addPage(std::uint64_t number);
    // Without key columns: of the last page, and of all others that have the same.
    std::shared_ptr<const std::vector<std::uint32_t>> lastRows;
    std::uint64_t rowsGeneration = 0;  // to which the ids of their rows belong
    // Rows that were retrieved again came back with other ids, or are gone.
    void keepTo(std::uint64_t generation);
    // An update has stored these rows.
    void markStored(const std::unordered_set<std::uint32_t>& ids);
    std::u16string searched;  // the criteria by which the rows were found, as a page has them

    // Files of one session of XHTML pages share a number; each further page counts on from it.
    std::uint64_t session = 0, pagesBefore = 0;
    bool isTakenOver = false;  // from a page of another control, after which there may be more
    struct Files {
        std::uint64_t number = 0;  // of their page
        std::uint32_t since = 0;   // milliseconds
    };
    std::deque<Files> files;  // of the last pages
    // The numbers in the names of the files that the pages of this session share.
    std::u16string sharedStyles, sharedTransform;
    bool hasOwnStyles = false;     // the present page has a style sheet of its own
    bool keepsStyleSheet = false;  // the browser that posted: it takes the next page as mere data
    // How each class looks in the style sheet that the pages of this session share.
    std::unordered_map<std::u16string, std::size_t> publishedLooks;
};

ServedPages& servedPages(RVInstance&);
// The first row of the page that the control shows now, of data or of criteria.
std::int32_t& firstRowShown(RVInstance&);

}  // namespace rowvane
