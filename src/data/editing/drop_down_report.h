#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/rows/row_log.h"
#include "core/types.h"
#include "data/exchange/sharing.h"
#include "data/report_sources.h"
#include "platform/values/cell_value.h"

namespace rowvane {

struct DropDownReportStyle;  // objects/column_gob.h
class RVColumnGob;
class RVInstance;

// The report among whose rows the user chooses the values of a column. It is loaded when a cell first asks
// for it, and retrieves through the connection of the report around it.
class DropDownReport {
 public:
    // Made when it is first asked for.
    static DropDownReport& of(const RVColumnGob&);

    // For hosts that give it its rows; null when it can't be had.
    RVInstance* report(const RVInstance& parent, const RVColumnGob&);

    // The same with its rows.
    RVInstance* filledReport(const RVInstance& parent, const RVColumnGob&);

    // Appends what it shows for a value of the column, as the cell formats it. False when it doesn't have the
    // value.
    bool appendDisplay(std::u16string& out, const RVInstance& parent, const RVColumnGob&, const CellValue&,
                       std::u16string_view format, std::uint32_t& color);
    // The value behind a text that the user typed or chose; nothing for null. A text that it doesn't show
    // stands for itself.
    std::optional<std::u16string> dataShownAs(std::u16string_view text, const RVInstance& parent,
                                              const RVColumnGob&);
    // What the user chooses from, row by row: the value as text, "null!" for none.
    struct Choice {
        std::u16string display, data;
    };
    std::vector<Choice> choices(const RVInstance& parent, const RVColumnGob&);
    // Whether values look like those of the parent's column, and take its format.
    bool sharesFormat() const { return sharesFormat_; }

    // For a list that couldn't be had: whether it may be now, since the control has got another library or
    // connection.
    bool lookAgain(const RVInstance& parent);

    // The row with a value of the column, -1 for none.
    int rowWith(const CellValue&, const RVInstance& parent, const RVColumnGob&);
    // The user has chosen this row: it becomes the current one.
    void select(int row);

 private:
    // False without a list.
    bool makeReady(const RVInstance& parent, const RVColumnGob&);
    void load(const RVInstance& parent, const RVColumnGob&);
    void takePlaceOf(RVInstance& before);
    void retrieve(const RVInstance& parent, const RVColumnGob&);
    void tell(const RVInstance& parent, std::u16string reason);
    void listRows(const DropDownReportStyle&, RVColumnType shownIn);
    std::optional<int> rowShowing(std::u16string_view text);
    bool appendComputed(std::u16string& out, int row);
    // What the user sees of a row in the list; nothing for null.
    std::optional<std::u16string> listedText(int row);

    std::u16string name_;  // as it was loaded
    std::unique_ptr<RVInstance, DestroyControl> child_;
    int display_ = 0, data_ = 0;  // columns of the child; 0 for the display of a computed field
    bool sharesFormat_ = false;
    std::uint64_t parentRows_ = 0;  // the rows for which it was last retrieved
    std::optional<ReportSources> missingIn_;
    std::optional<unsigned> lackedIn_;  // the attempt that failed, where another may do better
    std::u16string told_;               // why something is missing
    ToldOfMissing announced_;
    bool isRetrieving_ = false;

    // What was looked up: for these columns, and for the rows of the child at this moment.
    std::u16string displayName_, dataName_;
    std::optional<RowLog::Moment> listed_;
    std::unordered_map<std::u16string, int> rowOf_;  // by the text of the data
};

// Whether the user sees this report, or one around it, in another one under that name.
bool isShownInside(const RVInstance& report, std::u16string_view name);

}  // namespace rowvane
