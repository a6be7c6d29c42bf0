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

// Where a nested report has to fit in.
struct NestedPlace {
    std::int32_t pageHeight = 0;  // of the report around it; 0: it has no pages
    std::int32_t y = 0;           // where it begins on one of them
    bool isBlankAbove = false;    // on that page
    bool leavesPage = false;      // and goes to the next one at once
    std::int32_t height = 0;      // its own, where it doesn't follow the content
    std::int32_t width = 0;       // its own

    bool operator==(const NestedPlace&) const = default;
};

// The report that a report object shows. It is loaded once, when a row first asks for it, and turned to the
// rows that belong to each row of the report around it: those that its retrieve gave for the same arguments.
// What is there comes again when the report around it gets other rows, and waits when that one, being inside
// a third report, turns to the rows of another row.
//
// On pages it goes on where the one before it ends, and repeats its own headers there.
class RVNestedReport {
 public:
    // Made when it is first asked for.
    static RVNestedReport& of(RVInstance& parent, RVReportGob&);
    RVNestedReport(RVInstance& parent, RVReportGob&);
    ~RVNestedReport();

    // Lays out what belongs to a row. The height that it takes there; 0 when there is nothing to show.
    std::int32_t layOut(std::int32_t row, const NestedPlace&, FontSource);
    // Whether the object is as high as what it shows. A graph has no height of its own: it fills its place.
    bool sizesItself();
    // How wide a crosstab is, which shows all its columns however wide its object is; none for other reports.
    std::optional<std::int32_t> crosstabWidth(std::int32_t row);
    // How wide a grid is with all its columns; none for other reports, and when there is nothing to show.
    std::optional<std::int32_t> gridWidth(std::int32_t row);

    // What one page shows, or one newspaper column on it: its frame as high as its rows are there, and its
    // place in the report.
    struct Part {
        std::int64_t top = 0, scrollY = 0;
        std::int32_t column = 0;
        PageFrame frame;
        std::int32_t height = 0;
    };
    struct Shown {
        Rect place;  // the part of the object's place that the report takes
        Rect area;   // of it, what has to be painted
        std::vector<Part> parts;
        std::int32_t columnWidth = 0;
    };
    // Turns the report to what belongs to a row. `update` is what has to be painted of its place. None when
    // there is nothing to show.
    std::optional<Shown> showIn(const Rect& place, const Rect& update, std::int32_t row, FontSource);
    // While somebody paints by the layout of a row, it is theirs. What isn't brought back is laid out again.
    struct LentLayout {
        RVLayout layout;
        std::uint32_t scaleGeneration = 0;
    };
    LentLayout lendLayout(std::int32_t row);
    void takeBack(std::int32_t row, LentLayout);
    // Whoever paints the report keeps here what it needs again; goes with the report.
    Owned<ReportView> view;

    // Without a database only rows can be shown that were retrieved before.
    enum class Missing : std::uint8_t { Retrieve, Leave };
    // The report with what belongs to a row of the parent. Null when there is nothing or it can't be had.
    RVInstance* showRow(std::int32_t row, Missing = Missing::Retrieve);

    // Of all that it retrieved for the parent's present rows, with those of the reports in it.
    int rowCount() const;
    // Null until a row needed it, and when it can't be had.
    RVInstance* instance() { return child_.get(); }
    // Whether something that couldn't be had may be now, since the control around has got another library or
    // connection.
    bool lookAgain();
    // For hosts that work with the rows it shows for a row of the parent, or bring their own. Null when it
    // can't be had.
    RVInstance* report(std::int32_t row = 0);

 private:
    struct Rows {
        RowSet set;
        bool areStored = false;            // in the definition: the child shows its own
        bool areRetrieved = false;         // by this object
        bool areDue = false;               // they couldn't be had yet
        std::optional<unsigned> failedIn;  // the attempt (MissingRows)
        GroupBreaks breaks;
        RowLog::Moment left;  // when other rows took their place
        std::vector<RVArgumentValue> arguments;
    };
    // For one row of the parent.
    struct LaidOut {
        Rows* rows = nullptr;
        NestedPlace place;
        std::uint32_t scaleGeneration = 0;
        FontSource fonts = FontSource::Installed;
        RVLayout layout;
        std::int32_t height = 0;
        std::int32_t below = 0;  // how much of the height is for the lower border
    };

    // What belongs to the rows that the report around it shows.
    struct Found {
        std::uint64_t generation = 0;            // of those rows
        std::optional<ReportSources> missingIn;  // not looked for again there
        std::optional<unsigned> lackedIn;        // in this attempt rows didn't come that may come later
        std::unordered_map<std::string, std::unique_ptr<Rows>> rows;  // by their arguments
        std::unordered_map<std::uint32_t, LaidOut> laidOut;           // by the id of the row around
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
    std::u16string definition_, criteria_;  // as it was loaded
    bool isRetrieving_ = false;
    std::int32_t handedOut_ = 0;          // the row of the parent for which a host works with it
    std::shared_ptr<Database> database_;  // a connection of the parent's own

    Found found_;
    ToldOfMissing told_;
    std::unordered_map<const Rows*, Found> waiting_;  // by the rows of the parent that aren't shown now
    Rows* shown_ = nullptr;
    std::unique_ptr<RVInstance, DestroyControl> child_;  // shows one of the rows above
    std::uint32_t scaleGeneration_ = 0;                  // of the parent, as the child has it
};

// How many rows the reports inside this one retrieved.
int rvNestedRowCount(const RVInstance&);

}  // namespace rowvane
