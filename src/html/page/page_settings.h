#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "html/page_scope.h"

namespace rowvane {

class RVHTMLGen;
class RVInstance;

// The purpose of a page.
enum class PageUse : std::uint8_t {
    Page,    // a web page, or the content of one
    File,    // a web page that is saved in a file
    Fields,  // inputs for a form of the host program
    Inside,  // a nested report, or a read-only table
    Xhtml,   // an XHTML page, which has its own style sheet and names
};

// The settings of one page. They depend on the statement `htmlgen`, on the report, and on the settings of the
// user.
struct PageSettings {
    PageSettings(RVInstance&, PageUse);

    RVHTMLGen& gen;
    std::u16string name;  // the name of the control in scripts
    // The prefix for the names of fields and classes in XHTML; otherwise empty. With a prefix, row numbers in
    // field names count from the first row of the page.
    std::u16string prefix;
    bool isInsideXhtml = false;  // a nested report in an XHTML page
    bool isInFlow = false;       // browsers can continue this nested report on the next sheet
    bool makesData = false;      // the page is XML, from which the browser creates the visible page
    bool isTemplate = false;     // a host program changes the page later: names contain no row numbers

    bool isWebReport = false;  // the page sends changes and actions back
    bool hasScript = false;    // scripts let the user edit the page
    bool hasFields = false;    // columns are inputs
    // If true, objects have the positions of the report. Otherwise, they are in the cells of a table.
    bool isPositioned = false;
    bool hasGridCells = false;  // each column of a grid is one cell
    bool hasStyles = true;      // otherwise, the page around a table specifies the appearance
    bool isScriptable = false;  // scripts on the page can read and change all values
    bool takesChanges = false;  // from the user or from scripts
    bool namesBands = false;    // the elements of bands have ids
    // Settings of the user: cut off labels at the end of their objects, and draw thin borders. Except on
    // XHTML pages, thin borders are one pixel wide.
    bool cutsLabels = false, thinsBorders = false;

    // The rows of the page, without `endRow`. `rowsOnPage` is the number of rows on a full page, or 0 if one
    // page has all rows.
    std::int32_t firstRow = 0, endRow = 0, rowsOnPage = 0;
    bool pagesInBrowser = false;  // the page contains all rows, and its script shows some of them
    std::int32_t rowCount = 0;
    std::int32_t firstColumn = 0, lastColumn = INT32_MAX;  // the columns of the data source that tables show
    // Returns the rows that the page contains.
    RowsOnPage written() const {
        return pagesInBrowser ? RowsOnPage{0, rowCount} : RowsOnPage{firstRow, endRow};
    }
};

// Returns the settings of the statement `htmlgen`, or default settings if the definition doesn't have this
// statement.
RVHTMLGen& rvHtmlGen(RVInstance&);
// Returns whether the report has objects in bands that pages can show. Reports that consist of one document
// or rich text have none.
bool isLaidOut(const RVInstance&);
// Returns whether the user can edit a column.
bool hasTabStop(const RVInstance&);
// Returns how many rows a page shows, or 0 for all.
std::int32_t rowsOnPage(RVInstance&, RVHTMLGen&);

// Returns the address of a file that belongs to the page, such as a script or a picture.
std::u16string fileAddress(RVInstance&, const RVHTMLGen&, std::u16string_view fileName);

// Returns a valid name for scripts. Characters that aren't allowed become "_".
std::u16string scriptName(std::u16string_view);

}  // namespace rowvane
