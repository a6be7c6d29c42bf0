#include "platform/draw/font.h"

#include <cairo.h>
#include <fontconfig/fontconfig.h>
#include <hb-ot.h>

#include <algorithm>
#include <cassert>
#include <cmath>
#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "platform/draw/typeface.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int boldWeight = 600;
constexpr int largestEm = 1 << 14;

constexpr const char* sans = "Liberation Sans";
constexpr const char* serif = "Liberation Serif";
constexpr const char* mono = "Liberation Mono";
constexpr const char* symbols = "DejaVu Sans";  // with Hebrew and Arabic as well
constexpr const char* asian = "WenQuanYi Micro Hei";

// Faces that definitions name and that are never taken from the machine, so that pages look the same on all.
struct Substitute {
    const char* face;
    const char* family;
};
constexpr Substitute substitutes[] = {
    {"arial", sans},         {"helvetica", sans},    {"tahoma", sans},           {"verdana", sans},
    {"ms sans serif", sans}, {"times", serif},       {"times new roman", serif}, {"courier", mono},
    {"courier new", mono},   {"wingdings", symbols},
};

// The characters of the symbol face that reports use for marks.
struct Symbol {
    unsigned char code;
    char32_t character;
};
constexpr Symbol wingdings[] = {{0xF2, 0x21E8}, {0xFC, 0x2713}};

// How often letters and blanks stand in running text, per thousand, from a to z and blank.
constexpr int letterFrequency[] = {64, 14, 27, 35, 100, 20, 14, 42, 63, 3, 6,  35, 20, 56,
                                   56, 17, 4,  49, 56,  71, 31, 10, 18, 3, 18, 2,  166};

const char* familyFor(const Font& font) {
    switch (font.pitchAndFamily & 0xF0) {
        case 16:
            return serif;
        case 48:
            return mono;
    }
    return (font.pitchAndFamily & 3) == 1 ? mono : sans;
}

// Whether a character always looks the same and reads from left to right.
bool standsAlone(char16_t unit) {
    hb_unicode_funcs_t* unicode = hb_unicode_funcs_get_default();
    switch (hb_unicode_general_category(unicode, unit)) {
        case HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK:
        case HB_UNICODE_GENERAL_CATEGORY_SPACING_MARK:
        case HB_UNICODE_GENERAL_CATEGORY_ENCLOSING_MARK:
        case HB_UNICODE_GENERAL_CATEGORY_SURROGATE:
            return false;
        case HB_UNICODE_GENERAL_CATEGORY_FORMAT:
            return unit == 0xAD;
        default:
            break;
    }
    switch (hb_unicode_script(unicode, unit)) {
        case HB_SCRIPT_COMMON:
        case HB_SCRIPT_LATIN:
        case HB_SCRIPT_GREEK:
        case HB_SCRIPT_CYRILLIC:
        case HB_SCRIPT_ARMENIAN:
        case HB_SCRIPT_GEORGIAN:
        case HB_SCRIPT_HAN:
        case HB_SCRIPT_HIRAGANA:
        case HB_SCRIPT_KATAKANA:
        case HB_SCRIPT_BOPOMOFO:
            return true;
        case HB_SCRIPT_HANGUL:
            return unit >= 0xAC00 && unit <= 0xD7A3;
        default:
            return false;
    }
}

bool isControl(char16_t unit) {
    return unit < 0x20 || (unit >= 0x7F && unit < 0xA0);
}

// The installed fonts without the machine's own rules on which one stands for which.
FcConfig* installedFonts() {
    static FcConfig* const fonts = [] {
        constexpr const char* places = R"(<fontconfig>
            <dir>/usr/share/fonts</dir><dir>/usr/local/share/fonts</dir><dir prefix="xdg">fonts</dir>
            <cachedir>/var/cache/fontconfig</cachedir><cachedir prefix="xdg">fontconfig</cachedir>
        </fontconfig>)";
        FcConfig* config = FcConfigCreate();
        FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(places), FcTrue);
        FcConfigBuildFonts(config);
        return config;
    }();
    return fonts;
}

struct FontPlace {
    std::string file;
    int index = 0;
    std::string family;
    AddedStyle missing;
};

