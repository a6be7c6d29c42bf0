#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "html/page_scope.h"

namespace rowvane {

class RVHTMLGen;
class RVInstance;

// For what a page is made.
enum class PageUse : std::uint8_t {
    Page,    // by itself, or as the content of one
    Fields,  // inputs for a form of the program
    Inside,  // of another report, or of a table that nobody edits
    Xhtml,   // a page of its own with a style sheet, which has names of its own
};

// What the statement htmlgen says, for one page.
struct PageSettings {
    PageSettings(RVInstance&, PageUse);

    RVHTMLGen& gen;
    std::u16string name;  // of the control in the page, where scripts find it
    // Of fields and classes, in XHTML. Rows in their names then count from the first one of the page.
    std::u16string prefix;
    bool isInsideXhtml = false;  // of another report
    bool makesData = false;      // from which the browser makes the page
    bool isTemplate = false;     // that a program changes: names don't tell rows

    bool isWebReport = false;   // it sends back what was done on it
    bool hasScript = false;     // and is edited
    bool hasFields = false;     // columns can be typed into
    bool isPositioned = false;  // objects stand where the report has them; otherwise in cells of a table
    bool hasGridCells = false;  // each column of a grid is one cell
    bool hasStyles = true;      // tables may leave them to the page around
    bool isScriptable = false;  // programs on the page may read and change everything
    bool takesChanges = false;  // from its people or programs
    bool namesBands = false;    // their elements have ids
    // What users ask for in their settings: labels are cut off at the end of their place, borders are no
    // thicker than a line.
    bool cutsLabels = false, thinsBorders = false;

    // The rows of the page, the end not included; and how many a page has, 0 without pages.
    std::int32_t firstRow = 0, endRow = 0, rowsOnPage = 0;
    bool pagesInBrowser = false;  // all rows are in the page, which shows some
    std::int32_t rowCount = 0;
    std::int32_t firstColumn = 0, lastColumn = INT32_MAX;  // of the data source, that tables show
    // Those that are written.
    RowsOnPage written() const {
        return pagesInBrowser ? RowsOnPage{0, rowCount} : RowsOnPage{firstRow, endRow};
    }
};

// The settings that the definition gave, or those of one that gave none.
RVHTMLGen& rvHtmlGen(RVInstance&);
// Whether the report has objects in bands that pages show. Documents and texts as a whole have none.
bool isLaidOut(const RVInstance&);
// Whether there is a column that people can type into.
bool hasTabStop(const RVInstance&);
// How many rows a page shows; 0 for all.
std::int32_t rowsOnPage(RVInstance&, RVHTMLGen&);

// Where a page finds a file that belongs to it.
std::u16string fileAddress(RVInstance&, const RVHTMLGen&, std::u16string_view fileName);

// A name in scripts, with "_" for what can't stand there.
std::u16string scriptName(std::u16string_view);

}  // namespace rowvane
