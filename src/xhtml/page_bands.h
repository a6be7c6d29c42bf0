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
#include "html/page/visible_value.h"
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

// Receives the elements of a page: first the objects of a band, then the band that contains them.
class PageSink {
 public:
    virtual ~PageSink() = default;

    // The elements of an object in one row. `name` is the name of the elements. It consists of `key` and the
    // number of the row on the page.
    struct Part {
        std::u16string_view key, name;
        std::span<XmlNode> elements;
        const RVGob* object = nullptr;
        // Contains markup from the definition, whose structure can differ between rows.
        bool hasMarkup = false;
    };
    virtual void object(const Part&) = 0;
    // Receives a nested report as markup.
    virtual void report(std::u16string_view key, std::u16string_view markup) = 0;
    virtual void band(XmlNode& element, const BandOnRow&) = 0;
};

// Writes the elements to a string.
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

// Writes the bands of a report as elements of an XHTML page. The appearance and the position of each element
// are added to the style sheet.
class PageBands {
 public:
    // `rowAround` is the row of the outer report, for a nested report, and otherwise null.
    PageBands(PageWork&, CssRules&, PageSink&, const std::int32_t* rowAround);

    void write();
    // Writes the detail band for a new row that doesn't exist yet.
    void writeEmptyRow();
    // Returns the name of the form that contains the bands.
    std::u16string formName() const;
    // Returns the style of the element that contains the bands.
    std::u16string frameStyle() const;
    int height() const { return height_; }

 private:
    struct Inner {
        const PlacedObject* object;
        bool isGraph;  // written like a graph of this report
        std::u16string text;
        std::size_t styleEnd;  // the end of the style in `text`, where the position is inserted
        Rect designed;
        int height, growth;
        bool scrolls;  // it has more rows than its object can show
    };

    // Everything that determines the style of an object.
    struct Appearance {
        CellAppearance look;
        bool isPicture, keepsBlanks, isTooWide, clips;
        int padding;
        Rect place;
        bool operator==(const Appearance&) const = default;
    };
    // An object in the previous rows. Its styles and the memory of its elements are reused.
    struct Known {
        XmlNode holder;
        std::vector<std::pair<Appearance, CssRules::Style>> styles;
    };

    void writeBand(const BandOnRow&);
    void writeLayer(const RVBand*);
    void finishBand(const BandOnRow&, const Declarations& place, CssRules::Position);
    bool canDivideReports(const RVBand&, int height, std::span<const PlacedObject>) const;
    bool isDivisible(const PlacedObject&) const;
    void writeObjects(const BandOnRow&, int& bottom);
    Inner innerReport(const PlacedObject&);
    void writeInner(Inner&, const PlacedObject&);
    void writeObject(const PlacedObject&, const BandOnRow&);
    void writeContent(RVGob&, const Rect&, const BandOnRow&);
    void writeRepeatedValues(const BandOnRow&, int height);
    XmlNode* ownElement(XmlNode& holder) const;
    CssRules::Style styleOf(const RVGob&, const CellContent&, const Rect&, Known&);
    void writeGraph(RVGob&, const Rect&, const BandOnRow&);
    void writeShape(const RVRectGob&, const Rect&);
    void writeLine(const RVLineGob&, const Rect&);
    Declarations frameLook(BorderStyle, Color) const;
    Declarations frameAt(const Rect&) const;
    void writeFrame(const RVGob&, const Rect&);
    void writeGroupBox(const RVGroupBoxGob&, const Rect&);
    void writeGridLines(const std::vector<PlacedObject>&);
    void writeElement(XmlNode& holder, const RVGob&, CssRules::Style, const BandOnRow&);
    // Returns whether the browser can sort the rows of this page.
    bool canSortRows() const;
    // Returns the object by whose values the browser sorts the rows when this heading is clicked. Returns
    // null if the heading doesn't sort.
    const RVGob* sortedBy(const RVGob& heading) const;
    // Returns the style, with the changes of the template. `key` identifies the element in the template.
    CssRules::Style styleOf(std::u16string_view key, Declarations look, Declarations place);
    // Assigns the style to the element that is currently written.
    void assignStyle(std::u16string_view key, std::u16string_view name, CssRules::Style, CssRules::Position);
    // Creates an element without contents.
    XmlNode area(std::u16string_view element, std::u16string_view key, std::u16string_view name,
                 const Declarations& look, const Declarations& place);
    void put(const RVGob&, std::u16string_view name, std::span<XmlNode> elements, bool hasMarkup = false);
    // The result is valid until the next call.
    const std::u16string& keyOf(const RVGob&);
    // Returns the name of an element that doesn't belong to an object, such as "orders_band_3".
    std::u16string ownName(std::u16string_view kind, std::int64_t number) const;
    std::u16string prefix() const;

    PageWork& work_;
    RVInstance& instance_;
    CssRules& rules_;
    PageSink& out_;
    const std::int32_t* const rowAround_;
    const bool hasLines_;  // a grid with lines between its columns and rows
    const std::unique_ptr<RVXHTMLTemplateParser> template_;
    CellStyles styles_;
    RVPaintContext context_;
    RVSlidingObject places_;
    RepeatedValues repeated_;
    ObjectWriter objects_;
    TreeWriter tree_;
    std::unordered_map<const RVGob*, Known> known_;
    std::unordered_map<const RVColumnGob*, VisibleValue> visibleValues_;
    std::span<const PlacedObject> bandObjects_;
    const PlacedObject* present_ = nullptr;  // one of them
    XmlNode band_{.name = u"div"};
    std::u16string key_;
    int height_ = 0, width_ = 0;
    // The band that is being written, and the end of the last report in it.
    bool dividesReports_ = false;
    int bandHeight_ = 0, flowEnd_ = 0;
    int bands_ = 0, details_ = 0, others_ = 0, lines_ = 0, gridLines_ = 0;
};

// Returns a report as markup for the drop-down list of a field. The rows are named "NAME_detail_3".
std::u16string reportInList(RVInstance&, CssRules&, std::u16string_view name);

}  // namespace rowvane