std::optional<FontPlace> findInstalled(std::initializer_list<const char*> families, bool bold, bool italic,
                                       char32_t character = 0) {
    FcPattern* wanted = FcPatternCreate();
    for (const char* family : families)
        FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(family));
    FcPatternAddInteger(wanted, FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted, FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
    if (character) {
        FcCharSet* characters = FcCharSetCreate();
        FcCharSetAddChar(characters, character);
        FcPatternAddCharSet(wanted, FC_CHARSET, characters);
        FcCharSetDestroy(characters);
    }
    FcPatternAddString(wanted, FC_LANG, reinterpret_cast<const FcChar8*>("en"));
    FcDefaultSubstitute(wanted);
    FcResult result = FcResultNoMatch;
    FcPattern* match = FcFontMatch(installedFonts(), wanted, &result);
    FcPatternDestroy(wanted);
    if (!match) return std::nullopt;

    std::optional<FontPlace> place;
    FcChar8* file = nullptr;
    FcChar8* family = nullptr;
    int index = 0;
    if (FcPatternGetString(match, FC_FILE, 0, &file) == FcResultMatch &&
        FcPatternGetString(match, FC_FAMILY, 0, &family) == FcResultMatch) {
        int weight = FC_WEIGHT_REGULAR;
        int slant = FC_SLANT_ROMAN;
        FcPatternGetInteger(match, FC_INDEX, 0, &index);
        FcPatternGetInteger(match, FC_WEIGHT, 0, &weight);
        FcPatternGetInteger(match, FC_SLANT, 0, &slant);
        index &= 0xFFFF;  // above it stands a style of a variable font
        place = {reinterpret_cast<const char*>(file),
                 index,
                 reinterpret_cast<const char*>(family),
                 {bold && weight < FC_WEIGHT_DEMIBOLD, italic && slant == FC_SLANT_ROMAN}};
    }
    FcPatternDestroy(match);
    return place;
}

bool sameFamily(const std::string& a, const std::string& b) {
    auto bytes = [](const std::string& text) { return reinterpret_cast<const FcChar8*>(text.c_str()); };
    return FcStrCmpIgnoreCase(bytes(a), bytes(b)) == 0;
}

int scaled(double units, double em, int unitsPerEm) {
    return static_cast<int>(std::lround(units * em / unitsPerEm));
}

}  // namespace

// All fonts of the process. Its contents live until the process ends, because fonts are kept by address.
class FontRegistry {
 public:
    static FontRegistry& instance() {
        static FontRegistry& registry = *new FontRegistry;
        return registry;
    }

    const RealFont& font(const Font& description, FontSource source) {
        std::lock_guard lock(mutex_);
        auto& known = fonts_[source == FontSource::MeasuringOnly];
        if (auto found = known.find(description); found != known.end()) return *found->second;
        const Typeface* typeface = source == FontSource::Installed ? typefaceFor(description) : nullptr;
        return *known.emplace(description, new RealFont(description, typeface)).first->second;
    }

    const RealFont& fallback(const RealFont& font, char32_t character) {
        std::lock_guard lock(mutex_);
        const bool bold = font.description().weight >= boldWeight;
        const bool italic = font.description().italic;
        auto [entry, isNew] = fallbackTypefaces_.try_emplace({character, bold, italic}, nullptr);
        if (isNew) {
            auto place = findInstalled({symbols, asian}, bold, italic, character);
            const Typeface* typeface = place ? &open(*place) : nullptr;
            if (typeface && typeface->has(character)) entry->second = typeface;
        }
        if (!entry->second) return font;
        auto& substitute = fallbackFonts_[{&font, entry->second}];
        if (!substitute) {
            // The same em, whatever part of the cell it is in the other font.
            Font description = font.description();
            description.height = -font.em();
            description.width = 0;
            substitute = new RealFont(description, entry->second);
        }
        return *substitute;
    }

 private:
    const Typeface* typefaceFor(const Font& description) {
        const bool bold = description.weight >= boldWeight;
        const std::string face = toUtf8(toLower(description.face));
        auto [entry, isNew] = typefacesByFace_.try_emplace(
            {face, description.pitchAndFamily, bold, description.italic}, nullptr);
        if (!isNew) return entry->second;

        const char* family = nullptr;
        for (const Substitute& substitute : substitutes)
            if (face == substitute.face) family = substitute.family;
        std::optional<FontPlace> place;
        if (!family && !face.empty()) {
            place = findInstalled({face.c_str()}, bold, description.italic);
            if (place && !sameFamily(place->family, face)) place.reset();
        }
        if (!place)
            place = findInstalled({family ? family : familyFor(description)}, bold, description.italic);
        if (place) entry->second = &open(*place);
        return entry->second;
    }

    const Typeface& open(const FontPlace& place) {
        auto& typeface = typefaces_[{place.file, place.index, place.missing}];
        if (!typeface) typeface = new Typeface(place.file, place.index, place.missing);
        return *typeface;
    }

    using FaceKey = std::tuple<std::string, std::uint8_t, bool, bool>;

    std::mutex mutex_;
    std::unordered_map<Font, const RealFont*> fonts_[2];
    std::map<std::tuple<std::string, int, AddedStyle>, const Typeface*> typefaces_;
    std::map<FaceKey, const Typeface*> typefacesByFace_;
    std::map<std::tuple<char32_t, bool, bool>, const Typeface*> fallbackTypefaces_;
    std::map<std::pair<const RealFont*, const Typeface*>, const RealFont*> fallbackFonts_;
};

