#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

namespace rowvane {

class RVBand;
class RVGob;
class RVInstance;
struct PageSettings;

// How the elements of a page are called: html/script/README.md tells what programs and scripts rely on.
class PageNames {
 public:
    PageNames(const RVInstance&, const PageSettings&);

    const std::u16string& control() const { return control_; }
    // "orders_rowvane"
    std::u16string ofControl(std::u16string_view part) const;
    // Each column has a name of its own: "shipped", and "shipped2" where it stands once more.
    std::u16string_view of(const RVGob& object) const { return objects_.at(&object); }
    // "shipped_3" in the detail band, "total" elsewhere; in XHTML "orders_shipped_3" and "orders_total".
    std::u16string ofField(const RVGob& object, std::int32_t row) const;
    // What the radio buttons of a column share.
    std::u16string ofButtons(const RVGob& object, std::int32_t row) const;
    // The id of a band on a row.
    std::u16string ofBand(const RVBand& band, std::int32_t row) const;

 private:
    void nameCopies(const RVInstance&);

    std::u16string control_, prefix_;
    std::int32_t firstRow_ = 0;  // from which names count
    bool isInsideOther_ = false, isTemplate_ = false;
    std::unordered_map<const RVGob*, std::u16string> objects_;
};

// By which scripts know bands: 0 detail, 1 header, 2 footer, 3 summary, 4 those of groups.
int regionOf(const RVBand&);

}  // namespace rowvane
