/*
 * Embeds the fonts of a document, limited to the glyphs that its pages use. A Face stands for one
 * font file and weight, with its used glyphs and their texts; a SizedFont adds the widths for one
 * size and stretch, and several can share a Face. While pages are drawn, use() finds the
 * SizedFont, add() records widths, and means() marks glyphs and learns their texts. finish() then
 * fills in missing texts and writes outlines, Unicode maps and font objects. It must run after the
 * last page, since the marks decide what is embedded.
 */
#include "platform/print/pdf_fonts.h"

#include <hb-ot.h>
#include <hb-subset.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>

#include "platform/draw/installed_fonts.h"
#include "platform/draw/typeface.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// The format allows at most 100 entries in a block.
constexpr std::size_t unicodeEntriesPerBlock = 100;

template <typename... Arguments>
std::string print(const char* format, Arguments... arguments) {
    // The first call only measures. The second may write one more byte than the size, because its
    // final null falls on the terminator of the string.
    const int length = std::snprintf(nullptr, 0, format, arguments...);
    std::string result(static_cast<std::size_t>(length), '\0');
    std::snprintf(result.data(), result.size() + 1, format, arguments...);
    return result;
}

bool hasTable(const Typeface& typeface, hb_tag_t tag) {
    hb_blob_t* table = hb_face_reference_table(typeface.face(), tag);
    // A missing table is returned as an empty blob, not as an error.
    const bool exists = hb_blob_get_length(table) > 0;
    hb_blob_destroy(table);
    return exists;
}

// Reads big-endian numbers from a table of a font. Bytes after the end are 0.
class FontTable {
 public:
    FontTable(const Typeface& typeface, const char* tag)
        : blob_(hb_face_reference_table(typeface.face(), hb_tag_from_string(tag, 4)), &hb_blob_destroy) {
        // bytes_ points into the blob, so blob_ must be kept as long as the table is read.
        unsigned length = 0;
        const char* data = hb_blob_get_data(blob_.get(), &length);
        bytes_ = {data, length};
    }
    int byte(std::size_t at) const { return at < bytes_.size() ? static_cast<unsigned char>(bytes_[at]) : 0; }
    // The conversion to 16 bits restores the sign: FF F4 becomes -12. A missing table reads as
    // zeros.
    int number(std::size_t at) const { return static_cast<std::int16_t>(byte(at) << 8 | byte(at + 1)); }

 private:
    std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)> blob_;
    std::string_view bytes_;
};

// Returns the PostScript name of the font with a prefix that depends on the embedded glyphs.
std::string subsetName(const Typeface& typeface, const std::vector<bool>& used) {
    char name[128];
    unsigned size = sizeof name;
    hb_ot_name_get_utf8(typeface.face(), HB_OT_NAME_ID_POSTSCRIPT_NAME, HB_LANGUAGE_INVALID, &size, name);
    std::string result;
    // Always gives six letters, since a value that has run out to 0 adds an A. Equal marks give
    // equal names, which writeFace() and writeFont() rely on, so the marks must not change between
    // them.
    for (std::size_t glyphs = std::hash<std::vector<bool>>()(used); result.size() < 6; glyphs /= 26)
        result += static_cast<char>('A' + glyphs % 26);
    result += '+';
    // Keeps only characters that need no escape in a PDF name.
    for (const char* c = name; *c; ++c)
        if (std::isalnum(static_cast<unsigned char>(*c)) || *c == '-') result += *c;
    return result;
}

// Returns true for characters that duplicate others, such as those for compatibility with other character
// sets. If several characters have the same glyph, others are preferred.
bool isCopy(char32_t character) {
    return (character >= 0x2E80 && character < 0x2FE0) || (character >= 0xE000 && character < 0x10000);
}

// Returns true for ligatures and joined forms of letters. Their glyphs should represent the original letters.
bool isJoinedForm(char32_t character) {
    return (character >= 0xFB00 && character < 0xFE00) || (character >= 0xFE70 && character < 0xFEFF);
}

// Returns true for private characters, whose meaning only the font defines.
bool isPrivate(char32_t character) {
    return character >= 0xE000 && character < 0xF900;
}

