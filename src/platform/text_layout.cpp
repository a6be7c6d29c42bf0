/*
 * Splits a text into paragraphs at line breaks, and paragraphs into lines that fit a width.
 * measureText and breakText both loop over a LineReader, whose next() gives one line at a time and
 * moves on to the next paragraph when the current one is used up. place() and paragraph() refer to
 * the paragraph of the line that next() gave last, so they must be called before the next step.
 * Widths are sums of single glyph advances, or come from shapeText if a paragraph needs shaping.
 * measureText removes "&" signs first, while breakText keeps them so that its positions fit the
 * caller's string.
 */
#include "platform/text_layout.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>
#include <vector>

#include "platform/text_shaper.h"

namespace rowvane {

namespace {

// Part of a paragraph.
struct Line {
    // Positions count from the start of the reader's current paragraph, and the end is one past
    // the last unit. They lose their meaning when next() moves to another paragraph.
    std::uint32_t start = 0;
    std::uint32_t end = 0;
    int width = 0;
    bool endsParagraph = true;
};

// Each range excludes its upper end. Surrogates lie outside all three, so breaksBetween doesn't
// separate the two halves of a pair.
bool isAsian(char16_t unit) {
    return (unit >= 0x2E80 && unit < 0xA4D0) || (unit >= 0xF900 && unit < 0xFB00) ||
           (unit >= 0xFF00 && unit < 0xFFEF);
}

// Asian texts have no blanks: their lines break between any two characters, but don't begin with a stop.
bool breaksBetween(char16_t before, char16_t after) {
    constexpr std::u16string_view stops = u"、。，．・：；？！）」』】〉》ー々";
    return (isAsian(before) || isAsian(after)) && stops.find(after) == stops.npos;
}

bool isBlank(char16_t unit) {
    return unit == u' ' || unit == u'\t';
}

// Reads a text line by line: the one place that knows how wide and where lines are, for measuring and
// drawing.
class LineReader {
 public:
    // Keeps references to the style and its font, and a view of the text, so all of them must
    // outlive the reader. The tab width is at least 1 because nextTabStop divides by it.
    LineReader(const TextStyle& style, std::u16string_view text, int width, unsigned flags)
        : style_(style),
          font_(*style.font),
          rest_(text),
          width_(width),
          flags_(flags),
          tabWidth_(std::max(1, (flags & DT_TABSTOP ? style.tabLength : 8) * font_.metrics().averageWidth)) {
        startParagraph();
    }

    // A text has at least one line. A line break at its end doesn't begin another.
    bool next(Line& line) {
        // paragraphHasLine_ lets an empty paragraph through once: "a\n\nb" gives three lines, the
        // second from 0 to 0.
        if (position_ >= paragraph_.size() && paragraphHasLine_) {
            if (rest_.empty()) return false;
            startParagraph();
        }
        paragraphHasLine_ = true;
        line.start = position_;
        // Without tabs, a paragraph that fits or mustn't wrap is one line, and its width is
        // already known. The width of a tab depends on where it falls, so breakLine adds up
        // paragraphs with tabs even if they don't wrap.
        if (!hasTabs_ && (!wraps() || naturalWidth_ <= width_)) {
            line.end = static_cast<std::uint32_t>(paragraph_.size());
            line.width = naturalWidth_;
            position_ = line.end;
        } else {
            breakLine(line);
        }
        line.endsParagraph = position_ >= paragraph_.size();
        return true;
    }

    std::u16string_view paragraph() const { return paragraph_; }

