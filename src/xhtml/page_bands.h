#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "html/page/object_writer.h"
#include "html/page/page_work.h"
#include "html/report_walk.h"
#include "layout/sliding_object.h"
#include "objects/paint_context.h"
#include "paint/repeated_values.h"
#include "xhtml/cell_style.h"
#include "xhtml/css_rules.h"
#include "xhtml/element_tree.h"
#include "xhtml/long_text.h"
#include "xhtml/page_template.h"
#include "xml/markup.h"

namespace rowvane {

class RVGroupBoxGob;
class RVLineGob;
class RVRectGob;

// Takes the elements of a page: first the objects of a band, then the band around them.
class PageSink {
 public:
    virtual ~PageSink() = default;

    // What stands for an object on a row. Its elements are called `name`, which is `key` and the row on the
    // page.
    struct Part {
        std::u16string_view key, name;
        std::span<XmlNode> elements;
        const RVGob* object = nullptr;
        bool hasMarkup = false;  // of the author, which may be made another way on each row
    };
    virtual void object(const Part&) = 0;
    // A report inside this one, as it is.
    virtual void report(std::u16string_view key, std::u16string_view markup) = 0;
    virtual void band(XmlNode& element, const BandOnRow&) = 0;
};

// Writes them one after another.
class TextSink final : public PageSink {
 public:
    explicit TextSink(LongText& out) : out_(out) {}
    void object(const Part&) override;
    void report(std::u16string_view, std::u16string_view markup) override { objects_ += markup; }
    void band(XmlNode&, const BandOnRow&) override;

 private:
    LongText& out_;
    std::u16string objects_;
};

// The bands of a report as elements of an XHTML page, one below the other. Their looks and places are rules.
class PageBands {
 public:
    // A report inside another one stands on a row of its page.
    PageBands(PageWork&, CssRules&, PageSink&, const std::int32_t* rowAround);

    void write();
    // The detail band of a row that isn't there.
    void writeEmptyRow();
    // What the form around them is called.
    std::u16string formName() const;
    // The style of the element around them.
    std::u16string frameStyle() const;
    int height() const { return height_; }

 private:
    struct Inner {
        const PlacedObject* object;
        bool isGraph;  // which is written as those of this report
        std::u16string text;
        std::size_t styleEnd;  // in the text, where its place belongs
        Rect designed;
        int height, growth;
    };

    // What the look and the place of an object depend on.
    struct Appearance {
        CellLook look;
        bool isPicture, keepsBlanks;
        int padding;
        Rect place;
        bool operator==(const Appearance&) const = default;
    };
    // An object on the rows before: others have one of its styles again, and the same kind of elements.
    struct Known {
        XmlNode holder;
        std::vector<std::pair<Appearance, CssRules::Style>> styles;
    };

    void writeBand(const BandOnRow&);
    void writeLayer(const RVBand*);
    void finishBand(const BandOnRow&, const Declarations& place, CssRules::Position);
    void writeObjects(const BandOnRow&, int& bottom);
    Inner innerReport(const PlacedObject&);
    void writeInner(Inner&, const PlacedObject&);
    void writeObject(const PlacedObject&, const BandOnRow&);
    void writeContent(RVGob&, const Rect&, const BandOnRow&);
    XmlNode* ownElement(XmlNode& holder) const;
    CssRules::Style styleOf(const RVGob&, const CellContent&, const Rect&, Known&);
    void writeGraph(RVGob&, const Rect&, const BandOnRow&);
    void writeShape(const RVRectGob&, const Rect&);
    void writeLine(const RVLineGob&, const Rect&);
    Declarations frameLook(BorderStyle, Color) const;
    void writeFrame(const RVGob&, const Rect&);
    void writeGroupBox(const RVGroupBoxGob&, const Rect&);
    void writeGridLines(const std::vector<PlacedObject>&);
    void writeElement(XmlNode& holder, const RVGob&, CssRules::Style, const BandOnRow&);
    // What the browser sorts the rows by when this heading is clicked; null for other objects.
    const RVGob* sortedBy(const RVGob& heading) const;
    // Templates know an element by the key.
    CssRules::Style styleOf(std::u16string_view key, Declarations look, Declarations place);
    // Gives the element that is open the rules for its look and place.
    void dress(std::u16string_view key, std::u16string_view name, CssRules::Style, CssRules::Position);
    // An element without content.
    XmlNode area(std::u16string_view element, std::u16string_view key, std::u16string_view name,
                 const Declarations& look, const Declarations& place);
    void put(const RVGob&, std::u16string_view name, std::span<XmlNode> elements, bool hasMarkup = false);
    // Until the next call.
    const std::u16string& keyOf(const RVGob&);
    // The name of an element that stands for no object, "orders_band_3".
    std::u16string ownName(std::u16string_view kind, std::int64_t number) const;
    std::u16string prefix() const;

    PageWork& work_;
    RVInstance& instance_;
    CssRules& rules_;
    PageSink& out_;
    const std::int32_t* const rowAround_;
    const bool hasLines_;  // a grid between its columns and rows
    const std::unique_ptr<RVXHTMLTemplateParser> template_;
    CellStyles styles_;
    RVPaintContext context_;
    RVSlidingObject places_;
    RepeatedValues repeated_;
    ObjectWriter objects_;
    TreeWriter tree_;
    std::unordered_map<const RVGob*, Known> known_;
    XmlNode band_{.name = u"div"};
    std::u16string key_;
    int height_ = 0, width_ = 0;
    int bands_ = 0, details_ = 0, others_ = 0, lines_ = 0, gridLines_ = 0;
};

// A report as the list that opens below a field, whose rows are called "NAME_detail_3".
std::u16string reportInList(RVInstance&, CssRules&, std::u16string_view name);

}  // namespace rowvane
