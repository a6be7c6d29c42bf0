#pragma once

#include <memory>
#include <vector>

#include "core/gob.h"
#include "core/object.h"

namespace rowvane {

// A horizontal strip of the report in which objects stand: page header, detail, footer, summary, the header
// and trailer of a group, or one of the two layers that cover the whole report.
class RVBand : public RVObject {
 public:
    explicit RVBand(RVBandKind kind);

    RVBandKind kind() const { return kind_; }
    // How statements and answers name the band: "detail", "header" or "header[2]", "trailer.1".
    std::u16string reference(const RVInstance&) const;

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    RVGob* append(std::unique_ptr<RVGob>);
    RVGob* insertFirst(std::unique_ptr<RVGob>);
    // Takes the object out and hands it to the caller; null when it isn't here.
    std::unique_ptr<RVGob> take(RVGob&);
    void clear();

    // Lets `replace` put another object in the place of each.
    template <typename Replace>
    void replaceObjects(Replace replace) {
        for (auto& object : objects_) replace(object);
    }

    const std::vector<std::unique_ptr<RVGob>>& objects() const { return objects_; }

    std::int32_t height = 0;  // as declared, in report units
    bool heightAutosize = false;
    RVAttribute color;
    RVAttribute pointer;

    int headerIndex = 0;  // place in the chain of page headers, from 0
    int groupLevel = -1;  // of a group's bands, from 0

    // Written by the layout.
    std::int32_t currentHeight = 0;  // in report units; differs from the declared one while it autosizes

 private:
    RVBandKind kind_;
    std::vector<std::unique_ptr<RVGob>> objects_;  // in drawing order
};

// The band that "band=" names: detail, footer, summary, header or header[2], header.1 and trailer.1 of a
// group, background and foreground, which are made when first named. Null when there is no such band.
RVBand* readBandReference(RVSyntaxContext&);
// The same for a name in lower case that stands alone.
RVBand* findBand(RVInstance&, std::u16string_view name);

// What the statement of a band may hold.
const AttributeTable& statementAttributes(RVPresentationStyle, RVBandKind);
// Reads the statement of a band, behind "(". The number is that of a header in its chain, from 1.
bool readBand(RVSyntaxContext&, RVBandKind, int headerNumber);

}  // namespace rowvane
