#pragma once

#include <string>

#include "html/page/object_writer.h"
#include "html/page/page_work.h"
#include "html/report_walk.h"
#include "layout/sliding_object.h"
#include "objects/paint_context.h"
#include "paint/repeated_values.h"
#include "xhtml/cell_style.h"
#include "xhtml/css_rules.h"

namespace rowvane {

class RVGroupBoxGob;
class RVLineGob;
class RVRectGob;
struct XmlNode;

// Where a report stands in the page of another one.
struct InsidePlace {
    int left = 0, top = 0;
    std::int32_t row = 0;  // of the other's page
};

// The bands of a report as elements of an XHTML page, one below the other. Their looks and places are rules.
class PageBands {
 public:
    PageBands(PageWork&, CssRules&, const InsidePlace* inside);

    void write(std::u16string& out);
    // The style of the element around them.
    std::u16string frameStyle() const;
    int height() const { return height_; }

 private:
    struct Inner {
        const RVGob* object;
        std::u16string text;
        Rect designed;
        int height, growth;
    };

    void writeBand(std::u16string& out, const BandOnRow&);
    void writeLayer(std::u16string& out, const RVBand*);
    void openBand(std::u16string& out, const BandOnRow&, const Declarations& place, CssRules::Position);
    void writeObjects(std::u16string& out, const BandOnRow&, int& bottom);
    Inner innerReport(const PlacedObject&);
    void writeObject(std::u16string& out, const PlacedObject&, const BandOnRow&);
    void writeContent(std::u16string& out, RVGob&, const Rect&, const BandOnRow&);
    void writeGraph(std::u16string& out, RVGob&, const Rect&, const BandOnRow&);
    void writeShape(std::u16string& out, const RVRectGob&, const Rect&);
    void writeLine(std::u16string& out, const RVLineGob&, const Rect&);
    void writeGroupBox(std::u16string& out, const RVGroupBoxGob&, const Rect&);
    void writeGridLines(std::u16string& out, const std::vector<PlacedObject>&);
    void writeElement(std::u16string& out, XmlNode& holder, const RVGob&, const Declarations& look,
                      const Declarations& place, const BandOnRow&);
    void writeArea(std::u16string& out, std::u16string_view element, std::u16string_view name,
                   const Declarations& look, const Declarations& place);
    std::u16string ownName(std::u16string_view kind, std::int64_t number) const;

    PageWork& work_;
    RVInstance& instance_;
    CssRules& rules_;
    const InsidePlace* const inside_;
    const CellStyles styles_;
    RVPaintContext context_;
    RVSlidingObject places_;
    RepeatedValues repeated_;
    ObjectWriter objects_;
    int height_ = 0, width_ = 0;
    int bands_ = 0, lines_ = 0, gridLines_ = 0;
};

// A report as the list that opens below a field, whose rows are called "NAME_detail_3".
std::u16string reportInList(RVInstance&, CssRules&, std::u16string_view name);

}  // namespace rowvane