// Returns the text that each glyph represents, as far as the font assigns a character to it.
std::vector<std::u16string> ownTexts(const Typeface& typeface) {
    // Both lists are indexed by glyph, and 0 means that no character is known. Joined forms are
    // kept apart, so that they can't displace a normal character.
    std::vector<char32_t> characters(hb_face_get_glyph_count(typeface.face())), joined(characters.size());
    const std::unique_ptr<hb_set_t, decltype(&hb_set_destroy)> all(hb_set_create(), &hb_set_destroy);
    hb_face_collect_unicodes(typeface.face(), all.get());
    // The characters come in ascending order, so the lowest suitable one wins, such as the blank
    // U+0020 before U+00A0.
    for (hb_codepoint_t character = HB_SET_VALUE_INVALID; hb_set_next(all.get(), &character);) {
        hb_codepoint_t glyph = 0;
        // Without the limit, the conversion to 16 bits would turn U+1000A into the control
        // character U+000A.
        if (isControl(static_cast<char16_t>(std::min(character, 0xFFFFu))) ||
            !hb_font_get_nominal_glyph(typeface.unscaledFont(), character, &glyph) || glyph == 0 ||
            glyph >= characters.size())
            continue;
        char32_t& known = (isJoinedForm(character) ? joined : characters)[glyph];
        // If a glyph has U+2F00 and U+4E00, the first is a copy and gives way to the second. A
        // later copy such as U+F900 doesn't replace a normal character.
        if (known == 0 || (isCopy(known) && !isCopy(character))) known = character;
    }
    std::vector<std::u16string> texts(characters.size());
    for (std::size_t glyph = 0; glyph < texts.size(); ++glyph) {
        // A joined form says more than a private character. A glyph with nothing but a joined form
        // gets no text here, so that means() can learn the original letters from the document,
        // such as "fi" instead of U+FB01.
        const bool isBetter = isPrivate(characters[glyph]) && joined[glyph];
        if (const char32_t character = (isBetter ? joined : characters)[glyph])
            appendCharacter(texts[glyph], character);
    }
    return texts;
}

// Returns true if the checksums of the tables in a font file are correct. Font collections aren't checked.
bool isWhole(const Typeface& typeface) {
    const std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)> blob(hb_face_reference_blob(typeface.face()),
                                                                      &hb_blob_destroy);
    unsigned length = 0;
    const char* data = hb_blob_get_data(blob.get(), &length);
    const std::string_view bytes(data, length);
    if (bytes.starts_with("ttcf")) return true;
    // Reads four bytes as a big-endian number, with zeros after the end of the file.
    const auto number = [bytes](std::size_t at) {
        std::uint32_t value = 0;
        for (std::size_t i = at; i < at + 4; ++i)
            value = value << 8 | (i < bytes.size() ? static_cast<unsigned char>(bytes[i]) : 0);
        return value;
    };
    // SumOfFile: position in the table "head".
    constexpr std::size_t firstEntry = 12, entrySize = 16, sumOfFile = 8;
    // The number of tables is 16 bits wide, so it is the upper half of the four bytes.
    const std::size_t tables = number(4) >> 16;
    for (std::size_t entry = firstEntry; entry < firstEntry + tables * entrySize; entry += entrySize) {
        // An entry consists of the tag, the checksum, the start and the size, with four bytes
        // each.
        const std::size_t start = number(entry + 8), size = number(entry + 12);
        // Subtracting instead of adding start and size avoids an overflow with damaged values.
        if (start > bytes.size() || size > bytes.size() - start) return false;
        std::uint32_t sum = 0;
        // The sum wraps at 32 bits, as the format defines. A table of 10 bytes is read as three
        // numbers, including two bytes of padding.
        for (std::size_t at = 0; at < size; at += 4) sum += number(start + at);
        // This field depends on the sum of the whole file, so the checksum of the table is defined
        // as if it were 0.
        if (number(entry) == HB_TAG('h', 'e', 'a', 'd')) sum -= number(start + sumOfFile);
        if (sum != number(entry + 4)) return false;
    }
    return true;
}