    // The glyphs of a line from x = 0 on, and where it ends. A justified line gets this width.
    int place(const Line& line, std::optional<int> justifiedWidth, std::vector<Glyph>& glyphs,
              std::vector<ShapedText::Piece>& pieces) const {
        glyphs.clear();
        pieces.clear();
        Spacing spacing{.everyCharacter = style_.characterExtra};
        const auto from = paragraph_.begin() + line.start;
        const auto to = paragraph_.begin() + line.end;
        const auto blanks = static_cast<int>(std::count(from, to, u' '));
        // The last line of a paragraph keeps its natural width. In other lines the blanks share
        // the spare width: 11 units over 3 blanks give everyBlank = 3, and the remainder of 2 goes
        // to widerBlanks.
        if (justifiedWidth && !line.endsParagraph && !hasTabs_ && blanks > 0 &&
            *justifiedWidth > line.width) {
            spacing.everyBlank = (*justifiedWidth - line.width) / blanks;
            spacing.widerBlanks = (*justifiedWidth - line.width) % blanks;
        }
        int x = 0;
        // Each round places the part up to the next tab. An empty line still gets one round. Then
        // end + 1 steps over the tab, or past the end of the line, which stops the loop.
        for (std::uint32_t start = line.start; start <= line.end;) {
            std::uint32_t end = start;
            while (end < line.end && !isTab(paragraph_[end])) ++end;
            if (shaped_) {
                x = shaped_->place(start, end, x, spacing, glyphs, pieces);
            } else {
                for (std::uint32_t i = start; i < end; ++i) {
                    const CharGlyph& glyph = font_.glyph(paragraph_[i]);
                    if (glyph.kind == CharGlyph::Kind::Control) continue;
                    glyphs.push_back({glyph.index, x, 0, i, 1});
                    x += glyph.advance + spacing.after(paragraph_[i]);
                }
            }
            if (end < line.end) x = nextTabStop(x);
            start = end + 1;
        }
        if (!shaped_) pieces.push_back({&font_, 0, static_cast<std::uint32_t>(glyphs.size())});
        return x;
    }

 private:
    bool wraps() const { return (flags_ & DT_WORDBREAK) && !(flags_ & DT_SINGLELINE) && width_ > 0; }
    bool isTab(char16_t unit) const { return unit == u'\t' && (flags_ & DT_EXPANDTABS); }
    // A tab at a stop moves on to the next one: with a tab width of 40, x = 39 becomes 40, but x =
    // 40 becomes 80.
    int nextTabStop(int x) const { return (x / tabWidth_ + 1) * tabWidth_; }

    // Takes the text up to the next line break, and its width on the way.
    void startParagraph() {
        std::size_t end = 0;
        bool needsShaping = flags_ & DT_RTLREADING;
        hasTabs_ = false;
        naturalWidth_ = 0;
        for (; end < rest_.size(); ++end) {
            const char16_t unit = rest_[end];
            const CharGlyph& glyph = font_.glyph(unit);
            if (glyph.kind == CharGlyph::Kind::Plain) {
                naturalWidth_ += glyph.advance + style_.characterExtra;
            } else if (glyph.kind == CharGlyph::Kind::Shaped) {
                needsShaping = true;
            } else if (isTab(unit)) {
                hasTabs_ = true;
            } else if ((unit == u'\r' || unit == u'\n') && !(flags_ & DT_SINGLELINE)) {
                break;
            }
        }
        paragraph_ = rest_.substr(0, end);
        // CR LF counts as one line break, not two. The minimum below covers the last paragraph,
        // which may have no line break after it to remove.
        const bool isPair = end + 1 < rest_.size() && rest_[end] == u'\r' && rest_[end + 1] == u'\n';
        rest_.remove_prefix(std::min(rest_.size(), end + (isPair ? 2 : 1)));
        position_ = 0;
        paragraphHasLine_ = false;

        shaped_ = nullptr;
        if (!needsShaping || !font_.typeface()) return;
        shaped_ = &shapeText(font_, paragraph_,
                             flags_ & DT_RTLREADING ? ReadingOrder::RightToLeft : ReadingOrder::LeftToRight);
        // Shaping can change advances and join characters, so the sum of the single glyphs no
        // longer holds.
        naturalWidth_ = 0;
        for (std::uint32_t i = 0; i < paragraph_.size(); ++i) naturalWidth_ += std::max(0, advance(i));
    }

    // Joined characters have the advance of the first of them.
    int advance(std::uint32_t position) const {
        const CharGlyph& glyph = font_.glyph(paragraph_[position]);
        if (glyph.kind == CharGlyph::Kind::Control) return 0;
        if (!shaped_) return glyph.advance + style_.characterExtra;
        const int advance = shaped_->advances()[position];
        return advance == ShapedText::joined ? 0 : advance + style_.characterExtra;
    }
    bool isJoined(std::uint32_t position) const {
        return shaped_ && shaped_->advances()[position] == ShapedText::joined;
    }

