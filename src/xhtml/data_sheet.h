#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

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

    // With the address of the style sheet, when it has one.
    std::u16string data(std::u16string_view sheetAddress) const;
    // `before` and `after` are the markup around the bands.
    std::u16string sheet(std::u16string_view before, std::u16string_view after) const;

 private:
    // An element in its two parts.
    struct Split {
        std::u16string markup, text;
        std::vector<std::pair<std::u16string, std::u16string>> attributes;
        bool hasText = false, fits = true;

        // Keeps the room for the next one.
        void clear() {
            markup.clear(), text.clear(), attributes.clear();
            hasText = false, fits = true;
        }
    };
    // Texts of labels are the same on each row.
    void split(Split&, const XmlNode&, const Part&, bool isLabel = false) const;
    void splitList(Split&, const XmlNode&, const Part&) const;
    void splitAttribute(Split&, const XmlNode& element, std::u16string_view name, std::u16string_view value,
                        const Part&) const;
    void carry(Split&, std::u16string_view name, std::u16string_view value) const;
    void writeData(std::u16string_view key, const Split&);

    const RVInstance& instance_;
    const PageSettings& settings_;
    const std::u16string root_;
    Split split_;
    std::u16string bands_, objects_;
    std::unordered_map<std::u16string, std::u16string> known_;  // templates by what they match
    std::vector<std::u16string> order_;
};

}  // namespace rowvane
