/*
 * Turns font descriptions into shared RealFont objects with pixel metrics, and supplies their
 * glyphs and Cairo fonts. FontRegistry looks up a description or, if it is new, finds a typeface
 * and constructs the font. The constructor computes the metrics; glyph pages and the Cairo font
 * are created when first needed and published with atomic exchanges, without a lock. The
 * registry's mutex protects its maps and the fallback lists of the fonts. Typefaces stay open
 * until the process ends, so fonts keep plain pointers to them.
 */
#include "platform/draw/font.h"

#include <cairo.h>
#include <hb-ot.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <unordered_map>

#include "platform/draw/installed_fonts.h"
#include "platform/draw/plain_scripts.h"
#include "platform/draw/typeface.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int largestEm = 1 << 14;

// The characters of the Wingdings face that reports use as marks.
struct Symbol {
    unsigned char code;
    char32_t character;
};
constexpr Symbol wingdings[] = {{0xF2, 0x21E8}, {0xFC, 0x2713}};

// The frequencies of the letters a to z and the space in English text, per thousand.
constexpr int letterFrequency[] = {64, 14, 27, 35, 100, 20, 14, 42, 63, 3, 6,  35, 20, 56,
                                   56, 17, 4,  49, 56,  71, 31, 10, 18, 3, 18, 2,  166};

// Returns true if the appearance of a character doesn't depend on adjacent characters, and if it is written
// from left to right.
bool standsAlone(char16_t unit) {
    hb_unicode_funcs_t* unicode = hb_unicode_funcs_get_default();
    switch (hb_unicode_general_category(unicode, unit)) {
        case HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK:
        case HB_UNICODE_GENERAL_CATEGORY_SPACING_MARK:
        case HB_UNICODE_GENERAL_CATEGORY_ENCLOSING_MARK:
        case HB_UNICODE_GENERAL_CATEGORY_SURROGATE:
        case HB_UNICODE_GENERAL_CATEGORY_FORMAT:
            return false;
        default:
            break;
    }
    const hb_script_t script = hb_unicode_script(unicode, unit);
    // Other Hangul syllables consist of several characters.
    const bool isSyllable = unit >= 0xAC00 && unit <= 0xD7A3;
    return lettersStandAlone(script) && (script != HB_SCRIPT_HANGUL || isSyllable);
}

// Converts font units to pixels, rounded to the nearest integer: 1229 units at an em size of 16
// with 2048 units per em are 9.6, so 10.
int scaled(double units, double em, int unitsPerEm) {
    return static_cast<int>(std::lround(units * em / unitsPerEm));
}

}  // namespace

// All fonts of the process: those in use, and some unused ones that may be needed again.
class FontRegistry {
 public:
    static FontRegistry& instance() {
        static FontRegistry& registry = *new FontRegistry;
        return registry;
    }

    std::shared_ptr<const RealFont> font(const Font& description, FontSource source) {
        std::lock_guard lock(mutex_);
        auto& known = fonts_[source == FontSource::MeasuringOnly];
        auto [entry, isNew] = known.try_emplace(description);
        if (isNew) {
            const Typeface* typeface = nullptr;
            if (source == FontSource::Installed)
                if (auto file = InstalledFonts::ofMachine().find(description)) typeface = &open(*file);
            entry->second.font = create(description, typeface);
        }
        entry->second.lastUse = ++uses_;
        // This copy raises the use count to 2, so forgetSome can't delete the font that is about
        // to be returned.
        std::shared_ptr<const RealFont> font = entry->second.font;
        if (isNew && known.size() > mostFonts) forgetSome(known);
        return font;
    }

