#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "core/gob.h"
#include "core/object.h"

namespace rowvane {

// A horizontal strip of the report that contains objects: page header, detail, footer, summary, or the header
// or trailer of a group. The background and foreground layers, which cover the whole report, are also bands.
class RVBand : public RVObject {
 public:
    explicit RVBand(RVBandKind kind);

    RVBandKind kind() const { return kind_; }
    // Returns the name of the band in statements and descriptions, such as "detail", "header", "header[2]" or
    // "trailer.1".
    std::u16string reference(const RVInstance&) const;

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    RVGob* append(std::shared_ptr<RVGob>);
    RVGob* insertFirst(std::shared_ptr<RVGob>);
    // Removes the object from the band and returns it. Returns null if the band doesn't contain it.
    std::shared_ptr<RVGob> take(RVGob&);
    // Destroys all objects. Call this only when the report is destroyed.
    void clear();

    // Calls `replace` for each object. It can replace the object by assigning another one to the pointer.
    template <typename Replace>
    void replaceObjects(Replace replace) {
        for (auto& object : objects_.forChange()) replace(object);
    }

    // The objects of a band in drawing order. An event handler can change them while a loop works with them:
    // the loop then continues with the previous ones.
    class Objects {
     public:
        auto begin() const { return list_->cbegin(); }
        auto end() const { return list_->cend(); }
        auto rbegin() const { return list_->crbegin(); }
        auto rend() const { return list_->crend(); }
        std::size_t size() const { return list_->size(); }
        bool empty() const { return list_->empty(); }
        const std::shared_ptr<RVGob>& front() const { return list_->front(); }
        const std::shared_ptr<RVGob>& back() const { return list_->back(); }
        const std::shared_ptr<RVGob>& operator[](std::size_t index) const { return (*list_)[index]; }
        // Returns whether nothing was added or removed meanwhile.
        bool operator==(const Objects&) const = default;

     private:
        friend class RVBand;
        using List = std::vector<std::shared_ptr<RVGob>>;
        List& forChange() {
            if (list_.use_count() > 1) list_ = std::make_shared<List>(*list_);
            return *list_;
        }

        std::shared_ptr<List> list_ = std::make_shared<List>();  // shared by the band and all running loops
    };
    Objects objects() const { return objects_; }

    std::int32_t height = 0;  // as defined, in report units
    bool heightAutosize = false;
    RVAttribute color;
    RVAttribute pointer;

    int headerIndex = 0;  // position among the page headers, from 0
    int groupLevel = -1;  // of group headers and trailers, from 0

    // Set by the layout.
    std::int32_t currentHeight = 0;  // in report units; differs from `height` if the height is automatic

 private:
    RVBandKind kind_;
    Objects objects_;
};

// Reads the value of "band=" and returns the band: detail, footer, summary, header, header[2], or header.1
// and trailer.1 of a group. Background and foreground are created when they are first referred to. Returns
// null if the band doesn't exist.
RVBand* readBandReference(RVSyntaxContext&);
// Returns the band with a name in lower case, such as "header[2]". Creates background and foreground like
// readBandReference.
RVBand* findBand(RVInstance&, std::u16string_view name);

// Returns the attributes that are allowed in the statement of a band.
const AttributeTable& statementAttributes(RVPresentationStyle, RVBandKind);
// Reads the statement of a band, after its "(". `headerNumber` is the number of a page header, from 1.
bool readBand(RVSyntaxContext&, RVBandKind, int headerNumber);

}  // namespace rowvane