// Returns a font file with the used glyphs, or the complete file if no subset can be made.
std::string subset(const Typeface& typeface, const std::vector<bool>& used) {
    std::unique_ptr<hb_subset_input_t, decltype(&hb_subset_input_destroy)> input(
        hb_subset_input_create_or_fail(), &hb_subset_input_destroy);
    // Keep the numbers of the glyphs, because the pages that use them are already written.
    hb_subset_input_set_flags(input.get(), HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NO_HINTING |
                                               HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
    for (std::size_t glyph = 0; glyph < used.size(); ++glyph)
        if (used[glyph])
            hb_set_add(hb_subset_input_glyph_set(input.get()), static_cast<hb_codepoint_t>(glyph));
    if (const int weight = typeface.file().weight) {
        // Only embed the outlines for this weight of a variable font.
        hb_ot_var_axis_info_t axes[32];
        unsigned count = std::size(axes);
        hb_ot_var_get_axis_infos(typeface.face(), 0, &count, axes);
        // The other axes are fixed at their defaults, so that the result no longer varies. `count`
        // now holds the number of axes that were filled in, at most 32.
        for (unsigned i = 0; i < count; ++i) {
            const bool isWeight = axes[i].tag == HB_TAG('w', 'g', 'h', 't');
            hb_subset_input_pin_axis_location(input.get(), typeface.face(), axes[i].tag,
                                              isWeight ? static_cast<float>(weight) : axes[i].default_value);
        }
    }
    // The pages select glyphs by number and are already laid out, so the tables for layout, names
    // and characters aren't needed. writeFace() and subsetName() read some of them, but from the
    // original typeface.
    hb_set_t* dropped = hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG);
    for (const char* tag : {"GSUB", "GPOS", "GDEF", "kern", "name", "post", "OS/2", "cmap"})
        hb_set_add(dropped, hb_tag_from_string(tag, 4));

    // Embed a damaged variable font unchanged, because the library could crash.
    const bool isSafe = !hb_ot_var_has_data(typeface.face()) || isWhole(typeface);
    hb_face_t* face = isSafe ? hb_subset_or_fail(typeface.face(), input.get()) : nullptr;
    // Without a subset, this is the blob of the original font.
    hb_blob_t* blob = hb_face_reference_blob(face ? face : typeface.face());
    unsigned length = 0;
    const char* data = hb_blob_get_data(blob, &length);
    // Copied, because the data belongs to the blob, which is released next.
    std::string result(data, length);
    hb_blob_destroy(blob);
    hb_face_destroy(face);
    return result;
}

}  // namespace

int PdfFonts::SizedFont::add(std::uint32_t glyph) {
    // -1 marks glyphs that aren't used at this size. Therefore a negative advance is stored as 0,
    // or writeFont() would leave out the glyph.
    if (glyph >= advances_.size()) advances_.resize(glyph + 1, -1);
    return advances_[glyph] = std::max(0, font_->glyphAdvance(glyph));
}

// Returns true if the texts of the glyphs, one after the other, give exactly `text`. It also marks
// the glyphs for embedding and collects texts for the Unicode map, so it matters even if the
// result isn't needed.
bool PdfFonts::SizedFont::means(std::span<const Glyph> glyphs, std::u16string_view text) {
    constexpr std::u16string_view unbrokenBlank = u"\u00A0";
    // A font often uses one glyph for both blanks, and ownTexts() then assigns the normal one to
    // it.
    if (text == unbrokenBlank) text = u" ";
    const std::u16string_view whole = text;
    bool isSame = true;
    for (const Glyph& glyph : glyphs) {
        if (glyph.index >= face_.texts.size()) return false;
        face_.used[glyph.index] = true;
        std::u16string& own = face_.texts[glyph.index];
        // A single glyph must stand for the whole text, so a ligature learns "fi" at its first use
        // and keeps it.
        if (own.empty() && glyphs.size() == 1) own = text;
        // With several glyphs, it isn't clear yet which part belongs to this one.
        // findMissingTexts() decides at the end, when more texts are known.
        if (own.empty()) rememberGroup(glyph.index, glyphs, whole);
        // For "ab", the glyphs of "a" and "b" leave "b" and then nothing, so the result is true;
        // in reverse order, the first comparison fails. The loop goes on after a mismatch, because
        // the remaining glyphs must be marked too.
        isSame = isSame && text.starts_with(own);
        if (isSame) text.remove_prefix(own.size());
    }
    // Symbol faces display other characters than those of the text, so the text isn't checked.
    return (isSame && text.empty()) || isSymbolFace(font_->description());
}

void PdfFonts::SizedFont::rememberGroup(std::uint32_t glyph, std::span<const Glyph> glyphs,
                                        std::u16string_view text) {
    const auto [entry, isNew] = face_.groups.try_emplace(glyph);
    // Only the first group of a glyph is kept.
    if (!isNew) return;
    entry->second.text = text;
    for (const Glyph& other : glyphs) entry->second.glyphs.push_back(other.index);
}