    // Fallbacks belong to the font that needs them and aren't in fonts_. References to them stay
    // valid when the vector grows, because its elements are pointers.
    const RealFont& fallback(const RealFont& font, char32_t character) {
        std::lock_guard lock(mutex_);
        const Typeface* typeface = typefaceWith(character, font.description());
        if (!typeface) return font;
        for (const auto& known : font.fallbacks_)
            if (known->typeface() == typeface) return *known;
        // Keep the em size. The ratio of em size and cell height can differ in the other font.
        Font description = font.description();
        // A negative height is an em size: cell height 20 with em size 17 becomes -17 here.
        description.height = -font.em();
        description.width = 0;
        return *font.fallbacks_.emplace_back(create(description, typeface));
    }

 private:
    static constexpr std::size_t mostFonts = 256;

    struct Known {
        std::shared_ptr<const RealFont> font;
        std::uint64_t lastUse = 0;
    };
    using Fonts = std::unordered_map<Font, Known>;

    static std::shared_ptr<const RealFont> create(const Font& description, const Typeface* typeface) {
        return std::shared_ptr<const RealFont>(new RealFont(description, typeface));
    }

    // Deletes the unused fonts that weren't requested recently.
    void forgetSome(Fonts& fonts) const {
        // A use count of 1 means that only the map holds the font. At request 1000, such a font
        // last requested at 871 is deleted, and one from 872 stays. Fonts in use can make the map
        // exceed mostFonts.
        std::erase_if(fonts, [&](const auto& entry) {
            return entry.second.font.use_count() == 1 && uses_ - entry.second.lastUse > mostFonts / 2;
        });
    }

    const Typeface* typefaceWith(char32_t character, const Font& description) {
        const InstalledFonts& installed = InstalledFonts::ofMachine();
        auto [usual, isNew] = substitutes_.try_emplace({description.weight, description.italic});
        if (isNew)
            for (const FontFile& file : installed.substitutes(description))
                usual->second.push_back(&open(file));
        for (const Typeface* typeface : usual->second)
            if (typeface->has(character)) return typeface;
        const auto other = installed.findWith(character, description);
        return other ? &open(*other) : nullptr;
    }

    // Opens each file once. fallback() relies on this when it compares typeface pointers to find a
    // font that it has already created.
    const Typeface& open(const FontFile& file) {
        auto& typeface = typefaces_[file];
        if (!typeface) typeface = new Typeface(file);
        return *typeface;
    }

    std::mutex mutex_;
    Fonts fonts_[2];
    std::uint64_t uses_ = 0;
    std::map<FontFile, const Typeface*> typefaces_;
    std::map<std::pair<int, bool>, std::vector<const Typeface*>> substitutes_;  // by weight and italic style
};

namespace {

std::uint64_t nextNumber() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

}  // namespace

