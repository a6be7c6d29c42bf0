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

// Creates a page as two documents: XML data with the contents of the rows, and an XSLT style sheet that
// generates the page from it. The style sheet can be used for other pages of the report, too.
//
// The style sheet has a template for each band and each object, created from its first element. The data
// contains what differs between rows. If an element has another structure than the first one, the data
// contains the whole element.
class DataSheet final : public PageSink {
 public:
    DataSheet(const RVInstance&, const PageSettings&, std::u16string_view root);

    void object(const Part&) override;
    void report(std::u16string_view key, std::u16string_view markup) override;
    void band(XmlNode&, const BandOnRow&) override;

    // Returns the length of the rows' data.
    std::size_t length() const { return bands_.size(); }
    // Returns the XML data. It refers to the style sheet if this has an address. The rows are moved into the
    // result, so call this function only once.
    LongText data(std::u16string_view sheetAddress);
    // Returns the XSLT style sheet. `before` and `after` are the markup around the bands.
    std::u16string sheet(std::u16string_view before, std::u16string_view after) const;
    // Adds the hash of each template to those of the classes. Another style sheet can be used for the same
    // data if all these hashes are equal.
    void addTo(CssRules::Looks&) const;

 private:
    struct Template {
        std::u16string name;                    // the name of the elements that it matches
        std::optional<ElementPattern> pattern;  // none if the data contains the whole elements
        std::u16string band;                    // the complete template of a band
    };

    Template& templateOf(std::u16string_view key);
    std::u16string bandTemplate(const XmlNode& element, const BandOnRow&, bool isDetail) const;

    const RVInstance& instance_;
    const PageSettings& settings_;
    const std::int32_t rowsInLine_;
    const std::u16string root_;
    std::vector<Template> templates_;
    std::map<std::u16string, std::size_t, std::less<>> byKey_;
    ElementPattern::Data data_;  // of one object; a member to reuse its memory
    std::u16string objects_;
    LongText bands_;
};

}  // namespace rowvane
