#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "xhtml/element_pattern.h"
#include "xhtml/long_text.h"
#include "xhtml/page_bands.h"

namespace rowvane {

class RVInstance;
struct PageSettings;

// Makes two documents of a page: what its rows hold, and an XSLT style sheet that makes the page of that. The
// style sheet serves other pages of the report as well. It has a template for each band and for each object,
// made of the element that comes first; what differs between rows travels with the data. Where an element is
// made another way than the first, the data hold it as it is.
class DataSheet final : public PageSink {
 public:
    DataSheet(const RVInstance&, const PageSettings&, std::u16string_view root);

    void object(const Part&) override;
    void report(std::u16string_view key, std::u16string_view markup) override;
    void band(XmlNode&, const BandOnRow&) override;

    // How long the rows are.
    std::size_t length() const { return bands_.size(); }
    // With the address of the style sheet, when it has one. It takes the rows along.
    LongText data(std::u16string_view sheetAddress);
    // `before` and `after` are the markup around the bands.
    std::u16string sheet(std::u16string_view before, std::u16string_view after) const;
    // What tells how each template makes its elements, beside the looks of classes: another sheet will do for
    // the data when it has the same.
    void addTo(CssRules::Looks&) const;

 private:
    struct Template {
        std::u16string name;                    // what it matches
        std::optional<ElementPattern> pattern;  // none when all elements travel as they are
        std::u16string band;                    // of a band: all of it
    };

    Template& templateOf(std::u16string_view key);
    std::u16string bandTemplate(const XmlNode& element, const BandOnRow&, bool isDetail) const;

    const RVInstance& instance_;
    const PageSettings& settings_;
    const std::int32_t rowsInLine_;
    const std::u16string root_;
    std::vector<Template> templates_;
    std::map<std::u16string, std::size_t, std::less<>> byKey_;
    ElementPattern::Data data_;  // of one object, to keep the room
    std::u16string objects_;
    LongText bands_;
};

}  // namespace rowvane