RealFont::RealFont(const Font& description, const Typeface* typeface)
    : number_(nextNumber()), description_(description), typeface_(typeface) {
    // Height 0 becomes -12, an em size of 12. The limit keeps the products with unitsPerEm small.
    const int size = std::min(std::abs(description.height ? description.height : -12), largestEm);
    const bool isCell = description.height > 0;
    if (!typeface_) {
        // Without outlines, a positive height is also taken as the em size. For 12, the ascent is
        // 9, the descent 3 and the average width 6.
        em_ = size;
        metrics_.height = em_;
        metrics_.ascent = em_ * 4 / 5;
        metrics_.descent = em_ - metrics_.ascent;
        metrics_.averageWidth = (em_ + 1) / 2;
        metrics_.underlineTop = 1;
        metrics_.strikeOutTop = em_ / 4;
        return;
    }

    const int unitsPerEm = typeface_->unitsPerEm();
    auto measure = [&](hb_ot_metrics_tag_t tag) {
        hb_position_t value = 0;
        hb_ot_metrics_get_position_with_fallback(typeface_->unscaledFont(), tag, &value);
        return static_cast<double>(value);
    };
    const double ascender = measure(HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER);
    const double descender = -measure(HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER);
    // Round up, so that no part of a letter is outside its line.
    auto pixels = [&](double units) { return static_cast<int>(std::ceil(units * em_ / unitsPerEm)); };
    // pixels() reads em_, so this must come first. A cell height of 20 with ascender 1854,
    // descender 434 and 2048 units per em gives 17.9, cut to 17.
    em_ = isCell ? std::max(1, static_cast<int>(size * unitsPerEm / (ascender + descender))) : size;
    metrics_.ascent = pixels(ascender);
    // The ascent was rounded up, so the descent of a cell gets the rest: 16 + 4 in this example,
    // which keeps the requested 20.
    metrics_.descent = isCell ? std::max(0, size - metrics_.ascent) : pixels(descender);
    metrics_.height = metrics_.ascent + metrics_.descent;
    metrics_.internalLeading = metrics_.height - em_;
    metrics_.externalLeading = scaled(measure(HB_OT_METRICS_TAG_HORIZONTAL_LINE_GAP), em_, unitsPerEm);
    metrics_.lineThickness = std::max(1, scaled(measure(HB_OT_METRICS_TAG_UNDERLINE_SIZE), em_, unitsPerEm));
    metrics_.underlineTop =
        std::max(1, scaled(-measure(HB_OT_METRICS_TAG_UNDERLINE_OFFSET), em_, unitsPerEm));
    metrics_.strikeOutTop = scaled(measure(HB_OT_METRICS_TAG_STRIKEOUT_OFFSET), em_, unitsPerEm);

    // The frequencies add up to 1000, so this becomes a weighted mean in font units. A missing
    // letter counts with the advance of glyph 0.
    double average = 0;
    for (int i = 0; i < 27; ++i) {
        hb_codepoint_t glyph = 0;
        hb_font_get_nominal_glyph(typeface_->unscaledFont(), i < 26 ? 'a' + i : ' ', &glyph);
        average +=
            letterFrequency[i] * hb_font_get_glyph_h_advance(typeface_->unscaledFont(), glyph) / 1000.0;
    }
    metrics_.averageWidth = std::max(1, scaled(average, em_, unitsPerEm));
    if (description.width != 0 && average > 0) {
        metrics_.averageWidth = std::min(std::abs(description.width), largestEm);
        // With an average of 1024 of 2048 units and an em size of 16, the natural width is 8
        // pixels; a requested 12 gives 1.5.
        stretch_ = metrics_.averageWidth * unitsPerEm / (average * em_);
    }

    shapingFont_ = typeface_->scaledFont(static_cast<int>(std::lround(em_ * 64 * stretch_)), em_ * 64);
}

RealFont::~RealFont() {
    for (const auto& page : pages_) delete page.load();
    if (cairo_scaled_font_t* font = cairoFont_.load()) cairo_scaled_font_destroy(font);
    hb_font_destroy(shapingFont_);
}

int RealFont::glyphAdvance(std::uint32_t index) const {
    if (!typeface_) return metrics_.averageWidth;
    const double units = hb_font_get_glyph_h_advance(typeface_->unscaledFont(), index);
    return scaled(units, em_ * stretch_, typeface_->unitsPerEm());
}

