#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "host/api_frame.h"
#include "rowvane/chains.h"

namespace rowvane {

// The present position of a chain: a control, the name of one of its parts, and qualifiers for its data.
struct ChainPart {
    enum Flag : std::uint16_t {
        Itself = 0x0001,  // the document, after the word "object"
        Primary = 0x0010,
        Current = 0x0020,
        Selected = 0x0080,
        Original = 0x0100,
        Filter = 0x0200,
        Delete = 0x0400,
        AtRow = 0x0800,  // a nested report on one row
        Computed = 0x1000,
        Column = 0x2000,
        Data = 0x4000,
        Document = 0x8000,
    };

    RVHandle control = nullptr;
    struct Inside {
        std::u16string object;
        int row;  // from 0
    };
    std::vector<Inside> inside;  // the objects and rows that contain a nested report
    std::u16string name;         // of the object, or the path of a property
    int column = 0;
    int row = 0;  // from 0, if AtRow is set
    std::uint16_t flags = 0;

    bool has(int flag) const { return (flags & flag) != 0; }
    // Returns whether the chain only refers to the control itself.
    bool isControl() const { return name.empty() && !has(Data | Column | AtRow); }
    // Returns null if the report no longer exists.
    RVInstance* report() const;
    // Applies a qualifier for data. Returns false if the word is none, or can't follow the previous
    // qualifiers.
    bool applyQualifier(std::u16string_view word);
    // Continues with a column or an object. Returns false if there is none with this name.
    bool applyName(RVInstance&, std::u16string_view name);
    // Continues with the report in an object, after the word "object". Returns false if the object contains
    // no report.
    bool enterReport(RVInstance&);
};

// These functions convert between parts and the handles of host programs. `findPart` returns null if the
// handle is no longer valid.
std::shared_ptr<const ChainPart> findPart(const RVObjectStorage*);
RVObjectStorage* enterPart(ChainPart);

}  // namespace rowvane
