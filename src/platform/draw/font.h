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

// What a caller asks of a font. Sizes are pixels of the device that it is for.
struct Font {
    int height = 0;  // below 0: the em; above 0: the cell, that is em and internal leading; 0: an em of 12
    int width = 0;   // the average character width; 0: natural
    int escapement = 0;  // of the baseline, in tenths of a degree, counter-clockwise
    int weight = 0;      // 400 normal, 700 bold, 0 like normal
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    std::uint8_t charSet = 0;
    std::uint8_t pitchAndFamily =
        0;  // pitch (1 fixed, 2 variable) + family (16 roman, 32 swiss, 48 modern, …)
    std::u16string face;

    bool operator==(const Font&) const = default;
};

struct FontMetrics {
    int ascent = 0;
    int descent = 0;
    int height = 0;           // ascent + descent
    int internalLeading = 0;  // height - em
    int externalLeading = 0;
    int averageWidth = 0;
    int underlineTop = 0;   // below the baseline
    int strikeOutTop = 0;   // above the baseline
    int lineThickness = 1;  // of both
};

// How a font shows one UTF-16 unit by itself.
struct CharGlyph {
    enum class Kind : std::uint8_t {
        Plain,    // this glyph with this advance
        Control,  // nothing, without width
        Shaped,   // only its surroundings tell, or another font has it: ask the shaper
    };
    std::int32_t advance = 0;
    std::uint16_t index = 0;
    Kind kind = Kind::Control;
};

// Characters that no font shows.
constexpr bool isControl(char16_t unit) {
    return unit < 0x20 || (unit >= 0x7F && unit < 0xA0);
}

class Typeface;

// A font as the machine has it: the outlines of one file at one size, with whole-pixel advances and without
// hinting, so that texts are equally wide everywhere. Made by shrFontCreate, the same for equal descriptions
// as long as somebody holds it.
class RealFont : public std::enable_shared_from_this<RealFont> {
 public:
    ~RealFont();
    RealFont(const RealFont&) = delete;

    // No other font of this process has it, not even a later one: what is remembered for a font goes by it.
    std::uint64_t number() const { return number_; }
    const Font& description() const { return description_; }
    // Of the baseline, counter-clockwise.
    double angle() const { return description_.escapement * std::numbers::pi / 1800; }
    const FontMetrics& metrics() const { return metrics_; }
    int em() const { return em_; }
    // Widths over natural widths.
    double stretch() const { return stretch_; }

    const CharGlyph& glyph(char16_t unit) const {
        const CharPage* page = pages_[unit >> 8].load(std::memory_order_acquire);
        return (page ? *page : fillPage(unit >> 8))[unit & 255];
    }
    int glyphAdvance(std::uint32_t index) const;

    // For the measuring-only font, which has no outlines, there is none of the three.
    const Typeface* typeface() const { return typeface_; }
    hb_font_t* shapingFont() const { return shapingFont_; }  // its units are 1/64 pixel
    // Upright, whatever the escapement; null when the outlines can't be read.
    cairo_scaled_font_t* cairoFont() const;

    // The same size and style in the outlines of the first installed font that has this character; the font
    // itself when it has it or when none does. Lives as long as this font.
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
    mutable std::vector<std::shared_ptr<const RealFont>> fallbacks_;  // the registry's lock guards them
};

// Fonts for layout tests come without outlines: every character is half the em wide (rounded up), the ascent
// is 4/5 of the em, the descent the rest.
enum class FontSource : std::uint8_t { Installed, MeasuringOnly };

std::shared_ptr<const RealFont> shrFontCreate(const Font& description,
                                              FontSource source = FontSource::Installed);
// The size in points of a font at this vertical resolution.
int shrFontPointSize(const Font& description, int dotsPerInch);

// A glyph at its place: to the right of and below the run's origin, along the font's baseline.
struct Glyph {
    std::uint32_t index = 0;
    std::int32_t x = 0;
    std::int32_t y = 0;
    // The characters that it shows; none for the further glyphs of the same characters.
    std::uint32_t textStart = 0;
    std::uint32_t textLength = 0;
};

// Glyphs of one font in the order in which they stand, left to right: what a canvas draws as text. The back
// end turns the run around its origin by the font's escapement.
struct GlyphRun {
    const RealFont* font = nullptr;
    std::span<const Glyph> glyphs;
    std::u16string_view text;  // to which textStart refers
};

}  // namespace rowvane

template <>
struct std::hash<rowvane::Font> {
    std::size_t operator()(const rowvane::Font& font) const noexcept;
};