    // Adds up advances and remembers the last opportunity to break in `broken` and `next`. With
    // advances of 10 and a width of 45, "ab cd" overflows at "d", which would end at 50: the line
    // ends at 2 with a width of 20, and the next begins at 3, after the blank.
    void breakLine(Line& line) {
        const auto size = static_cast<std::uint32_t>(paragraph_.size());
        int x = 0;
        // Where the line ends if it breaks at the last opportunity, and where the next then begins.
        Line broken = line;
        std::uint32_t next = line.start;
        for (std::uint32_t i = line.start; i < size; ++i) {
            const char16_t unit = paragraph_[i];
            const bool blank = isBlank(unit);
            const char16_t before = i > line.start ? paragraph_[i - 1] : u' ';
            // Before a run of blanks, the opportunity is at its first blank, so the run doesn't
            // count in the width of the line.
            if (!isBlank(before) && !isJoined(i) && (blank || breaksBetween(before, unit))) {
                broken.end = i;
                broken.width = x;
                next = i;
            }
            const int after = isTab(unit) ? nextTabStop(x) : x + advance(i);
            // Blanks may stick out beyond the width. The first character of a line stays even if
            // it is too wide; otherwise position_ wouldn't advance and next() would return empty
            // lines forever.
            if (wraps() && after > width_ && !blank && i > line.start && !isJoined(i)) {
                // There was no opportunity since the line began, so a long word is split before
                // the character that doesn't fit.
                if (next == line.start) {
                    broken.end = next = i;
                    broken.width = x;
                }
                line = broken;
                position_ = next;
                return;
            }
            x = after;
            if (blank) next = i + 1;
        }
        line.end = size;
        line.width = x;
        // Blanks that stick out at the end take no room either.
        if (wraps() && x > width_ && next == size && broken.end > line.start) {
            line.end = broken.end;
            line.width = broken.width;
        }
        position_ = size;
    }

    const TextStyle& style_;
    const RealFont& font_;
    std::u16string_view rest_;
    int width_;
    unsigned flags_;
    int tabWidth_;

    std::u16string_view paragraph_;
    const ShapedText* shaped_ = nullptr;
    int naturalWidth_ = 0;
    bool hasTabs_ = false;
    bool paragraphHasLine_ = false;
    std::uint32_t position_ = 0;
};

// A text without its "&" signs.
struct PlainText {
    std::u16string_view text;
    const char16_t* underlined = nullptr;  // the character after the last single "&"
};

// Returns a view of the given text if there is nothing to remove, otherwise of `buffer`, which
// must then stay unchanged while the result is in use. "a&&b&c" becomes "a&bc" with "c"
// underlined. A single "&" at the very end is dropped.
PlainText removePrefixes(std::u16string_view text, unsigned flags, std::u16string& buffer) {
    if ((flags & DT_NOPREFIX) || text.find(u'&') == text.npos) return {text};
    buffer.clear();
    // An index rather than a pointer, because appending can move the memory of the buffer.
    std::size_t underlined = text.npos;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == u'&') {
            if (++i == text.size()) break;
            if (text[i] != u'&') underlined = buffer.size();
        }
        buffer += text[i];
    }
    return {buffer, underlined == text.npos ? nullptr : buffer.data() + underlined};
}

int lineHeight(const RealFont& font, unsigned flags) {
    return font.metrics().height + (flags & DT_EXTERNALLEADING ? font.metrics().externalLeading : 0);
}

}  // namespace

Size measureText(const TextStyle& style, std::u16string_view text, int width, unsigned flags) {
    // Reuses its memory between calls. Each thread has its own, so parallel calls don't overwrite
    // a text that is being measured.
    thread_local std::u16string buffer;
    LineReader lines(style, removePrefixes(text, flags, buffer).text, width, flags);
    Size size{0, 0};
    for (Line line; lines.next(line);) {
        size.width = std::max(size.width, line.width);
        size.height += lineHeight(*style.font, flags);
    }
    return size;
}

std::vector<TextLine> breakText(const TextStyle& style, std::u16string_view text, int width, unsigned flags) {
    std::vector<TextLine> all;
    LineReader lines(style, text, width, flags);
    for (Line line; lines.next(line);) {
        // Lines count from their paragraph, which is a view into `text`, so the distance between
        // the pointers is the paragraph's start. In "ab\ncd" the second line is 0 to 2 in a
        // paragraph at 3, which gives 3 to 5.
        auto start = static_cast<std::size_t>(lines.paragraph().data() - text.data());
        all.push_back({start + line.start, start + line.end});
    }
    return all;
}

}  // namespace rowvane
