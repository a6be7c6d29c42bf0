#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/rows/row_record.h"
#include "core/types.h"

// The format of change blobs.

namespace rowvane {

class RVGob;
class RVInstance;

namespace change_blob {

inline constexpr std::u16string_view blobTag = u"Quenfold ChangeBlob";
inline constexpr std::uint32_t headEntryType = 16, headEntrySize = 4;

struct Version {
    std::u16string_view text;
    bool marksOriginals;  // false: the older layout, with a flag for each value
};
inline constexpr Version versions[] = {
    {u"Version 10.5", true}, {u"Version 10.0", true}, {u"Version 9.0", true},
    {u"Version 8.0", true},  {u"Version 7.5", true},  {u"Ferrow 7.0", false},
};

struct Section {
    std::u16string_view name;
    RVBuffer buffer;
};
inline constexpr Section sections[] = {
    {u"DATA", RVBuffer::Primary}, {u"DELETE", RVBuffer::Delete}, {u"FILTER", RVBuffer::Filter}};

enum StatusBit : std::uint16_t {
    New = 0x8000,
    Modified = 0x4000,
    Deleted = 0x2000,
    KeyChanged = 0x1000,
    NotWanted = KeyChanged,  // without other bits: the row is no longer changed
    Updated = 0x0800,        // the database has the row; no values follow
};

// The byte before a value.
enum Mark : std::uint8_t {
    Current = 0,
    CurrentNull = 1,
    Original = 2,
    OriginalNull = 3,
    NoOriginal = 4,
    Marker = 5
};

// Ages follow the records. They specify for each column how many messages ago it got its value.
inline constexpr std::uint8_t OldestAge = 254;  // or more messages
inline constexpr std::uint8_t KnownAge = 255;   // the other control already knows the value

// Returns the objects that display blob columns, by column (from 0), and null for all other columns. The
// contents of a column with such an object are part of the record of their row. Those of other blob columns
// are at the end of the message if they are new. Each entry contains the number of the record and of the
// column, whether the contents were changed, their length, and the bytes.
std::vector<const RVGob*> findBlobObjects(const RVInstance&);

}  // namespace change_blob
}  // namespace rowvane