// Several threads may build the same page, but only one copy is stored. It isn't replaced later,
// so references to it last as long as the font.
const RealFont::CharPage& RealFont::fillPage(unsigned number) const {
    auto page = std::make_unique<CharPage>();
    const bool showsMarks = isSymbolFace(description_);
    for (unsigned i = 0; i < 256; ++i) {
        const char16_t unit = static_cast<char16_t>(number << 8 | i);
        CharGlyph& glyph = (*page)[i];
        if (!typeface_) {
            // The first half of a surrogate pair gets the full width and the second stays without
            // width, so a pair is as wide as one character.
            const bool isSecondHalf = unit >= 0xDC00 && unit < 0xE000;
            if (!isControl(unit) && !isSecondHalf)
                glyph = {metrics_.averageWidth, unit, CharGlyph::Kind::Plain};
            continue;
        }
        char32_t character = unit;
        if (showsMarks) {
            // Both 0x00FC and 0xF0FC become U+2713. A code that isn't in the table is looked up
            // unchanged.
            for (const Symbol& symbol : wingdings)
                if (symbol.code == i && (number == 0 || number == 0xF0)) character = symbol.character;
        } else if (isControl(unit)) {
            continue;
        }
        hb_codepoint_t index = 0;
        hb_font_get_nominal_glyph(typeface_->unscaledFont(), character, &index);
        glyph = {glyphAdvance(index), static_cast<std::uint16_t>(index), CharGlyph::Kind::Plain};
        // Index 0 means that the font lacks the character. Symbol faces are exempt, so they
        // display glyph 0 instead of using the shaper.
        if (!showsMarks && (index == 0 || !standsAlone(unit))) glyph.kind = CharGlyph::Kind::Shaped;
    }
    const CharPage* filled = nullptr;
    // After a successful exchange, the destructor of the font deletes the page. Otherwise, the
    // unique_ptr deletes this copy, and `filled` points to the stored one.
    if (pages_[number].compare_exchange_strong(filled, page.get())) return *page.release();
    return *filled;  // another thread has already filled it
}

cairo_scaled_font_t* RealFont::cairoFont() const {
    if (cairo_scaled_font_t* font = cairoFont_.load()) return font;
    if (!typeface_ || !typeface_->cairoFace()) return nullptr;

    cairo_matrix_t size;
    // Slant the font here. Cairo would cut off the parts of letters that overlap the next letter.
    const double slant = typeface_->added().slanted ? slantOfLetters : 0;
    // The y axis points down, so points above the baseline have a negative y, and the negative
    // factor moves them to the right.
    cairo_matrix_init(&size, em_ * stretch_, 0, -slant * em_, em_, 0, 0);
    cairo_matrix_t upright;
    cairo_matrix_init_identity(&upright);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    if (const int weight = typeface_->file().weight)
        cairo_font_options_set_variations(options, ("wght=" + std::to_string(weight)).c_str());
    cairo_scaled_font_t* font = cairo_scaled_font_create(typeface_->cairoFace(), &size, &upright, options);
    cairo_font_options_destroy(options);

    // Stays null if Cairo reports an error, so the next call tries again. If another thread was
    // faster, the exchange puts its font here and this one is destroyed.
    cairo_scaled_font_t* known = nullptr;
    if (cairo_scaled_font_status(font) == CAIRO_STATUS_SUCCESS &&
        cairoFont_.compare_exchange_strong(known, font))
        return font;
    cairo_scaled_font_destroy(font);
    return known;
}

// Locks the registry's mutex if the character is missing, so code that holds it must not call
// this.
const RealFont& RealFont::fallbackFor(char32_t character) const {
    if (!typeface_ || typeface_->has(character)) return *this;
    return FontRegistry::instance().fallback(*this, character);
}

std::shared_ptr<const RealFont> shrFontCreate(const Font& description, FontSource source) {
    return FontRegistry::instance().font(description, source);
}

// A positive height is a cell height, so the font itself is needed to get the em size. 16 pixels
// at 96 dots per inch are 12 points.
int shrFontPointSize(const Font& description, int dotsPerInch) {
    return mulDiv(shrFontCreate(description)->em(), 72, dotsPerInch);
}

}  // namespace rowvane

std::size_t std::hash<rowvane::Font>::operator()(const rowvane::Font& font) const noexcept {
    std::size_t result = std::hash<std::u16string>()(font.face);
    // The multiplication after each number makes the order matter, so exchanging height and width
    // changes the result. Italic and struck out together are 1 + 4 = 5.
    const int numbers[] = {font.height,
                           font.width,
                           font.escapement,
                           font.weight,
                           font.pitchAndFamily,
                           font.charSet,
                           font.italic | font.underline << 1 | font.strikeOut << 2};
    for (int number : numbers) result = (result ^ static_cast<unsigned>(number)) * 0x9E3779B97F4A7C15u;
    return result;
}