// Viewers that ignore /ActualText only know the text of single glyphs. A glyph without one gets the
// characters of its group that no other glyph shows.
void PdfFonts::findMissingTexts(Face& face) {
    for (const auto& entry : face.groups) {
        const std::uint32_t glyph = entry.first;
        // The glyph may have learned its text on its own after the group was stored.
        if (!face.texts[glyph].empty()) continue;
        std::u16string rest = entry.second.text;
        const bool othersAreKnown = std::ranges::all_of(entry.second.glyphs, [&](std::uint32_t other) {
            // Skips the glyph itself, even if it occurs more than once in the group.
            if (other == glyph) return true;
            const std::u16string& shown = face.texts[other];
            const std::size_t place = rest.find(shown);
            // An empty text would be found anywhere, so it is treated as unknown. One unknown or
            // missing text is enough to give up, because the rest would be too long.
            if (shown.empty() || place == rest.npos) return false;
            rest.erase(place, shown.size());
            return true;
        });
        // In a group with the text "ab", where another glyph shows "a", this glyph gets "b". If
        // nothing is left, it stays without a text and out of the map.
        if (othersAreKnown) face.texts[glyph] = rest;
    }
}

PdfFonts::Face& PdfFonts::faceOf(const Typeface& typeface) {
    // Different Typeface objects can stand for the same file, so the files are compared instead of
    // the addresses.
    const auto known = std::ranges::find_if(faces_, [&](const Face& face) {
        const FontFile &a = face.typeface->file(), &b = typeface.file();
        return a.path == b.path && a.index == b.index && a.weight == b.weight;
    });
    if (known != faces_.end()) return *known;
    std::vector<std::u16string> texts = ownTexts(typeface);
    // Must be read before the texts are moved into the new face.
    const std::size_t glyphs = texts.size();
    // The two objects get their numbers now but are written in finish(). Fonts refer to the face,
    // so it must stay at its address when others are added.
    faces_.push_back(
        {&typeface, file_.reserve(), file_.reserve(), std::move(texts), std::vector<bool>(glyphs)});
    return faces_.back();
}

PdfFonts::SizedFont* PdfFonts::use(const RealFont& font) {
    auto [entry, isNew] = known_.try_emplace(font.number(), nullptr);
    // A font without a typeface is remembered as null, so the caller must expect null on each
    // call.
    if (!isNew || !font.typeface()) return entry->second;
    Face& face = faceOf(*font.typeface());
    // Underlined, rotated and bold variants use the same glyphs.
    auto sized = std::find_if(fonts_.begin(), fonts_.end(), [&](const SizedFont& other) {
        return &other.face_ == &face && other.font().em() == font.em() &&
               other.font().stretch() == font.stretch();
    });
    if (sized == fonts_.end()) {
        // The position in the list is the number in the resource name, so the first font is /F0.
        // The pointer stored below requires that the element isn't moved later.
        fonts_.push_back(SizedFont(font, face, static_cast<int>(fonts_.size()), file_.reserve()));
        sized = std::prev(fonts_.end());
    }
    return entry->second = &*sized;
}

