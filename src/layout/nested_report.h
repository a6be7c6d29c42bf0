#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/rows/group_breaks.h"
#include "core/rows/row_set.h"
#include "core/rows/table_source.h"
#include "data/exchange/sharing.h"
#include "data/report_sources.h"
#include "layout/layout.h"
#include "platform/draw/canvas.h"

namespace rowvane {

class Database;
class RVReportGob;
struct ReportView;  // paint/report_view.h

// The space for a nested report.
struct NestedPlace {
    std::int32_t pageHeight = 0;  // of the outer report; 0: no pages
    std::int32_t y = 0;           // the position on the page where it begins
    bool isBlankAbove = false;    // the page is empty above it
    bool leavesPage = false;      // it begins on the next page
    std::int32_t height = 0;      // of the object, if it doesn't depend on the content
    std::int32_t width = 0;       // of the object

    bool operator==(const NestedPlace&) const = default;
};

// The report that a report object shows. It is loaded when a row first needs it. For each row of the outer
// report, it shows the rows that its retrieve returned for the arguments of this row.
//
// Retrieved rows are cached as long as the outer report keeps its rows. If that report is nested itself, they
// are also kept while it shows another row.
//
// On pages, the report begins where the previous one ends, and repeats its own headers on each page.
class RVNestedReport {
 public:
    // Returns the nested report of an object, and creates it if necessary.
    static RVNestedReport& of(RVInstance& parent, RVReportGob&);
    RVNestedReport(RVInstance& parent, RVReportGob&);
    ~RVNestedReport();

    // Lays out the rows for a row of the outer report. Returns the height, or 0 if there is nothing to show.
    std::int32_t layOut(std::int32_t row, const NestedPlace&, FontSource);
    // Returns whether the height of the object depends on its content. A graph fills the object instead.
    bool sizesItself();
    // Returns the width of a crosstab, which can exceed its object; nothing for other reports.
    std::optional<std::int32_t> crosstabWidth(std::int32_t row);
    // Returns the width of all columns of a grid; nothing for other reports, and if there is nothing to show.
    std::optional<std::int32_t> gridWidth(std::int32_t row);

    // The part on one page, or in one newspaper column: the page frame, and the position in the report.
    struct Part {
        std::int64_t top = 0, scrollY = 0;
        std::int32_t column = 0;
        PageFrame frame;
        std::int32_t height = 0;
    };
    struct Shown {
        Rect place;  // the part of the object that the report covers
        Rect area;   // the part of `place` that must be drawn
        std::vector<Part> parts;
        std::int32_t columnWidth = 0;
    };
    // Prepares the report to be drawn for a row. `update` is the area that must be drawn. Returns nothing if
    // there is nothing to show.
    std::optional<Shown> showIn(const Rect& place, const Rect& update, std::int32_t row, FontSource);
    // For two-sided printing: returns the pages that begin on a new sheet, for a row that is laid out. These
    // are the pages on which the page numbers of groups begin again, and the page after the report. Page 0 is
    // the one on which the object begins.
    std::vector<std::int32_t> pagesOnNewSheets(std::int32_t row) const;
    // The layout of a row, which the caller borrows while it draws. If it isn't returned, the row is laid out
    // again.
    struct LentLayout {
        RVLayout layout;
        std::uint32_t scaleGeneration = 0;
    };
    LentLayout lendLayout(std::int32_t row);
    void takeBack(std::int32_t row, LentLayout);
    // Data that the drawing code keeps for this report.
    Owned<ReportView> view;

    // Leave: only use rows that have been retrieved before.
    enum class Missing : std::uint8_t { Retrieve, Leave };
    // Returns the report with the rows for a row of the outer report; null if there are none or they can't be
    // retrieved.
    RVInstance* showRow(std::int32_t row, Missing = Missing::Retrieve);

    // Returns the number of rows that were retrieved for all current rows of the outer report, including
    // reports nested in this one.
    int rowCount() const;
    // Returns null if no row has needed the report yet, or if it can't be loaded.
    RVInstance* instance() { return child_.get(); }
    // Returns whether a previous failure may be resolved, because the outer report has got another library or
    // connection.
    bool lookAgain();
    // Returns the report for use by the host program, with the rows for a row of the outer report. The
    // program can also add its own rows. Returns null if the report can't be loaded.
    RVInstance* report(std::int32_t row = 0);

 private:
    struct Rows {
        RowSet set;
        bool areStored = false;            // part of the definition; the nested control has its own rows
        bool areRetrieved = false;         // by this object
        bool areDue = false;               // they couldn't be retrieved yet
        std::optional<unsigned> failedIn;  // the failed attempt (MissingRows)
        GroupBreaks breaks;
        RowLog::Moment left;  // when they were replaced by other rows
        std::vector<RVArgumentValue> arguments;
    };
    // The layout for one row of the outer report.
    struct LaidOut {
        Rows* rows = nullptr;
        NestedPlace place;
        std::uint32_t scaleGeneration = 0;
        FontSource fonts = FontSource::Installed;
        RVLayout layout;
        std::int32_t height = 0;
        std::int32_t below = 0;  // the part of the height that the bottom border needs
    };

    // The cache for the current rows of the outer report.
    struct Found {
        std::uint64_t generation = 0;            // the generation of these rows
        std::optional<ReportSources> missingIn;  // don't retry while these sources are the same
        std::optional<unsigned> lackedIn;        // the attempt in which some rows weren't available yet
        std::unordered_map<std::string, std::unique_ptr<Rows>> rows;  // the key represents the arguments
        std::unordered_map<std::uint32_t, LaidOut> laidOut;           // the key is the id of the outer row
    };

    bool prepare();
    bool load();
    bool enterCriteria();
    bool fitsCriteria();
    void bringUpToDate();
    bool hasOwnRows() const;
    void forgetRows();
    template <typename Keep>
    void forgetRowsBut(Keep);
    void forgetRetrieved(const std::set<const Rows*>& around);
    void forgetAll();
    void followParent(const Rows* before, const Rows* now);
    Rows* rowsFor(std::int32_t row, Missing = Missing::Retrieve);
    std::optional<std::vector<RVArgumentValue>> argumentsFor(std::int32_t row);
    std::int32_t heightThere(std::int32_t row, FontSource);
    bool fill(std::int32_t row, const std::vector<RVArgumentValue>&);
    bool retrieve(const std::vector<RVArgumentValue>&);
    void turnTo(Rows*);
    void followScale();
    std::int32_t borderInset(const LaidOut&) const;
    std::int32_t borderBelow(const LaidOut&, const Part& last) const;
    Part partOn(const LaidOut&, std::int32_t page) const;
    bool fail(std::u16string_view message);

    RVInstance& parent_;
    RVReportGob& object_;
    std::u16string definition_, criteria_;  // as used for the current report
    bool isRetrieving_ = false;
    std::int32_t handedOut_ = 0;  // the row of the outer report for which the host program uses the report
    std::shared_ptr<Database> database_;  // a separate connection with the settings of the outer report

    Found found_;
    ToldOfMissing told_;
    // Caches for rows of the outer report that aren't shown now.
    std::unordered_map<const Rows*, Found> waiting_;
    Rows* shown_ = nullptr;
    std::unique_ptr<RVInstance, DestroyControl> child_;  // shows one of the sets of rows above
    std::uint32_t scaleGeneration_ = 0;  // the scale of the outer report that the child was adapted to
};

// Returns the number of rows that all nested reports have retrieved.
int rvNestedRowCount(const RVInstance&);

}  // namespace rowvane
