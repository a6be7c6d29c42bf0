#include "richtext/text_atoms.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/draw/picture.h"
#include "platform/draw/text_layout.h"

namespace rowvane {

namespace {

constexpr int twipsPerInch = 1440, halfPointsPerInch = 144;

// Returns the length of the first part that must not be broken.
std::size_t wordLength(std::u16string_view text) {
    constexpr std::size_t longest = 500;  // longer words are broken anyway
    std::size_t length = 1;
    while (length < std::min(text.size(), longest) && text[length - 1] != u'-' && text[length] > u' ' &&
           !canBreakBefore(text, length))
        ++length;
    return length;
}

// Returns the width of a blank. After a character that is missing in the font, the blank comes from the
// substitute font.
int widthBehind(const TextAtom& before, const TextAtom& blank) {
    if (before.look != blank.look || before.text.empty() || before.text.back() < 0x80) return widthOf(blank);
    TextAtom both = before;
    both.text += blank.text;
    return widthOf(both) - before.width;
}

}  // namespace

int toPixels(const FlowSpace& space, std::int64_t twips) {
    return static_cast<int>(std::lround(static_cast<double>(twips) * space.pixelsPerInch / twipsPerInch));
}

int widthOf(const TextAtom& atom) {
    if (atom.text.empty() || atom.kind == TextAtom::Kind::Tab) return 0;
    return measureText({.font = atom.font.get()}, atom.text, 0, DT_SINGLELINE | DT_NOPREFIX).width;
}

int raiseOf(const TextAtom& atom, const FlowSpace& space) {
    constexpr int part = 3;  // divisor of the font height
    return atom.look->raised *
           static_cast<int>(atom.look->halfPoints * space.pixelsPerInch / halfPointsPerInch / part);
}

std::shared_ptr<const RealFont> TextAtoms::font(const TextLook& look) {
    for (const auto& [known, font] : fonts_)
        if (known == look) return font;
    double size = look.halfPoints * space_.pixelsPerInch / halfPointsPerInch;
    if (look.raised != 0) size *= 0.65;
    auto made = shrFontCreate({.height = -std::max(static_cast<int>(std::lround(size)), 1),
                               .weight = look.isBold ? 700 : 400,
                               .italic = look.isItalic,
                               .underline = look.isUnderlined,
                               .strikeOut = look.isStruckOut,
                               .face = look.face},
                              space_.fonts);
    fonts_.emplace_back(look, made);
    return made;
}

std::optional<std::vector<TextAtom>> TextAtoms::of(const Paragraph& paragraph) {
    std::vector<TextAtom> atoms;
    bool isRemoved = false;
    for (const RichPiece& piece : paragraph.pieces) {
        if (auto* text = std::get_if<TextPiece>(&piece.content))
            addText(atoms, text->text, piece.look, -1);
        else if (auto* picture = std::get_if<PicturePiece>(&piece.content))
            atoms.push_back(pictureAtom(*picture, piece.look));
        else
            isRemoved |= addField(atoms, std::get<FieldPiece>(piece.content), piece.look);
    }
    if (isRemoved && std::ranges::none_of(atoms, &TextAtom::isSeen)) return std::nullopt;
    if (space_.showsReturns) addText(atoms, u"¶", paragraph.endLook, -1);
    return atoms;
}

void TextAtoms::addText(std::vector<TextAtom>& atoms, std::u16string_view text, const TextLook& look,
                        int field) {
    using Kind = TextAtom::Kind;
    while (!text.empty()) {
        TextAtom atom{.look = &look, .font = font(look), .field = field};
        std::size_t length = 1;
        switch (text.front()) {
            case u'\t':
                atom.kind = Kind::Tab;
                if (space_.showsTabs) atom.text = u"→";
                break;
            case u'\n':
                atom.kind = Kind::LineEnd;
                if (space_.showsReturns) atom.text = u"↵";
                break;
            case u'\f':
                atom.kind = Kind::PageEnd;
                break;
            case u' ':
                length = std::min(text.find_first_not_of(u' '), text.size());
                atom.kind = Kind::Blank;
                atom.text.assign(length, space_.showsSpaces ? u'·' : u' ');
                break;
            default:
                length = wordLength(text);
                atom.text = text.substr(0, length);
        }
        const bool isBehindWord = atom.kind == Kind::Blank && !atoms.empty();
        atom.width = isBehindWord ? widthBehind(atoms.back(), atom) : widthOf(atom);
        atoms.push_back(std::move(atom));
        text.remove_prefix(length);
    }
}

// Returns true if the field is empty and removes its line.
bool TextAtoms::addField(std::vector<TextAtom>& atoms, const FieldPiece& field, const TextLook& look) {
    const FieldValue value = values_(field);
    const int number = static_cast<int>(fields_.size());
    fields_.push_back(&field);
    const TextLook* shown = &look;
    if (value.color) {
        looks_.push_back(std::make_unique<TextLook>(look));
        looks_.back()->color = *value.color;
        shown = looks_.back().get();
    }
    addText(atoms, value.text, *shown, number);
    if (!value.shown.empty()) atoms.back().shown = value.shown;
    if (!value.text.empty()) return false;
    if (value.removesLine) return true;
    if (space_.emptyFieldWidth > 0)
        atoms.push_back(
            {.look = &look, .font = font(look), .width = space_.emptyFieldWidth, .field = number});
    return false;
}

TextAtom TextAtoms::pictureAtom(const PicturePiece& piece, const TextLook& look) {
    Size size{toPixels(space_, piece.width), toPixels(space_, piece.height)};
    if (size.width <= 0 || size.height <= 0) {
        constexpr int usualPixelsPerInch = 96;
        const auto picture = shrPictureLoad({.content = *piece.content});
        const Size own = picture ? picture->size() : Size{usualPixelsPerInch, usualPixelsPerInch};
        constexpr int twipsPerPixel = twipsPerInch / usualPixelsPerInch;
        size = {toPixels(space_, std::int64_t{own.width} * twipsPerPixel),
                toPixels(space_, std::int64_t{own.height} * twipsPerPixel)};
    }
    // Scale a picture that is too large, and keep its aspect ratio.
    if (space_.width > 0 && size.width > space_.width)
        size = {space_.width, mulDiv(size.height, space_.width, size.width)};
    if (space_.pageHeight > 0 && size.height > space_.pageHeight)
        size = {mulDiv(size.width, space_.pageHeight, size.height), space_.pageHeight};
    return {.kind = TextAtom::Kind::Picture,
            .look = &look,
            .font = font(look),
            .width = size.width,
            .height = size.height,
            .picture = piece.content};
}

}  // namespace rowvane
