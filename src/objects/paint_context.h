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

// Provides the fonts for measuring and drawing objects during one layout or paint, at the current scale of
// the control. Using the same fonts for both ensures that text fits where it was measured.
class RVPaintContext {
 public:
    explicit RVPaintContext(const RVInstance& instance, FontSource source = FontSource::Installed)
        : instance_(instance), source_(source) {}
    virtual ~RVPaintContext() = default;

    FontSource source() const { return source_; }
    // Returns the font for the evaluation row. It is valid as long as this context.
    const RealFont& font(const RVFont&);

    // Returns an empty string. It keeps its memory for the next use.
    std::u16string& buffer() {
        buffer_.clear();
        return buffer_;
    }

    // Returns the height of a text in the width of its object, or 0 if it is blank. `flags` are added to
    // those for wrapping and alignment. Also stores the height of a line, which determines where a page break
    // can split the text.
    int textHeight(const RVGob&, const RVFont&, const RVAttribute& alignment, std::u16string_view text,
                   unsigned flags = 0);
    // Returns the width of the widest line of a left-aligned text, and the width of the object for other
    // alignments.
    int textWidth(const RVGob&, const RVFont&, const RVAttribute& alignment, std::u16string_view text,
                  unsigned flags);

    int lineHeight() const { return lineHeight_; }

    // True for web pages with fields. A field is at least as high as designed, so that the user can click an
    // empty one.
    bool hasFields = false;

 protected:
    // Returns the font with which a text is measured. A derived class can substitute fonts.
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
