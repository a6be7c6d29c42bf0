#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "core/attributes/expr_root.h"
#include "platform/draw/font.h"

namespace rowvane {

class RVGob;
class RVInstance;
struct RVFont;  // objects/shared_attributes.h

// What objects are measured and drawn with during one layout or paint, at the scale that the instance has
// then. Measuring and drawing take their fonts from here, so that a text always fits where it was measured.
class RVPaintContext {
 public:
    explicit RVPaintContext(const RVInstance& instance, FontSource source = FontSource::Installed)
        : instance_(instance), source_(source) {}
    virtual ~RVPaintContext() = default;

    FontSource source() const { return source_; }
    // For the evaluation row. Lives as long as this context.
    const RealFont& font(const RVFont&);

    // An empty text that keeps its memory from one use to the next.
    std::u16string& buffer() {
        buffer_.clear();
        return buffer_;
    }

    // What a text needs in the width of its object; a blank one needs nothing. `flags` come on top of those
    // for wrapping and for the alignment. Keeps the height of its lines, between which pages may cut it.
    int textHeight(const RVGob&, const RVFont&, const RVAttribute& alignment, std::u16string_view text,
                   unsigned flags = 0);
    // The width of the widest line where texts begin at the left; the object's own with any other alignment.
    int textWidth(const RVGob&, const RVFont&, const RVAttribute& alignment, std::u16string_view text,
                  unsigned flags);

    int lineHeight() const { return lineHeight_; }

 protected:
    // In which a text is set that needs room.
    virtual const RealFont& fontFor(const RVFont& font, std::u16string_view) { return this->font(font); }

 private:
    const RVInstance& instance_;
    FontSource source_;
    std::unordered_map<const RVFont*, const RealFont*> constant_;  // fonts without expressions
    std::unordered_map<const RealFont*, std::shared_ptr<const RealFont>> used_;
    std::u16string buffer_;
    int lineHeight_ = 0;
};

}  // namespace rowvane
