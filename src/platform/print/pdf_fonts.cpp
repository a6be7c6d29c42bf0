#include "platform/print/pdf_fonts.h"

#include <hb-ot.h>
#include <hb-subset.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>

#include "platform/draw/typeface.h"

namespace rowvane {

namespace {

constexpr std::size_t unicodeEntriesPerBlock = 100;

std::string reference(int object) {
    return std::to_string(object) + " 0 R";
}

template <typename... Arguments>
std::string print(const char* format, Arguments... arguments) {
    const int length = std::snprintf(nullptr, 0, format, arguments...);
    std::string result(static_cast<std::size_t>(length), '\0');
    std::snprintf(result.data(), result.size() + 1, format, arguments...);
    return result;
}

bool hasTable(const Typeface& typeface, hb_tag_t tag) {
    hb_blob_t* table = hb_face_reference_table(typeface.face(), tag);
    const bool exists = hb_blob_get_length(table) > 0;
    hb_blob_destroy(table);
    return exists;
}

// The name under which the font knows itself, with the tag that marks a subset.
std::string subsetName(const Typeface& typeface) {
    char name[128];
    unsigned size = sizeof name;
    hb_ot_name_get_utf8(typeface.face(), HB_OT_NAME_ID_POSTSCRIPT_NAME, HB_LANGUAGE_INVALID, &size, name);
    std::string result = "RWVANE+";
    for (const char* c = name; *c; ++c)
        if (std::isalnum(static_cast<unsigned char>(*c)) || *c == '-') result += *c;
    return result;
}

std::string subset(const Typeface& typeface, const std::vector<bool>& used) {
    std::unique_ptr<hb_subset_input_t, decltype(&hb_subset_input_destroy)> input(
        hb_subset_input_create_or_fail(), &hb_subset_input_destroy);
    // Pages that are written already refer to the glyphs by their numbers.
    hb_subset_input_set_flags(input.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NO_HINTING |
                                               HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
    for (std::size_t glyph = 0; glyph < used.size(); ++glyph)
        if (used[glyph])
            hb_set_add(hb_subset_input_glyph_set(input.get()), static_cast<hb_codepoint_t>(glyph));
    hb_set_t* dropped = hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG);
    for (const char* tag : {"GSUB", "GPOS", "GDEF", "kern", "name", "post", "OS/2", "cmap"})
        hb_set_add(dropped, hb_tag_from_string(tag, 4));

    hb_face_t* face = hb_subset_or_fail(typeface.face(), input.get());
    hb_blob_t* blob = hb_face_reference_blob(face ? face : typeface.face());
    unsigned length = 0;
    const char* data = hb_blob_get_data(blob, &length);
    std::string result(data, length);
    hb_blob_destroy(blob);
    hb_face_destroy(face);
    return result;
}

}  // namespace

int PdfFonts::SizedFont::add(std::uint32_t glyph) {
    if (glyph >= advances_.size()) advances_.resize(glyph + 1, -1);
    return advances_[glyph] = std::max(0, font_.glyphAdvance(glyph));
}

bool PdfFonts::SizedFont::means(const Glyph& glyph, std::u16string_view text) {
    if (glyph.index >= face_.used.size()) {
        face_.used.resize(glyph.index + 1);
        face_.texts.resize(glyph.index + 1);
    }
    text = text.substr(glyph.textStart, glyph.textLength);
    if (face_.used[glyph.index]) return face_.texts[glyph.index] == text;
    face_.used[glyph.index] = true;
    face_.texts[glyph.index] = text;
    return true;
}

PdfFonts::SizedFont* PdfFonts::use(const RealFont& font) {
    auto [entry, isNew] = known_.try_emplace(&font, nullptr);
    if (!isNew || !font.typeface()) return entry->second;
    auto face = std::find_if(faces_.begin(), faces_.end(), [&](const Face& known) {
        return known.typeface->file() == font.typeface()->file() &&
               known.typeface->index() == font.typeface()->index();
    });
    if (face == faces_.end()) {
        faces_.push_back({font.typeface(), file_.reserve(), file_.reserve(), {}, {}});
        face = std::prev(faces_.end());
    }
    // Underlined, turned and thickened texts show the same glyphs.
    auto sized = std::find_if(fonts_.begin(), fonts_.end(), [&](const SizedFont& other) {
        return &other.face_ == &*face && other.font_.em() == font.em() &&
               other.font_.stretch() == font.stretch();
    });
    if (sized == fonts_.end()) {
        fonts_.push_back(SizedFont(font, *face, static_cast<int>(fonts_.size()), file_.reserve()));
        sized = std::prev(fonts_.end());
    }
    return entry->second = &*sized;
}

std::string PdfFonts::finish() {
    std::string entries;
    for (const Face& face : faces_) {
        writeFace(face);
        writeUnicodeMap(face);
    }
    for (const SizedFont& font : fonts_) {
        writeFont(font);
        entries += "/F" + std::to_string(font.number()) + " " + reference(font.object_);
    }
    return entries;
}

void PdfFonts::writeFace(const Face& face) {
    const Typeface& typeface = *face.typeface;
    const int data = file_.reserve();
    const bool isCff = hasTable(typeface, HB_TAG('C', 'F', 'F', ' '));
    const std::string outlines = subset(typeface, face.used);
    file_.writeStream(data, isCff ? "/Subtype/OpenType" : "/Length1 " + std::to_string(outlines.size()),
                      outlines);

    auto measure = [&](hb_ot_metrics_tag_t tag) {
        hb_position_t value = 0;
        hb_ot_metrics_get_position_with_fallback(typeface.unscaledFont(), tag, &value);
        return static_cast<int>(std::lround(value * 1000.0 / typeface.unitsPerEm()));
    };
    const int ascent = measure(HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER);
    const int descent = measure(HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER);
    file_.writeObject(face.descriptorObject,
                      "<</Type/FontDescriptor/FontName/" + subsetName(typeface) +
                          print("/Flags 4/FontBBox[-1000 %d 3000 %d]/ItalicAngle 0/Ascent %d/Descent "
                                "%d/CapHeight %d/StemV 80",
                                descent, ascent, ascent, descent, measure(HB_OT_METRICS_TAG_CAP_HEIGHT)) +
                          (isCff ? "/FontFile3 " : "/FontFile2 ") + reference(data) + ">>");
}

void PdfFonts::writeUnicodeMap(const Face& face) {
    std::string map =
        "/CIDInit/ProcSet findresource begin 12 dict begin begincmap\n"
        "/CIDSystemInfo<</Registry(Adobe)/Ordering(UCS)/Supplement 0>>def\n"
        "/CMapName/Adobe-Identity-UCS def/CMapType 2 def\n"
        "1 begincodespacerange<0000><FFFF>endcodespacerange\n";
    std::vector<std::size_t> glyphs;
    for (std::size_t glyph = 0; glyph < face.texts.size(); ++glyph)
        if (!face.texts[glyph].empty()) glyphs.push_back(glyph);
    for (std::size_t start = 0; start < glyphs.size(); start += unicodeEntriesPerBlock) {
        const std::size_t end = std::min(glyphs.size(), start + unicodeEntriesPerBlock);
        map += std::to_string(end - start) + " beginbfchar\n";
        for (std::size_t i = start; i < end; ++i) {
            map += print("<%04X><", static_cast<unsigned>(glyphs[i]));
            for (char16_t unit : face.texts[glyphs[i]]) map += print("%04X", static_cast<unsigned>(unit));
            map += ">\n";
        }
        map += "endbfchar\n";
    }
    map += "endcmap CMapName currentdict/CMap defineresource pop end end\n";
    file_.writeStream(face.unicodeObject, "", map);
}

void PdfFonts::writeFont(const SizedFont& font) {
    const Typeface& typeface = *font.face_.typeface;
    const std::string name = subsetName(typeface);
    const bool isCff = hasTable(typeface, HB_TAG('C', 'F', 'F', ' '));
    std::string widths;
    const double toThousandths = 1000.0 / (font.font_.em() * font.font_.stretch());
    for (std::size_t glyph = 0; glyph < font.advances_.size(); ++glyph) {
        if (font.advances_[glyph] < 0) continue;
        const bool continues = glyph > 0 && font.advances_[glyph - 1] >= 0;
        if (!continues) widths += (widths.empty() ? "" : "]") + std::to_string(glyph) + "[";
        if (continues) widths += ' ';
        appendNumber(widths, font.advances_[glyph] * toThousandths);
    }
    if (!widths.empty()) widths += "]";

    const int descendant = file_.reserve();
    file_.writeObject(descendant, std::string("<</Type/Font/Subtype/") +
                                      (isCff ? "CIDFontType0" : "CIDFontType2") + "/BaseFont/" + name +
                                      "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
                                      "/FontDescriptor " +
                                      reference(font.face_.descriptorObject) + "/W[" + widths + "]" +
                                      (isCff ? "" : "/CIDToGIDMap/Identity") + ">>");
    file_.writeObject(font.object_, "<</Type/Font/Subtype/Type0/BaseFont/" + name +
                                        "/Encoding/Identity-H/DescendantFonts[" + reference(descendant) +
                                        "]/ToUnicode " + reference(font.face_.unicodeObject) + ">>");
}

}  // namespace rowvane
