#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

namespace rowvane {

class RVGob;
class RVInstance;

// What a report keeps of the snapshot that it was loaded from: the reports inside it and their rows, which
// are read when they are first needed. It belongs to the outermost report. Implemented in snapshot/.
class RVSnapshotRecord {
 public:
    virtual ~RVSnapshotRecord() = default;

    // The report that stood in it under this name; null when there was none.
    virtual std::unique_ptr<RVInstance> loadReport(std::u16string_view name) = 0;
    enum class Rows : std::uint8_t {
        Read,       // they are there now
        Missing,    // the snapshot holds the row around them, but nothing for it
        Elsewhere,  // the row around them came from elsewhere
    };
    // Fills the report that an object shows for a row of the one around it.
    virtual Rows readNestedRows(RVInstance& nested, const RVGob& object, std::int32_t row) = 0;
    // The same for the report among whose rows the user chooses the values of a column.
    virtual Rows readDropDownRows(RVInstance& list, const RVGob& column) = 0;
};

// Null when the outermost report around this one came from elsewhere.
RVSnapshotRecord* snapshotOf(const RVInstance&);

}  // namespace rowvane
