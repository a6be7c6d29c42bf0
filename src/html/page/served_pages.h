#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <unordered_map>

namespace rowvane {

class RVInstance;

// What a control remembers of its web pages from one request to the next.
struct ServedPages {
    // Rows by their numbers on a page.
    using RowIds = std::map<std::int32_t, std::uint32_t>;
    struct Page {
        bool showsCriteria = false;  // in place of data
        RowIds newRows;  // those that the database didn't have: they have no key by which to be found
        std::uint64_t rowsGeneration = 0;  // to which these ids belong
    };

    std::int32_t firstRow = -1;  // of the page shown; -1: none was
    std::unordered_map<std::uint64_t, Page>
        pages;  // those that the control made or took over, by their numbers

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

}  // namespace rowvane
