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

// The names and ids of the elements of a page. Programs and scripts rely on them; see html/script/README.md.
class PageNames {
 public:
    PageNames(const RVInstance&, const PageSettings&);

    const std::u16string& control() const { return control_; }
    // "orders_rowvane"
    std::u16string ofControl(std::u16string_view part) const;
    // Returns the name of an object. Columns have unique names: "shipped", and "shipped2" for another object
    // that shows the same column.
    std::u16string_view of(const RVGob& object) const { return objects_.at(&object); }
    // Returns the name of a field: "shipped_3" in the detail band, "total" elsewhere; in XHTML
    // "orders_shipped_3" and "orders_total".
    std::u16string ofField(const RVGob& object, std::int32_t row) const;
    // Returns the name that the radio buttons of a column share.
    std::u16string ofButtons(const RVGob& object, std::int32_t row) const;
    // Returns the id of a band on a row.
    std::u16string ofBand(const RVBand& band, std::int32_t row) const;

 private:
    void nameCopies(const RVInstance&);

    std::u16string control_, prefix_;
    std::int32_t firstRow_ = 0;  // the row with the number 0 in field names
    bool isInsideOther_ = false, isTemplate_ = false;
    std::unordered_map<const RVGob*, std::u16string> objects_;
};

// Returns the number of a band's region in scripts: 0 detail, 1 header, 2 footer, 3 summary, 4 group headers
// and trailers.
int regionOf(const RVBand&);

}  // namespace rowvane
