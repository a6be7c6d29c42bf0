#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "control/drop_down.h"
#include "core/band.h"
#include "platform/draw/geometry.h"

namespace rowvane {

class RVColumnGob;
class RVInstance;

// A report as people hear it who don't see it: each object on each row is a child with a number from 1.
// Nothing is kept, so that a million rows cost no more than ten: numbers are worked out from the objects of
// the bands and the groups.
class AccessibleReport {
 public:
    explicit AccessibleReport(RVInstance& instance) : instance_(instance) {}

    struct Child {
        RVGob* object = nullptr;
        RVBandKind band = RVBandKind::Detail;
        std::int32_t row = 0;
        std::int32_t button = -1;  // of radio buttons, each of which is a child

        bool operator==(const Child&) const = default;
    };
    std::int64_t count() const;
    std::optional<Child> child(std::int64_t number) const;
    std::int64_t numberOf(const Child&) const;  // 0 when it isn't there

    // Entries of lists count from 1; 0 is the child itself.
    std::int32_t entries(const Child&) const;
    std::u16string name(const Child&, std::int32_t entry = 0) const;
    std::u16string value(const Child&) const;
    std::u16string description(const Child&) const;
    std::u16string shortcut(const Child&) const;
    std::u16string action(const Child&, std::int32_t entry = 0) const;
    std::int32_t role(const Child&, std::int32_t entry = 0) const;
    std::int32_t state(const Child&, std::int32_t entry = 0) const;
    // In the window; none for what isn't laid out.
    std::optional<Rect> place(const Child&) const;
    // What a click would do. False where there is nothing to do. The control may be gone afterwards.
    bool act(const Child&, std::int32_t entry = 0) const;

    std::optional<Child> withFocus() const;
    std::optional<Child> at(Point inWindow) const;
    enum class Way : std::uint8_t { Next = 5, Previous = 6, First = 7, Last = 8 };
    std::optional<Child> navigate(Way, const Child& from) const;

 private:
    struct Part {
        RVGob* object;
        std::int32_t button;
        std::int32_t rowInLine;  // which of several rows side by side it shows, from 0
    };
    using Parts = std::vector<Part>;
    Parts partsOf(const RVBand*) const;
    std::int32_t rowsPerLine() const;
    Child childIn(const Part&, RVBandKind, std::int32_t row, std::int32_t line) const;

    // A run of children that stand in the same bands: one fixed band, or lines of rows up to the next start
    // of a group.
    template <typename Work>
    void forEachRun(Work) const;
    const RVColumnGob* column(const Child&) const;
    DropDownReport::Choice choice(const Child&, std::int32_t entry) const;
    DropDown* openList(const Child&) const;  // null unless people choose there
    std::u16string text(const Child&, const RVAttribute&) const;
    // What stands on it, with the sign of its access key; none for a field.
    std::optional<std::u16string> label(const Child&) const;

    RVInstance& instance_;
};

}  // namespace rowvane
