#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <numbers>
#include <span>
#include <string>
#include <string_view>
#include <vector>

typedef struct _cairo_scaled_font cairo_scaled_font_t;
typedef struct hb_font_t hb_font_t;

namespace rowvane {

// The description of a font. Sizes are in pixels of the device for which it is used.
struct Font {
    // If negative, the em size. If positive, the cell height, which is the em size plus the internal leading.
    // 0 is an em size of 12.
    int height = 0;
    int width = 0;       // the average character width, or 0 for the natural width
    int escapement = 0;  // angle of the baseline in tenths of a degree, counterclockwise
    int weight = 0;      // 400 normal, 700 bold; 0 has the effect of 400
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    std::uint8_t charSet = 0;
    // Pitch (1 fixed, 2 variable) + family (16 roman, 32 swiss, 48 modern, …).
    std::uint8_t pitchAndFamily = 0;
    std::u16string face;

    bool operator==(const Font&) const = default;
};

struct FontMetrics {
    int ascent = 0;
    int descent = 0;
    int height = 0;           // ascent + descent
    int internalLeading = 0;  // height - em size
    int externalLeading = 0;
    int averageWidth = 0;
    int underlineTop = 0;   // distance below the baseline
    int strikeOutTop = 0;   // distance above the baseline
    int lineThickness = 1;  // of both lines
};

// How a font displays a single UTF-16 unit.
struct CharGlyph {
    enum class Kind : std::uint8_t {
        Plain,    // this glyph with this advance
        Control,  // no glyph and no width
        Shaped,   // depends on the adjacent characters, or is in another font: use the shaper
    };
    std::int32_t advance = 0;
    std::uint16_t index = 0;
    Kind kind = Kind::Control;
};

// Returns true for characters that are never displayed.
constexpr bool isControl(char16_t unit) {
    return unit < 0x20 || (unit >= 0x7F && unit < 0xA0);
}

class Typeface;

// A font with a size: the outlines of one font file, scaled, with advances in whole pixels and without
// hinting, so that text has the same width on all computers. shrFontCreate returns the same object for equal
// descriptions as long as it is in use.
class RealFont : public std::enable_shared_from_this<RealFont> {
 public:
    ~RealFont();
    RealFont(const RealFont&) = delete;

    // Unique in this process: later fonts never get the same number. So it can be used as the key of a cache.
    std::uint64_t number() const { return number_; }
    const Font& description() const { return description_; }
    // The angle of the baseline in radians, counterclockwise.
    double angle() const { return description_.escapement * std::numbers::pi / 1800; }
    const FontMetrics& metrics() const { return metrics_; }
    int em() const { return em_; }
    // The ratio of the requested width to the natural width.
    double stretch() const { return stretch_; }

    const CharGlyph& glyph(char16_t unit) const {
        const CharPage* page = pages_[unit >> 8].load(std::memory_order_acquire);
        return (page ? *page : fillPage(unit >> 8))[unit & 255];
    }
    int glyphAdvance(std::uint32_t index) const;

    // typeface(), shapingFont() and cairoFont() return null for the measuring-only font, which has no
    // outlines.
    const Typeface* typeface() const { return typeface_; }
    hb_font_t* shapingFont() const { return shapingFont_; }  // its units are 1/64 pixel
    // An upright font, regardless of the escapement, or null if the outlines can't be read.
    cairo_scaled_font_t* cairoFont() const;

    // Returns a font with the same size and style that contains this character, from the first installed font
    // that has it. Returns this font if it contains the character itself, or if no font does. The result
    // exists as long as this font.
    const RealFont& fallbackFor(char32_t character) const;

 private:
    friend class FontRegistry;
    using CharPage = std::array<CharGlyph, 256>;

    RealFont(const Font& description, const Typeface* typeface);
    const CharPage& fillPage(unsigned page) const;

    const std::uint64_t number_;
    Font description_;
    FontMetrics metrics_;
    int em_ = 0;
    double stretch_ = 1;
    const Typeface* typeface_ = nullptr;
    hb_font_t* shapingFont_ = nullptr;
    mutable std::atomic<cairo_scaled_font_t*> cairoFont_ = nullptr;
    mutable std::array<std::atomic<const CharPage*>, 256> pages_{};
    mutable std::vector<std::shared_ptr<const RealFont>>
        fallbacks_;  // protected by the mutex of the registry
};

// MeasuringOnly is for layout tests that don't depend on installed fonts: every character is half an em wide
// (rounded up), the ascent is 4/5 of the em, and the descent is the rest.
enum class FontSource : std::uint8_t { Installed, MeasuringOnly };

std::shared_ptr<const RealFont> shrFontCreate(const Font& description,
                                              FontSource source = FontSource::Installed);
// Returns the size of a font in points at this vertical resolution.
int shrFontPointSize(const Font& description, int dotsPerInch);

// A glyph and its position: right of and below the origin of the run, measured along the baseline.
struct Glyph {
    std::uint32_t index = 0;
    std::int32_t x = 0;
    std::int32_t y = 0;
    // The characters that the glyph displays. If several glyphs display the same characters, only the first
    // has a length.
    std::uint32_t textStart = 0;
    std::uint32_t textLength = 0;
};

// Glyphs of one font from left to right, which a canvas draws as text. The back end rotates the run around
// its origin by the escapement of the font.
struct GlyphRun {
    const RealFont* font = nullptr;
    std::span<const Glyph> glyphs;
    std::u16string_view text;  // the text to which textStart refers
};

}  // namespace rowvane

template <>
struct std::hash<rowvane::Font> {
    std::size_t operator()(const rowvane::Font& font) const noexcept;
};
