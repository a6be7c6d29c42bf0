#include "richtext/text_flow.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/draw/image.h"
#include "platform/draw/text_layout.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int twipsPerInch = 1440;

// The smallest piece that is never broken, unless it is wider than a line.
struct Atom {
    enum class Kind : std::uint8_t { Word, Blank, Tab, LineEnd, PageEnd, Picture };
    Kind kind = Kind::Word;
    std::u16string text;
    const TextLook* look = nullptr;
    std::shared_ptr<const RealFont> font;
    int width = 0, height = 0;  // the height of a picture
    int field = -1;             // which one it belongs to
    bool breaksBefore = false;  // a line may begin here
    std::shared_ptr<const std::string> picture;
};

struct Line {
    struct Place {
        int x;
        Atom atom;
    };
    std::vector<Place> places;
    int ascent = 0, height = 0, above = 0;
    bool startsPage = false;
};

// Between Asian characters lines may end.
bool standsAlone(char16_t unit) {
    return (unit >= 0x2E80 && unit < 0xD7A4) || (unit >= 0xF900 && unit < 0xFB00) || unit >= 0xFF00;
}

class Typesetter {
 public:
    Typesetter(const FlowSpace& space, const FieldValues& values) : space_(space), values_(values) {}

    TextFlow set(const RichText& text) {
        for (const auto& block : text) {
            if (auto* row = std::get_if<TableRow>(&block))
                placeRow(*row);
            else
                y_ = placeLines(linesOf(std::get<Paragraph>(block), 0, space_.width), y_);
        }
        flow_.height = y_;
        if (space_.pageHeight > 0) {
            const std::int64_t pages =
                (std::max<std::int64_t>(y_, 1) + space_.pageHeight - 1) / space_.pageHeight;
            flow_.height = pages * space_.pageHeight;
        }
        return std::move(flow_);
    }

 private:
    int pixels(std::int64_t twips) const {
        return static_cast<int>(
            std::lround(static_cast<double>(twips) * space_.pixelsPerInch / twipsPerInch));
    }

