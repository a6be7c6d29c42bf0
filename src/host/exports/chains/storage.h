#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "host/api_frame.h"
#include "rowvane/chains.h"

namespace rowvane {

// How far a chain has come: which control, which part of it by its name, and the words that narrow down its
// data.
struct ChainPart {
    enum Flag : std::uint16_t {
        Itself = 0x0001,  // the document, behind the word "object"
        Primary = 0x0010,
        Current = 0x0020,
        Selected = 0x0080,
        Original = 0x0100,
        Filter = 0x0200,
        Delete = 0x0400,
        AtRow = 0x0800,  // a report inside this one, for one row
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
    std::vector<Inside> inside;  // the way to a report in another one
    std::u16string name;         // of the object, or the path of a property
    int column = 0;
    int row = 0;  // with AtRow, from 0
    std::uint16_t flags = 0;

    bool has(int flag) const { return (flags & flag) != 0; }
    // Nothing was said yet but the report.
    bool isControl() const { return name.empty() && !has(Data | Column | AtRow); }
    // Null when it is gone.
    RVInstance* report() const;
    // One of the words for data. False for any other, and for one that doesn't go with those before it.
    bool applyQualifier(std::u16string_view word);
    // Names a column or an object. False when there is none.
    bool applyName(RVInstance&, std::u16string_view name);
    // The report behind the word "object". False when this is none.
    bool enterReport(RVInstance&);
};

// Between these and what programs hold. Null for one that has ended.
std::shared_ptr<const ChainPart> findPart(const RVObjectStorage*);
RVObjectStorage* enterPart(ChainPart);

}  // namespace rowvane