RealFont::RealFont(const Font& description, const Typeface* typeface)
    : description_(description), typeface_(typeface) {
    const int size = std::min(std::abs(description.height ? description.height : -12), largestEm);
    const bool isCell = description.height > 0;
    if (!typeface_) {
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
    // Rounded up, so that no part of a letter lies outside its line.
    auto pixels = [&](double units) { return static_cast<int>(std::ceil(units * em_ / unitsPerEm)); };
    em_ = isCell ? std::max(1, static_cast<int>(size * unitsPerEm / (ascender + descender))) : size;
    metrics_.ascent = pixels(ascender);
    metrics_.descent = isCell ? std::max(0, size - metrics_.ascent) : pixels(descender);
    metrics_.height = metrics_.ascent + metrics_.descent;
    metrics_.internalLeading = metrics_.height - em_;
    metrics_.externalLeading = scaled(measure(HB_OT_METRICS_TAG_HORIZONTAL_LINE_GAP), em_, unitsPerEm);
    metrics_.lineThickness = std::max(1, scaled(measure(HB_OT_METRICS_TAG_UNDERLINE_SIZE), em_, unitsPerEm));
    metrics_.underlineTop =
        std::max(1, scaled(-measure(HB_OT_METRICS_TAG_UNDERLINE_OFFSET), em_, unitsPerEm));
    metrics_.strikeOutTop = scaled(measure(HB_OT_METRICS_TAG_STRIKEOUT_OFFSET), em_, unitsPerEm);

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
        stretch_ = metrics_.averageWidth * unitsPerEm / (average * em_);
    }

    shapingFont_ = hb_font_create(typeface_->face());
    hb_font_set_scale(shapingFont_, static_cast<int>(std::lround(em_ * 64 * stretch_)), em_ * 64);
    hb_font_make_immutable(shapingFont_);
}

int RealFont::glyphAdvance(std::uint32_t index) const {
    if (!typeface_) return metrics_.averageWidth;
    const double units = hb_font_get_glyph_h_advance(typeface_->unscaledFont(), index);
    return scaled(units, em_ * stretch_, typeface_->unitsPerEm());
}

const RealFont::CharPage& RealFont::fillPage(unsigned number) const {
    auto page = std::make_unique<CharPage>();
    const bool isSymbolFace = equalCaseBlind(description_.face, u"Wingdings");
    for (unsigned i = 0; i < 256; ++i) {
        const char16_t unit = static_cast<char16_t>(number << 8 | i);
        CharGlyph& glyph = (*page)[i];
        if (!typeface_) {
            const bool isSecondHalf = unit >= 0xDC00 && unit < 0xE000;
            if (!isControl(unit) && !isSecondHalf)
                glyph = {metrics_.averageWidth, unit, CharGlyph::Kind::Plain};
            continue;
        }
        char32_t character = unit;
        if (isSymbolFace) {
            for (const Symbol& symbol : wingdings)
                if (symbol.code == i && (number == 0 || number == 0xF0)) character = symbol.character;
        } else if (isControl(unit)) {
            continue;
        }
        hb_codepoint_t index = 0;
        hb_font_get_nominal_glyph(typeface_->unscaledFont(), character, &index);
        glyph = {glyphAdvance(index), static_cast<std::uint16_t>(index), CharGlyph::Kind::Plain};
        if (!isSymbolFace && (index == 0 || !standsAlone(unit))) glyph.kind = CharGlyph::Kind::Shaped;
    }
    const CharPage* filled = nullptr;
    if (pages_[number].compare_exchange_strong(filled, page.get())) return *page.release();
    return *filled;  // another thread was faster
}

cairo_scaled_font_t* RealFont::cairoFont() const {
    if (cairo_scaled_font_t* font = cairoFont_.load()) return font;
    if (!typeface_ || !typeface_->cairoFace()) return nullptr;

    cairo_matrix_t size;
    cairo_matrix_init_scale(&size, em_ * stretch_, em_);
    cairo_matrix_t upright;
    cairo_matrix_init_identity(&upright);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_scaled_font_t* font = cairo_scaled_font_create(typeface_->cairoFace(), &size, &upright, options);
    cairo_font_options_destroy(options);

    cairo_scaled_font_t* known = nullptr;
    if (cairo_scaled_font_status(font) == CAIRO_STATUS_SUCCESS &&
        cairoFont_.compare_exchange_strong(known, font))
        return font;
    cairo_scaled_font_destroy(font);
    return known;
}

const RealFont& RealFont::fallbackFor(char32_t character) const {
    if (!typeface_ || typeface_->has(character)) return *this;
    return FontRegistry::instance().fallback(*this, character);
}

const RealFont& shrFontCreate(const Font& description, FontSource source) {
    return FontRegistry::instance().font(description, source);
}

int shrFontPointSize(const Font& description, int dotsPerInch) {
    return mulDiv(shrFontCreate(description).em(), 72, dotsPerInch);
}

}  // namespace rowvane

std::size_t std::hash<rowvane::Font>::operator()(const rowvane::Font& font) const noexcept {
    std::size_t result = std::hash<std::u16string>()(font.face);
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