    std::shared_ptr<const RealFont> font(const TextLook& look) {
        for (const auto& [known, font] : fonts_)
            if (known == look) return font;
        double size = look.halfPoints * space_.pixelsPerInch / 144;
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

    // --- From pieces to atoms

    void addText(std::vector<Atom>& atoms, std::u16string_view text, const TextLook& look, int field) {
        bool breaksBefore = false;
        while (!text.empty()) {
            Atom atom{.look = &look, .font = font(look), .field = field, .breaksBefore = breaksBefore};
            std::size_t length = 1;
            breaksBefore = false;
            switch (text.front()) {
                case u'\t':
                    atom.kind = Atom::Kind::Tab;
                    if (space_.showsTabs) atom.text = u"→";
                    break;
                case u'\n':
                    atom.kind = Atom::Kind::LineEnd;
                    if (space_.showsReturns) atom.text = u"↵";
                    break;
                case u'\f':
                    atom.kind = Atom::Kind::PageEnd;
                    break;
                case u' ':
                    length = std::min(text.find_first_not_of(u' '), text.size());
                    atom.kind = Atom::Kind::Blank;
                    atom.text.assign(length, space_.showsSpaces ? u'·' : u' ');
                    breaksBefore = true;
                    break;
                default:
                    if (standsAlone(text.front())) {
                        atom.breaksBefore = breaksBefore = true;
                    } else {
                        constexpr std::size_t longest = 500;  // of what is broken anyway
                        while (length < std::min(text.size(), longest) && text[length - 1] != u'-' &&
                               text[length] != u' ' && text[length] >= u' ' && !standsAlone(text[length]))
                            ++length;
                        breaksBefore = text[length - 1] == u'-';
                    }
                    atom.text = text.substr(0, length);
            }
            atom.width = widthOf(atom);
            atoms.push_back(std::move(atom));
            text.remove_prefix(length);
        }
        breaksNext_ = breaksBefore;
    }

    int widthOf(const Atom& atom) const {
        if (atom.text.empty() || atom.kind == Atom::Kind::Tab) return 0;
        return measureText({.font = atom.font.get()}, atom.text, 0, DT_SINGLELINE | DT_NOPREFIX).width;
    }

    // None when the paragraph has nothing to show and goes.
    std::optional<std::vector<Atom>> atomsOf(const Paragraph& paragraph) {
        std::vector<Atom> atoms;
        bool isRemoved = false;
        breaksNext_ = false;
        for (const RichPiece& piece : paragraph.pieces) {
            const std::size_t first = atoms.size();
            const bool breaks = std::exchange(breaksNext_, false);
            if (auto* text = std::get_if<TextPiece>(&piece.content)) {
                addText(atoms, text->text, piece.look, -1);
            } else if (auto* picture = std::get_if<PicturePiece>(&piece.content)) {
                atoms.push_back(pictureAtom(*picture, piece.look));
            } else {
                isRemoved |= addField(atoms, std::get<FieldPiece>(piece.content), piece.look);
            }
            if (first < atoms.size()) atoms[first].breaksBefore |= breaks;
        }
        const auto isEmpty = [](const Atom& atom) {
            return atom.kind == Atom::Kind::Blank || atom.width == 0;
        };
        if (isRemoved && std::ranges::all_of(atoms, isEmpty)) return std::nullopt;
        if (space_.showsReturns) addText(atoms, u"¶", paragraph.endLook, -1);
        return atoms;
    }

    // True when it is empty and takes its line along.
    bool addField(std::vector<Atom>& atoms, const FieldPiece& field, const TextLook& look) {
        const FieldValue value = values_(field);
        const int number = static_cast<int>(fields_.size());
        const TextLook* shown = &look;
        if (value.color) {
            looks_.push_back(std::make_unique<TextLook>(look));
            looks_.back()->color = *value.color;
            shown = looks_.back().get();
        }
        fields_.push_back({field.kind, field.name, false});
        addText(atoms, value.text, *shown, number);
        if (!value.text.empty()) return false;
        if (value.removesLine) return true;
        if (space_.emptyFieldWidth > 0)
            atoms.push_back(
                {.look = &look, .font = font(look), .width = space_.emptyFieldWidth, .field = number});
        return false;
    }

    Atom pictureAtom(const PicturePiece& piece, const TextLook& look) {
        Size size{pixels(piece.width), pixels(piece.height)};
        if (size.width <= 0 || size.height <= 0) {
            constexpr int usualPixelsPerInch = 96;
            const std::optional<Image> image = readImage(*piece.content);
            const Size own =
                image ? Size{image->width, image->height} : Size{usualPixelsPerInch, usualPixelsPerInch};
            size = {pixels(std::int64_t{own.width} * twipsPerInch / usualPixelsPerInch),
                    pixels(std::int64_t{own.height} * twipsPerInch / usualPixelsPerInch)};
        }
        // A picture that is too wide keeps its shape.
        if (space_.width > 0 && size.width > space_.width)
            size = {space_.width, mulDiv(size.height, space_.width, size.width)};
        if (space_.pageHeight > 0 && size.height > space_.pageHeight)
            size = {mulDiv(size.width, space_.pageHeight, size.height), space_.pageHeight};
        return {.kind = Atom::Kind::Picture,
                .look = &look,
                .font = font(look),
                .width = size.width,
                .height = size.height,
                .breaksBefore = true,
                .picture = piece.content};
    }

    // --- From atoms to lines

    // A tab that moves what follows it, once it is known how wide that is.
    struct OpenTab {
        TabStop stop;
        int x;              // where it begins
        std::size_t first;  // of the places behind it
    };

    TabStop nextTab(const ParagraphLook& look, int x, int left) const {
        for (const TabStop& tab : look.tabs)
            if (left + pixels(tab.position) > x) return {left + pixels(tab.position), tab.kind};
        // A hanging first line has one at the indent of the others.
        if (look.first < 0 && left + pixels(look.left) > x) return {left + pixels(look.left)};
        constexpr int usualDistance = 720;
        const int distance = std::max(pixels(usualDistance), 1);
        return {left + ((x - left) / distance + 1) * distance};
    }

    static int closeTab(std::optional<OpenTab>& tab, std::vector<Line::Place>& places, int x) {
        if (!tab) return x;
        const OpenTab open = *std::exchange(tab, std::nullopt);
        if (open.stop.kind == TabStop::Kind::Left) return x;
        int before = 0;  // how much of it stands before the stop
        if (open.stop.kind == TabStop::Kind::Decimal) {
            for (std::size_t i = open.first; i < places.size(); ++i) {
                const Atom& atom = places[i].atom;
                const std::size_t point = atom.text.find_first_of(u".,");
                const std::u16string_view whole = std::u16string_view(atom.text).substr(0, point);
                before += measureText({.font = atom.font.get()}, whole, 0, DT_SINGLELINE | DT_NOPREFIX).width;
                if (point != atom.text.npos) break;
            }
        } else {
            before = open.stop.kind == TabStop::Kind::Right ? x - open.x : (x - open.x) / 2;
        }
        const int shift = std::max(open.stop.position - before - open.x, 0);
        for (std::size_t i = open.first; i < places.size(); ++i) places[i].x += shift;
        return x + shift;
    }

    // How much of a word fits, at least one character.
    std::size_t fittingPart(const Atom& atom, int width) const {
        std::size_t fits = characterAt(atom.text, 0).length;
        for (std::size_t end = fits; end < atom.text.size();) {
            end += characterAt(atom.text, end).length;
            Atom part = atom;
            part.text.resize(end);
            if (widthOf(part) > width) break;
            fits = end;
        }
        return fits;
    }

    std::vector<Line> linesOf(const Paragraph& paragraph, int left, int width) {
        const ParagraphLook& look = paragraph.look;
        std::optional<std::vector<Atom>> found = atomsOf(paragraph);
        if (!found) return {};
        std::vector<Atom>& atoms = *found;
        std::vector<Line> lines;
        const int right = space_.width > 0 ? left + width - pixels(look.right) : farRight;
        std::size_t at = 0;
        bool startsPage = look.startsPage;
        do {
            const int begin = left + pixels(look.left + (lines.empty() ? look.first : 0));
            const int limit = std::max(right, begin + 1);
            Line line{.startsPage = std::exchange(startsPage, false)};
            std::optional<OpenTab> tab;
            int x = begin;
            std::size_t lastBreak = 0;  // the places before it
            int breakX = begin;
            bool isForced = false, isWrapped = false;
            for (; at < atoms.size() && !isForced; ++at) {
                Atom& atom = atoms[at];
                if (atom.kind == Atom::Kind::Tab) {
                    x = closeTab(tab, line.places, x);
                    const TabStop stop = nextTab(look, x, left);
                    if (stop.position > limit && !line.places.empty()) {
                        isWrapped = true;
                        break;
                    }
                    tab = OpenTab{stop, x, line.places.size() + 1};
                    line.places.push_back({x, atom});
                    if (stop.kind == TabStop::Kind::Left) x = stop.position;
                    lastBreak = line.places.size();
                    breakX = x;
                    continue;
                }
                isForced = atom.kind == Atom::Kind::LineEnd || atom.kind == Atom::Kind::PageEnd;
                startsPage = atom.kind == Atom::Kind::PageEnd;
                if (atom.breaksBefore) {
                    lastBreak = line.places.size();
                    breakX = x;
                }
                const bool isTooWide = !isForced && atom.kind != Atom::Kind::Blank && x + atom.width > limit;
                if (isTooWide && lastBreak > 0) {
                    // What stands behind the last break comes to the next line.
                    at -= line.places.size() - lastBreak;
                    line.places.resize(lastBreak);
                    x = breakX;
                    isWrapped = true;
                    break;
                }
                if (isTooWide && atom.kind == Atom::Kind::Word && atom.text.size() > 1) {
                    const std::size_t fits = fittingPart(atom, limit - x);
                    if (fits < atom.text.size()) {
                        Atom rest = atom;
                        rest.text.erase(0, fits);
                        rest.width = widthOf(rest);
                        rest.breaksBefore = true;
                        atom.text.resize(fits);
                        atom.width = widthOf(atom);
                        atoms.insert(atoms.begin() + static_cast<std::ptrdiff_t>(at) + 1, std::move(rest));
                    }
                }
                Atom& placed = atoms[at];
                line.places.push_back({x, placed});
                x += placed.width;
            }
            x = closeTab(tab, line.places, x);
            align(line, look.alignment, limit, isWrapped);
            measure(line, paragraph);
            lines.push_back(std::move(line));
        } while (at < atoms.size());
        lines.front().above = pixels(look.above);
        lines.back().height += pixels(look.below);
        return lines;
    }

    static void align(Line& line, TextAlignment alignment, int limit, bool isWrapped) {
        auto& places = line.places;
        std::size_t end = places.size();
        while (end > 0 && (places[end - 1].atom.kind == Atom::Kind::Blank || places[end - 1].atom.width == 0))
            --end;
        if (end == 0 || limit >= farRight || alignment == TextAlignment::Left) return;
        const int free = limit - (places[end - 1].x + places[end - 1].atom.width);
        if (free <= 0) return;
        if (alignment != TextAlignment::Justified) {
            const int shift = alignment == TextAlignment::Right ? free : free / 2;
            for (auto& place : places) place.x += shift;
            return;
        }
        if (!isWrapped) return;
        // Blanks behind the last tab grow.
        std::size_t first = end;
        int blanks = 0;
        while (first > 0 && places[first - 1].atom.kind != Atom::Kind::Tab) --first;
        for (std::size_t i = first; i < end; ++i) blanks += places[i].atom.kind == Atom::Kind::Blank;
        int passed = 0;
        for (std::size_t i = first; i < places.size() && blanks > 0; ++i) {
            places[i].x += static_cast<int>(std::int64_t{free} * passed / blanks);
            if (i < end && places[i].atom.kind == Atom::Kind::Blank) ++passed;
        }
    }

    void measure(Line& line, const Paragraph& paragraph) {
        int descent = 0;
        auto add = [&](const RealFont& font, int raise) {
            line.ascent = std::max(line.ascent, font.metrics().ascent + raise);
            descent = std::max(descent, font.metrics().descent + font.metrics().externalLeading - raise);
        };
        for (const auto& [x, atom] : line.places) {
            if (atom.kind == Atom::Kind::Picture)
                line.ascent = std::max(line.ascent, atom.height);
            else
                add(*atom.font, raiseOf(atom));
        }
        if (line.places.empty())
            add(*font(paragraph.pieces.empty() ? paragraph.endLook : paragraph.pieces.front().look), 0);
        line.height = line.ascent + descent;
        const ParagraphLook& look = paragraph.look;
        if (look.lineHeight == 0) return;
        const int natural = line.height;
        if (look.isFactor)
            line.height = mulDiv(natural, std::clamp(std::abs(look.lineHeight), 24, 24000), 240);
        else if (look.lineHeight < 0)
            line.height = std::max(pixels(-std::int64_t{look.lineHeight}), 1);
        else
            line.height = std::max(natural, pixels(look.lineHeight));
        line.ascent += line.height - natural;
    }

    int raiseOf(const Atom& atom) const {
        return atom.look->raised * static_cast<int>(atom.look->halfPoints * space_.pixelsPerInch / 144 / 3);
    }

    // --- From lines to places

    // Where something of this height can begin: not across the end of a page, if it has room on one.
    std::int64_t fit(std::int64_t y, int height) const {
        if (space_.pageHeight <= 0) return y;
        const std::int64_t taken = y % space_.pageHeight;
        return taken > 0 && taken + height > space_.pageHeight ? y + space_.pageHeight - taken : y;
    }

    std::int64_t placeLines(const std::vector<Line>& lines, std::int64_t y) {
        for (const Line& line : lines) {
            const bool isAtTop = space_.pageHeight > 0 && y % space_.pageHeight == 0;
            if (line.startsPage && space_.pageHeight > 0 && !isAtTop) y = fit(y, space_.pageHeight);
            if (y == 0 || !isAtTop) y += line.above;
            y = fit(y, line.height);
            place(line, nearbyPixel(y));
            y += line.height;
        }
        return y;
    }

    static int nearbyPixel(std::int64_t y) { return static_cast<int>(std::min<std::int64_t>(y, farRight)); }

    void place(const Line& line, int top) {
        const int baseline = top + line.ascent;
        const Line::Place* before = nullptr;
        for (const Line::Place& place : line.places) {
            const Atom& atom = place.atom;
            const Rect rect{place.x, top, place.x + atom.width, top + line.height};
            if (atom.field >= 0) placeField(atom, rect);
            if (atom.kind == Atom::Kind::Picture) {
                flow_.pictures.push_back(
                    {{rect.left, baseline - atom.height, rect.right, baseline}, atom.picture});
            } else if (!atom.text.empty()) {
                const bool goesOn = before && before->atom.look == atom.look &&
                                    before->atom.field == atom.field &&
                                    before->x + before->atom.width == place.x && !flow_.texts.empty();
                if (goesOn) {
                    flow_.texts.back().text += atom.text;
                    flow_.texts.back().place.right = rect.right;
                } else {
                    const int textTop = baseline - atom.font->metrics().ascent - raiseOf(atom);
                    flow_.texts.push_back(
                        {{rect.left, textTop, rect.right, textTop + atom.font->metrics().height},
                         atom.text,
                         atom.font,
                         atom.look->color,
                         atom.look->background,
                         atom.field < 0 ? FieldPiece::Kind::Merge
                                        : fields_[static_cast<std::size_t>(atom.field)].kind});
                }
                before = &place;
                continue;
            }
            before = nullptr;
        }
    }

    // The first line of a field is where people type.
    void placeField(const Atom& atom, const Rect& rect) {
        KnownField& field = fields_[static_cast<std::size_t>(atom.field)];
        if (field.kind != FieldPiece::Kind::Merge) return;
        if (!field.isPlaced) {
            field.isPlaced = true;
            field.place = flow_.fields.size();
            flow_.fields.push_back({rect, field.name});
        } else if (Rect& known = flow_.fields[field.place].place; known.top == rect.top) {
            known.right = std::max(known.right, rect.right);
        }
    }

    void placeRow(const TableRow& row) {
        struct Cell {
            int left, right;
            std::vector<Line> lines;
            int height = 0;
        };
        std::vector<Cell> cells;
        int left = pixels(row.left), height = pixels(std::max(row.height, 0));
        const int gap = pixels(row.gap);
        for (const TableCell& cell : row.cells) {
            const int right = std::max(pixels(cell.rightEdge), left);
            Cell& own = cells.emplace_back(Cell{left, right, {}});
            for (const Paragraph& paragraph : cell.paragraphs)
                for (Line& line : linesOf(paragraph, left + gap, std::max(right - left - 2 * gap, 1)))
                    own.lines.push_back(std::move(line));
            for (const Line& line : own.lines) own.height += line.above + line.height;
            height = std::max(height, own.height);
            left = right;
        }
        if (row.height < 0) height = pixels(-std::int64_t{row.height});
        y_ = fit(y_, height);
        std::int64_t end = y_ + height;
        for (std::size_t i = 0; i < cells.size(); ++i) {
            const int free = std::max(height - cells[i].height, 0);
            const auto place = row.cells[i].place;
            const int above = place == TableCell::Place::Top      ? 0
                              : place == TableCell::Place::Centre ? free / 2
                                                                  : free;
            const std::int64_t behind = placeLines(cells[i].lines, y_ + above);
            if (row.height >= 0) end = std::max(end, behind);
        }
        for (std::size_t i = 0; i < cells.size(); ++i)
            placeBorders(row.cells[i], {cells[i].left, nearbyPixel(y_), cells[i].right, nearbyPixel(end)});
        y_ = end;
    }

    void placeBorders(const TableCell& cell, const Rect& r) {
        if (cell.background) flow_.boxes.push_back({r, *cell.background});
        auto thickness = [this](const CellBorder& border) {
            return border.width > 0 ? std::max(pixels(border.width), 1) : 0;
        };
        auto add = [this](const Rect& line, const CellBorder& border) {
            if (border.width > 0) flow_.boxes.push_back({line, border.color});
        };
        add({r.left, r.top, r.right, r.top + thickness(cell.top)}, cell.top);
        add({r.left, r.bottom, r.right + thickness(cell.right), r.bottom + thickness(cell.bottom)},
            cell.bottom);
        add({r.left, r.top, r.left + thickness(cell.left), r.bottom}, cell.left);
        add({r.right, r.top, r.right + thickness(cell.right), r.bottom}, cell.right);
    }

    static constexpr int farRight = 1 << 28;

    struct KnownField {
        FieldPiece::Kind kind;
        std::u16string name;
        bool isPlaced;
        std::size_t place = 0;
    };

    const FlowSpace& space_;
    const FieldValues& values_;
    std::vector<std::pair<TextLook, std::shared_ptr<const RealFont>>> fonts_;
    std::vector<std::unique_ptr<TextLook>> looks_;  // with colours of their own
    std::vector<KnownField> fields_;
    bool breaksNext_ = false;  // the next piece may begin a line
    std::int64_t y_ = 0;
    TextFlow flow_;
};

}  // namespace

TextFlow setText(const RichText& text, const FlowSpace& space, const FieldValues& values) {
    return Typesetter(space, values).set(text);
}

}  // namespace rowvane