std::string PdfFonts::finish() {
    std::string entries;
    for (Face& face : faces_) {
        // Must come before the map is written, as it completes the texts.
        findMissingTexts(face);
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
    // /Length1 is the size before compression, which a viewer can't tell from /Length.
    file_.writeStream(data, isCff ? "/Subtype/OpenType" : "/Length1 " + std::to_string(outlines.size()),
                      outlines);

    auto measure = [&](hb_ot_metrics_tag_t tag) {
        hb_position_t value = 0;
        hb_ot_metrics_get_position_with_fallback(typeface.unscaledFont(), tag, &value);
        // Converts font units to thousandths of the em: 1900 units at 2048 per em give 928.
        return static_cast<int>(std::lround(value * 1000.0 / typeface.unitsPerEm()));
    };
    const int ascent = measure(HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER);
    const int descent = measure(HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER);
    auto thousandths = [&](int units) { return units * 1000 / typeface.unitsPerEm(); };
    const FontTable head(typeface, "head"), post(typeface, "post"), looks(typeface, "OS/2");
    constexpr int fixedPitch = 1, serif = 2, symbolic = 4, italic = 64;
    const int kind = looks.byte(30);  // 1 to 7 except 6 have serifs
    // The angle has 16 bits before the point and 16 after it. Only the whole degrees are read.
    const int slant = post.number(4);
    // The mark for a fixed pitch is 32 bits wide, so both halves are tested. The font always
    // counts as symbolic, because its glyphs are selected by number and not through a standard
    // encoding.
    const int flags = symbolic | (post.number(12) || post.number(14) ? fixedPitch : 0) |
                      (kind >= 1 && kind <= 7 && kind != 6 ? serif : 0) | (slant ? italic : 0);
    // A chosen weight of a variable font takes precedence, as the table describes only the
    // default.
    const int weight = typeface.file().weight ? typeface.file().weight : looks.number(4);
    // /StemV is estimated from the weight, as the font doesn't state it here: 400 gives 50 + 37 =
    // 87, and 700 gives 50 + 115 = 165.
    file_.writeObject(
        face.descriptorObject,
        "<</Type/FontDescriptor/FontName/" + subsetName(typeface, face.used) +
            print("/Flags %d/FontBBox[%d %d %d %d]/ItalicAngle %d/Ascent %d/Descent %d/CapHeight %d/StemV %d",
                  flags, thousandths(head.number(36)), thousandths(head.number(38)),
                  thousandths(head.number(40)), thousandths(head.number(42)), slant, ascent, descent,
                  measure(HB_OT_METRICS_TAG_CAP_HEIGHT), 50 + weight * weight / 4225) +
            (isCff ? "/FontFile3 " : "/FontFile2 ") + reference(data) + ">>");
}

void PdfFonts::writeUnicodeMap(const Face& face) {
    std::string map = "/CIDInit/ProcSet findresource begin 12 dict begin begincmap\n"
                      "/CIDSystemInfo<</Registry(Adobe)/Ordering(UCS)/Supplement 0>>def\n"
                      "/CMapName/Adobe-Identity-UCS def/CMapType 2 def\n"
                      "1 begincodespacerange<0000><FFFF>endcodespacerange\n";
    std::vector<std::size_t> glyphs;
    // Glyphs that aren't embedded or have no known text are left out.
    for (std::size_t glyph = 0; glyph < face.texts.size(); ++glyph)
        if (face.used[glyph] && !face.texts[glyph].empty()) glyphs.push_back(glyph);
    // 250 glyphs give blocks of 100, 100 and 50 entries.
    for (std::size_t start = 0; start < glyphs.size(); start += unicodeEntriesPerBlock) {
        const std::size_t end = std::min(glyphs.size(), start + unicodeEntriesPerBlock);
        map += std::to_string(end - start) + " beginbfchar\n";
        for (std::size_t i = start; i < end; ++i) {
            map += print("<%04X><", static_cast<unsigned>(glyphs[i]));
            // The text is written in UTF-16, so "fi" becomes 00660069, and a character above
            // U+FFFF takes two units.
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
    const std::string name = subsetName(typeface, font.face_.used);
    const bool isCff = hasTable(typeface, HB_TAG('C', 'F', 'F', ' '));
    std::string widths;
    // An advance of 6 at an em of 12 and a stretch of 1 becomes 500. Dividing by the stretch gives
    // the width before stretching.
    const double toThousandths = 1000.0 / (font.font().em() * font.font().stretch());
    for (std::size_t glyph = 0; glyph < font.advances_.size(); ++glyph) {
        if (font.advances_[glyph] < 0) continue;
        // Consecutive glyphs share one list. Widths for the glyphs 3, 4 and 7 become 3[500
        // 600]7[250], where a new list first closes the one before.
        const bool continues = glyph > 0 && font.advances_[glyph - 1] >= 0;
        if (!continues) widths += (widths.empty() ? "" : "]") + std::to_string(glyph) + "[";
        if (continues) widths += ' ';
        appendNumber(widths, font.advances_[glyph] * toThousandths);
    }
    if (!widths.empty()) widths += "]";

    const int descendant = file_.reserve();
    // Only TrueType outlines need the map from character numbers to glyphs. It is the identity,
    // because the subset keeps the glyph numbers.
    file_.writeObject(descendant, std::string("<</Type/Font/Subtype/") +
                                      (isCff ? "CIDFontType0" : "CIDFontType2") + "/BaseFont/" + name +
                                      "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
                                      "/FontDescriptor " +
                                      reference(font.face_.descriptorObject) + "/W[" + widths + "]" +
                                      (isCff ? "" : "/CIDToGIDMap/Identity") + ">>");
    // The pages select this object, whose encoding takes each two bytes of a string as a glyph
    // number. Its number was reserved in use().
    file_.writeObject(font.object_, "<</Type/Font/Subtype/Type0/BaseFont/" + name +
                                        "/Encoding/Identity-H/DescendantFonts[" + reference(descendant) +
                                        "]/ToUnicode " + reference(font.face_.unicodeObject) + ">>");
}

}  // namespace rowvane
