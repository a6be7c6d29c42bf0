#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

namespace rowvane {

class RVGob;
class RVInstance;

// The snapshot from which a report was loaded. It contains the nested reports and their rows, which are read
// when they are first needed. It belongs to the outermost report. Implemented in snapshot/.
class RVSnapshotRecord {
 public:
    virtual ~RVSnapshotRecord() = default;

    // Returns the report that was stored with this name, or null if there is none.
    virtual std::unique_ptr<RVInstance> loadReport(std::u16string_view name) = 0;
    enum class Rows : std::uint8_t {
        Read,       // the rows were read
        Missing,    // the snapshot contains the outer row, but no rows for this report
        Elsewhere,  // the snapshot doesn't contain the outer row
    };
    // Reads the rows of a nested report. `row` is the row of the outer report in which `object` shows it.
    virtual Rows readNestedRows(RVInstance& nested, const RVGob& object, std::int32_t row) = 0;
    // Returns whether the rows that a report shows now were read from the snapshot.
    virtual bool containsRowsOf(const RVInstance& report) const = 0;
    // Reads the rows of the report from which the user selects the values of a column.
    virtual Rows readDropDownRows(RVInstance& list, const RVGob& column) = 0;
};

// Returns null if the outermost report wasn't loaded from a snapshot.
RVSnapshotRecord* snapshotOf(const RVInstance&);

}  // namespace rowvane
