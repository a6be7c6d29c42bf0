/*
 * Turns drawing calls into the records of a metafile, collected in one string until finish() puts
 * the header in front, since the header holds totals that are known only then. Coordinates are
 * moved by the current origin before they are recorded. The state mirrors what a player of the
 * file has selected at that point, so an unchanged pen, brush, font, color or background mode
 * isn't recorded again, and save() and restore() keep this mirror in step. Text goes out as UTF-16
 * in the enhanced format, but is split by code page in the older one.
 */
#include "platform/draw/metafile_canvas.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <new>
#include <optional>
#include <utility>

#include "platform/draw/region.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"

namespace rowvane {

// The record types of both formats. If a record has the same numbers in both, the older format stores them in
// reverse order.
struct MetafileCanvas::Call {
    // Is 0 in calls that are made only for the older format.
    std::uint32_t enhanced;
    // Is 0 in calls that are made only for the enhanced format. Its low byte also tells pens,
    // brushes and fonts apart in objectOf(), whichever format is written.
    std::uint16_t windows;
};

namespace {

constexpr MetafileCanvas::Call selectObject{37, 0x012D}, setBackgroundMode{18, 0x0102},
    setOperation{20, 0x0104}, drawRectangle{43, 0x041B};

constexpr std::u16string_view description = u"Quenfold Rowvane Enhanced Metafile";

constexpr int anisotropic = 8;
constexpr int transparent = 1, opaque = 2;
constexpr int baseline = 24;
constexpr int invertBelow = 6, copyOver = 13;
// With andPixels, white keeps the target and black makes it black. With orPixels, black keeps the
// target. drawImage() builds transparency from these two.
constexpr std::uint32_t copyPixels = 0xCC0020, andPixels = 0x8800C6, orPixels = 0xEE0086;

// Writes the lowest bytes of the value, least significant first, so 0x012D in two bytes becomes 2D
// 01. Negative numbers work if the caller converts them to unsigned, which keeps their two's
// complement.
void append(std::string& target, std::uint64_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) target += static_cast<char>(value >> 8 * i);
}

void appendText(std::string& target, std::u16string_view text) {
    for (char16_t unit : text) append(target, unit, 2);
}

// Fills up the whole string, not only what was added last. This aligns an added part correctly
// only if the string was aligned before it.
void pad(std::string& target, std::size_t unit) {
    while (target.size() % unit) target += '\0';
}

// The character sets of the older format, and their code pages.
struct CharacterSet {
    int codePage;
    int number;
};
// The order decides between equals: drawTextInCodePages() keeps the first set that encodes the
// longest part, so plain Latin text gets 1252.
constexpr CharacterSet characterSets[] = {
    {1252, 0},   {1250, 238}, {1251, 204}, {1253, 161}, {1254, 162}, {1255, 177}, {1256, 178},
    {1257, 186}, {1258, 163}, {874, 222},  {932, 128},  {936, 134},  {949, 129},  {950, 136},
};

// Returns the point at this distance from `start` along the baseline.
Point along(Point start, int distance, const RealFont& font) {
    // The y axis points down, so the sine is subtracted: at a quarter turn, a distance of 10 leads
    // to the point 10 pixels above the start.
    return {start.x + static_cast<int>(std::lround(distance * std::cos(font.angle()))),
            start.y - static_cast<int>(std::lround(distance * std::sin(font.angle())))};
}

// The following functions write a part of an image as a bitmap without transparency, with the rows from
// bottom to top.
std::string bitmapHeader(Size size) {
    constexpr int headerSize = 40, bitsPerPixel = 24;
    std::string header;
    append(header, headerSize, 4);
    append(header, static_cast<std::uint32_t>(size.width), 4);
    // A positive height declares that the rows run from bottom to top, which is the order in which
    // bitmapPixels() writes them.
    append(header, static_cast<std::uint32_t>(size.height), 4);
    append(header, 1, 2);
    append(header, bitsPerPixel, 2);
    // The remaining fields are zero, which means no compression and no color table.
    header.resize(headerSize);
    return header;
}
std::string bitmapPixels(const Image& image, const Rect& part) {
    std::string pixels;
    for (int y = part.bottom - 1; y >= part.top; --y) {
        // Three bytes for each pixel leave out the highest one, the opacity.
        for (int x = part.left; x < part.right; ++x) append(pixels, image.at(x, y), 3);
        // Each row has to end at a multiple of 4 bytes. Because the previous rows already do,
        // padding the whole string pads this row: 3 pixels take 9 bytes and are filled up to 12.
        pad(pixels, 4);
    }
    return pixels;
}

}  // namespace

int hundredthsOfMillimeter(int pixels) {
    // An inch has 2540 hundredths of a millimeter. At a resolution of 96, 48 pixels would give
    // 1270.
    return mulDiv(pixels, 2540, screenResolution);
}

std::string placeableHeader(Size size) {
    constexpr int widest = 32767, unitsPerInch = 1000;
    // The fields are signed 16-bit numbers, so a length that doesn't fit, such as 40000, becomes
    // 32767. So does a negative one.
    const auto edge = [](int length) { return length < 0 || length > widest ? widest : length; };
    std::string header;
    append(header, 0x9AC6CDD7, 4);
    for (int word : {0, 0, 0, edge(size.width), edge(size.height), unitsPerInch, 0, 0})
        append(header, static_cast<std::uint32_t>(word), 2);
    // The checksum combines the ten 16-bit words before it by exclusive or, so it has to be
    // computed after all other fields are written.
    unsigned checksum = 0;
    for (std::size_t i = 0; i < header.size(); i += 2)
        checksum ^= static_cast<unsigned char>(header[i]) | static_cast<unsigned char>(header[i + 1]) << 8;
    append(header, checksum, 2);
    return header;
}

// --- Records

MetafileCanvas::MetafileCanvas(MetafileForm form, Size size) : form_(form), size_(size) {
    device_.width = size.width;
    device_.height = size.height;
    // The older format has no field for the size of the drawing in its header. These records
    // define the coordinate system instead, and the anisotropic mode lets the player scale both
    // axes to its own area.
    if (!isEnhanced()) {
        record({0, 0x0103}, {anisotropic});
        record({0, 0x020B}, {0, 0});
        record({0, 0x020C}, {size.width, size.height});
    }
    // Text positions are on the baseline from here on. No other record changes this, so it isn't
    // part of the state.
    record({22, 0x012E}, {baseline});
}

void MetafileCanvas::number(std::string& target, std::int64_t value) const {
    if (isEnhanced()) return append(target, static_cast<std::uint64_t>(value), 4);
    // Without the limits, a number that needs more than 16 bits would wrap around: 40000 would
    // become -25536 instead of 32767.
    append(target, static_cast<std::uint64_t>(std::clamp<std::int64_t>(value, INT16_MIN, INT16_MAX)), 2);
}

// Appends one record: the type and then the length in bytes in the enhanced format, the length in
// 16-bit words and then the type in the older one. The content must already be in the order of the
// file.
void MetafileCanvas::record(const Call& call, std::string_view content) {
    const std::size_t start = records_.size(), unit = isEnhanced() ? 4 : 2;
    const std::size_t headSize = isEnhanced() ? 8 : 6;
    // Rounds the length up to whole units, head included. In the older format, 5 bytes of content
    // give 6 + 5 = 11, rounded to 12. In the enhanced one they give 13, rounded to 16.
    const std::size_t length = (headSize + content.size() + unit - 1) / unit * unit;
    if (isEnhanced()) {
        append(records_, call.enhanced, 4);
        append(records_, length, 4);
    } else {
        append(records_, length / 2, 4);
        append(records_, call.windows, 2);
    }
    records_ += content;
    // Fills the rest of the last unit with zeros.
    records_.resize(start + length);
    ++count_;
    longest_ = std::max(longest_, static_cast<std::uint32_t>(length));
}

// Takes the numbers in the order of the enhanced format, and reverses them for the older one:
// left, top, right, bottom is stored as bottom, right, top, left. Content with other fields than
// plain numbers, or with a fixed order, has to use the other overload.
void MetafileCanvas::record(const Call& call, std::initializer_list<int> numbers) {
    std::string content;
    if (isEnhanced())
        for (int value : numbers) number(content, value);
    else
        for (auto value = numbers.end(); value != numbers.begin();) number(content, *--value);
    record(call, content);
}

std::string MetafileCanvas::finish() {
    // restore() can't report that its record is missing, so the error surfaces here. A file
    // without that record would show everything after it with the wrong state.
    if (isIncomplete_) throw std::bad_alloc();
    std::string file;
    if (!isEnhanced()) {
        // The end record has to be written before the header, because the size and the longest
        // record include it.
        record({0, 0}, "");
        constexpr int inMemory = 1, headerWords = 9, version = 0x300;
        append(file, inMemory, 2);
        append(file, headerWords, 2);
        append(file, version, 2);
        // Sizes are counted in 16-bit words here, and the 9 words of the header are part of the
        // total.
        append(file, headerWords + records_.size() / 2, 4);
        append(file, objects_.size(), 2);
        append(file, longest_ / 2, 4);
        append(file, 0, 2);
        return file + records_;
    }
    constexpr int endSize = 20, headerSize = 108;
    std::string end;
    append(end, 0, 4);
    // The end record has no palette, but still states where one would start, and repeats its own
    // size in the last 4 bytes so that the file can be read from its end.
    append(end, endSize - 4, 4);
    append(end, endSize, 4);
    record({14, 0}, end);

    std::string text;
    appendText(text, description);
    text.resize(text.size() + 6);  // three terminating zeros
    // The length counts UTF-16 units with the three zeros but without the padding. The 34
    // characters of the description give 37 units or 74 bytes, padded to 76, so the first record
    // starts at 108 + 76 = 184.
    const std::size_t textLength = text.size() / 2;
    pad(text, 4);
    append(file, 1, 4);
    append(file, headerSize + text.size(), 4);
    const auto rectangle = [&](int right, int bottom) {
        for (int edge : {0, 0, right, bottom}) append(file, static_cast<std::uint32_t>(edge), 4);
    };
    // The first rectangle is in pixels and includes its right and bottom edges, hence the 1 that
    // is subtracted. The second is the same area in hundredths of a millimeter.
    rectangle(size_.width - 1, size_.height - 1);
    rectangle(hundredthsOfMillimeter(size_.width), hundredthsOfMillimeter(size_.height));
    file += " EMF";
    append(file, 0x10000, 4);
    append(file, headerSize + text.size() + records_.size(), 4);
    // record() has counted all records but the header, which is a record too.
    append(file, count_ + 1, 4);
    // Number 0 is reserved in the enhanced format, so there is one more entry than there are
    // objects.
    append(file, objects_.size() + 1, 2);
    append(file, 0, 2);
    append(file, textLength, 4);
    append(file, headerSize, 4);
    append(file, 0, 4);
    // The size of the reference screen in pixels, millimeters and micrometers.
    constexpr Size screen{1920, 1080};
    for (int length : {screen.width, screen.height}) append(file, static_cast<std::uint32_t>(length), 4);
    for (int length : {screen.width, screen.height})
        append(file, static_cast<std::uint32_t>(hundredthsOfMillimeter(length) / 100), 4);
    // These 12 bytes say that there is no pixel format and no OpenGL. They have to be there
    // because the size in micrometers follows them, up to byte 108.
    file.resize(file.size() + 12);
    for (int length : {screen.width, screen.height})
        append(file, static_cast<std::uint32_t>(hundredthsOfMillimeter(length) * 10), 4);
    return file + text + records_;
}

// --- Origin, clip and what is drawn with

void MetafileCanvas::save() {
    record({33, 0x001E}, "");
    saved_.push_back(state_);
}

// Does nothing without a matching save(). The stored state returns even if the record can't be
// written, so that later calls work with the right origin.
void MetafileCanvas::restore() {
    if (saved_.empty()) return;
    try {
        record({34, 0x0127}, {-1});
    } catch (const std::bad_alloc&) {
        isIncomplete_ = true;
    }
    // On restoring, the player returns to its earlier objects and colors. The mirror has to
    // follow, or set() would skip records that are needed again.
    state_ = std::move(saved_.back());
    saved_.pop_back();
}

void MetafileCanvas::moveOrigin(int dx, int dy) {
    // No record is written, because place() adds the origin to each coordinate. Moves add up: 10
    // and then 5 give 15.
    state_.origin = place(Point{dx, dy});
}

Point MetafileCanvas::place(Point point) const {
    // The sum is formed in 64 bits, where two ints can't overflow, before it becomes an int again.
    return {nearby(std::int64_t{point.x} + state_.origin.x), nearby(std::int64_t{point.y} + state_.origin.y)};
}

Rect MetafileCanvas::place(const Rect& rectangle) const {
    const Point corner = place(Point{rectangle.left, rectangle.top});
    const Point end = place(Point{rectangle.right, rectangle.bottom});
    return {corner.x, corner.y, end.x, end.y};
}

// Builds the region from rectangles, because these records know nothing else: the clip is first
// reduced to the bounds, then each hole is cut out. An L shape, 10 by 10 without its upper right
// quarter, needs one record for the bounds and one for the hole {5, 0, 10, 5}. The clip can only
// shrink, until restore() brings back the earlier one.
void MetafileCanvas::clip(const Region& region) {
    const Rect bounds = region.bounds();
    const Rect kept = place(bounds);
    record({30, 0x0416}, {kept.left, kept.top, kept.right, kept.bottom});
    Region holes(bounds);
    holes.remove(region);
    for (const Rect& hole : holes.rectangles()) {
        const Rect placed = place(hole);
        record({29, 0x0415}, {placed.left, placed.top, placed.right, placed.bottom});
    }
}

void MetafileCanvas::set(const Call& call, int value, int& current) {
    if (value == current) return;
    current = value;
    record(call, {value});
}

// Colors take 4 bytes in both formats, so they can't go through number(), which would limit them
// to 16 bits in the older one.
void MetafileCanvas::setColor(const Call& call, Color color, Color& current) {
    if (color == current) return;
    current = color;
    std::string content;
    append(content, color, 4);
    record(call, content);
}

// Returns the number of an object, which is created at the first use. Objects are never deleted, because
// saved states may still use them.
int MetafileCanvas::objectOf(const Call& call, const std::string& content) {
    // Enhanced numbers start at 1 and are written into the record. In the older format the player
    // gives each new object the lowest free number, so counting from 0 matches only as long as
    // nothing is deleted.
    const int next = static_cast<int>(objects_.size()) + isEnhanced();
    // The type is part of the key, because a pen and a brush can have the same content.
    auto [known, isNew] = objects_.try_emplace(static_cast<char>(call.windows) + content, next);
    if (isNew) {
        std::string whole;
        if (isEnhanced()) append(whole, static_cast<std::uint32_t>(next), 4);
        record(call, whole + content);
    }
    return known->second;
}

// Selects the pen and the brush for the next shape. The numeric values of the pen and hatch styles
// go into the file as they are, so their enumerations have to match the format.
void MetafileCanvas::selectLook(const Pen& pen, const Brush& brush) {
    std::string line, area;
    number(line, static_cast<int>(pen.style));
    number(line, std::max(1, pen.width));
    // The width is a point in the format, of which only x counts.
    number(line, 0);
    append(line, pen.color, 4);
    set(selectObject, objectOf({38, 0x02FA}, line), state_.pen);

    // The values are written to the file, so the order matters.
    enum class Style : std::uint8_t { Solid, None, Hatched };
    // A pattern counts as no brush here. fillRect() draws patterns as pictures and returns before
    // it would select them.
    const bool isNone = brush.style == Brush::Style::None || brush.style == Brush::Style::Pattern;
    const bool isHatched = brush.style == Brush::Style::Hatch;
    number(area, static_cast<int>(isNone ? Style::None : isHatched ? Style::Hatched : Style::Solid));
    // Fields without a meaning for the style are set to 0, so that equal looks share one object.
    append(area, isNone ? 0 : brush.color, 4);
    number(area, isHatched ? static_cast<int>(brush.hatch) : 0);
    set(selectObject, objectOf({39, 0x02FC}, area), state_.brush);

    // The color between dashes or between the lines of a hatch.
    const std::optional<Color> gaps = pen.gaps ? pen.gaps : isHatched ? brush.gaps : std::nullopt;
    // There is only one background color for pen and brush, so the gaps of the pen take precedence
    // over those of the hatch.
    if (gaps) setColor({25, 0x0201}, *gaps, state_.backgroundColor);
    set(setBackgroundMode, gaps ? opaque : transparent, state_.backgroundMode);
}

// --- Lines and areas

void MetafileCanvas::fillRect(const Rect& rectangle, const Brush& brush) {
    if (rectangle.isEmpty() || brush.style == Brush::Style::None) return;
    if (brush.style == Brush::Style::Pattern) {
        // Draw a picture, because the pattern can be transparent.
        if (!brush.pattern || brush.pattern->bounds().isEmpty()) return;
        const Rect area =
            intersect(rectangle, {-state_.origin.x, -state_.origin.y, size_.width, size_.height});
        Image whole{area.width(), area.height(), {}};
        for (int y = 0; y < whole.height; ++y)
            for (int x = 0; x < whole.width; ++x)
                whole.pixels.push_back(
                    brush.pattern->at(x % brush.pattern->width, y % brush.pattern->height));
        return drawImage(whole, {area.left, area.top});
    }
    // Without a pen, the format draws rectangles one pixel smaller.
    selectLook(noPen, brush);
    // A rectangle from 0 to 10 is therefore recorded from 0 to 11.
    const Rect placed = place(rectangle);
    record(drawRectangle, {placed.left, placed.top, placed.right + 1, placed.bottom + 1});
}

void MetafileCanvas::roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) {
    if (box.isEmpty()) return;
    selectLook(pen, brush);
    const Rect placed = place(box);
    const int width = std::abs(corner.width), height = std::abs(corner.height);
    // The corner is given by the ellipse that rounds it. Without a width or height the corners are
    // square, and an ellipse at least as large as the box in both directions leaves no straight
    // edges: a box of 20 by 10 with a corner of 20 by 10 is an ellipse, with 6 by 6 a rounded
    // rectangle.
    if (width == 0 || height == 0)
        record(drawRectangle, {placed.left, placed.top, placed.right, placed.bottom});
    else if (width >= box.width() && height >= box.height())
        record({42, 0x0418}, {placed.left, placed.top, placed.right, placed.bottom});
    else
        record({44, 0x061C}, {placed.left, placed.top, placed.right, placed.bottom, width, height});
}

// Writes the number of points and then x and y of each. This order is the same in both formats, so
// the content is built by hand instead of being reversed by record().
void MetafileCanvas::points(const Call& call, std::span<const Point> points) {
    std::string content;
    // Only the enhanced format stores a bounding rectangle in front of the count.
    if (isEnhanced()) {
        Rect bounds;
        for (Point point : points) {
            const Point corner = place(point);
            bounds = unite(bounds, {corner.x, corner.y, corner.x + 1, corner.y + 1});
        }
        for (int edge : {bounds.left, bounds.top, bounds.right, bounds.bottom}) number(content, edge);
    }
    number(content, static_cast<std::int64_t>(points.size()));
    for (Point point : points) {
        const Point placed = place(point);
        number(content, placed.x);
        number(content, placed.y);
    }
    record(call, content);
}

void MetafileCanvas::polygon(std::span<const Point> corners, const Pen& pen, const Brush& brush) {
    if (corners.size() < 2) return;
    selectLook(pen, brush);
    points({3, 0x0324}, corners);
}

void MetafileCanvas::polyline(std::span<const Point> corners, const Pen& pen) {
    if (corners.size() < 2 || pen.style == Pen::Style::None) return;
    selectLook(pen, noBrush);
    points({4, 0x0325}, corners);
}

void MetafileCanvas::invertRect(const Rect& rectangle) {
    // The mode isn't part of the state, so it has to be set back below. The brush only marks the
    // area, because its color has no effect while the pixels below are inverted.
    record(setOperation, {invertBelow});
    fillRect(rectangle, {.color = 0});
    record(setOperation, {copyOver});
}

// --- Pictures

void MetafileCanvas::drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) {
    const Rect part = intersect(source, image.bounds());
    if (part.isEmpty() || target.isEmpty()) return;
    // Makes a test for pixels that are opaque, or for those that aren't. There is nothing in
    // between: an opacity of 128 or more, out of 255, counts as opaque.
    const auto hasOpacity = [](bool wanted) {
        return [wanted](std::uint32_t pixel) { return (pixel >> 24 >= 128) == wanted; };
    };
    if (mode != ImageMode::Copy)
        return drawPixels(image, part, target, mode == ImageMode::And ? andPixels : orPixels);
    // Without transparent pixels, one picture is enough.
    if (std::ranges::all_of(image.pixels, hasOpacity(true)))
        return drawPixels(image, part, target, copyPixels);
    // The first picture makes the opaque pixels black, the second adds their colors. Neither changes the
    // transparent pixels.
    Image mask = image, colors = image;
    std::ranges::replace_if(mask.pixels, hasOpacity(true), 0u);
    std::ranges::replace_if(
        mask.pixels, [](std::uint32_t pixel) { return pixel != 0; }, 0xFFFFFFu);
    drawPixels(mask, part, target, andPixels);
    // Zeros leave the target as it is under this operation. The picture has to come second,
    // because colors combined with pixels that aren't black yet would mix with them.
    std::ranges::replace_if(colors.pixels, hasOpacity(false), 0u);
    drawPixels(colors, part, target, orPixels);
}

// Stores only the source part as a bitmap, so the position inside the bitmap is always 0, and lets
// the player stretch it to the target.
void MetafileCanvas::drawPixels(const Image& image, const Rect& source, const Rect& target,
                                std::uint32_t operation) {
    const Rect placed = place(target);
    const std::string header = bitmapHeader({source.width(), source.height()}),
                      pixels = bitmapPixels(image, source);
    std::string content;
    if (!isEnhanced()) {
        // The operation needs 4 bytes, and the numbers after it are already listed in the reversed
        // order of the older format.
        append(content, operation, 4);
        for (int value : {0, source.height(), source.width(), 0, 0, placed.height(), placed.width(),
                          placed.top, placed.left})
            number(content, value);
        return record({0, 0x0F43}, content + header + pixels);
    }
    // The bitmap follows the 8 bytes of the record head and 18 numbers of 4 bytes: 8 + 72 = 80.
    // Its pixels start 40 bytes later, at 120. A field added to the list would shift both.
    constexpr std::uint32_t bitmapStart = 80;
    const auto headerSize = static_cast<std::int64_t>(header.size());
    for (std::int64_t value :
         {std::int64_t{placed.left}, std::int64_t{placed.top}, std::int64_t{placed.right - 1},
          std::int64_t{placed.bottom - 1}, std::int64_t{placed.left}, std::int64_t{placed.top},
          std::int64_t{0}, std::int64_t{0}, std::int64_t{source.width()}, std::int64_t{source.height()},
          std::int64_t{bitmapStart}, headerSize, bitmapStart + headerSize,
          static_cast<std::int64_t>(pixels.size()), std::int64_t{0}, std::int64_t{operation},
          std::int64_t{placed.width()}, std::int64_t{placed.height()}})
        number(content, value);
    record({81, 0}, content + header + pixels);
}

// --- Texts

void MetafileCanvas::selectFont(const RealFont& real, int characterSet) {
    const Font& font = real.description();
    std::string content;
    // The negative height asks for the size of the em square rather than that of the line. The
    // escapement is written twice, for the direction of the line and that of the characters.
    for (int value : {-real.em(), font.width, font.escapement, font.escapement, font.weight})
        number(content, value);
    // Underlines and strike-out lines are drawn separately.
    for (int byte : {int{font.italic}, 0, 0, characterSet, 0, 0, 0, int{font.pitchAndFamily}})
        content += static_cast<char>(byte);
    // The enhanced format has room for 32 units, so 31 leave space for the terminating zero.
    const std::u16string face = font.face.empty() ? u"Arial" : font.face.substr(0, 31);
    if (isEnhanced()) {
        // The fields after the face name aren't needed.
        constexpr std::size_t wholeSize = 320;
        // The zeros that fill the rest also terminate the name.
        appendText(content, face);
        content.resize(wholeSize);
    } else {
        content += CodePage::of(1252).shrWideToMultiByte(face) + '\0';
    }
    set(selectObject, objectOf({82, 0x02FB}, content), state_.font);
}

// Turns positioned glyphs back into characters with advances, because the file stores text, not
// glyphs. The player's own font then draws it at the recorded widths.
void MetafileCanvas::drawGlyphs(Point origin, const GlyphRun& run, Color color) {
    if (!run.font || run.glyphs.empty()) return;
    setColor({24, 0x0209}, color, state_.textColor);
    set(setBackgroundMode, transparent, state_.backgroundMode);

    // The characters in the order of the text, each with the total width of its glyphs.
    struct Part {
        std::uint32_t start, length;
        int advance;
    };
    std::vector<Part> parts;
    for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
        const Glyph& glyph = run.glyphs[i];
        // A glyph reaches to the start of the next one, which includes any spacing in the run. The
        // last one has only its own advance.
        const int end =
            i + 1 < run.glyphs.size() ? run.glyphs[i + 1].x : glyph.x + run.font->glyphAdvance(glyph.index);
        // A glyph without text of its own belongs to the characters before it, so its width is
        // added to theirs.
        if (glyph.textLength > 0)
            parts.push_back({glyph.textStart, glyph.textLength, end - glyph.x});
        else if (!parts.empty())
            parts.back().advance += end - glyph.x;
    }
    // The glyphs can be in another order than the text, as in text from right to left.
    std::ranges::stable_sort(parts, {}, &Part::start);
    Text text;
    for (const Part& part : parts) {
        text.characters += run.text.substr(part.start, part.length);
        text.advances.push_back(part.advance);
        // Keeps one advance for each UTF-16 unit: a part of 3 units and 20 pixels gives 20, 0, 0.
        text.advances.resize(text.characters.size());
    }
    if (text.characters.empty()) return;

    const Point start = along(place(origin), run.glyphs.front().x, *run.font);
    if (!isEnhanced()) return drawTextInCodePages(start, *run.font, text);
    // The text is stored as UTF-16, so no character set has to be chosen.
    constexpr int anyCharacterSet = 1;
    selectFont(*run.font, anyCharacterSet);
    drawText(start, text);
}

void MetafileCanvas::drawText(Point place, const Text& text) {
    // The text starts after the 8 bytes of the record head and 17 fields of 4 bytes: 8 + 68 = 76.
    constexpr int textStart = 76, compatible = 1;
    const float scale = 2540.0f / screenResolution;  // hundredths of a millimeter for each pixel
    std::string characters, content;
    appendText(characters, text.characters);
    // The advances after the text have to be aligned: 3 characters take 6 bytes, padded to 8, so
    // the advances start at 84.
    pad(characters, 4);
    // The right and bottom edges lie before the left and top ones, which marks the rectangle as
    // empty.
    for (int edge : {0, 0, -1, -1}) number(content, edge);
    number(content, compatible);
    // The scale is stored as the bits of a float, not as an integer.
    for (int axis = 0; axis < 2; ++axis) append(content, std::bit_cast<std::uint32_t>(scale), 4);
    number(content, place.x);
    number(content, place.y);
    number(content, static_cast<std::int64_t>(text.characters.size()));
    number(content, textStart);
    for (int value : {0, 0, 0, -1, -1}) number(content, value);
    number(content, static_cast<std::int64_t>(textStart + characters.size()));
    content += characters;
    for (int advance : text.advances) number(content, advance);
    record({84, 0}, content);
}

// Divides the text into parts, and draws each in the character set that can encode the longest part.
void MetafileCanvas::drawTextInCodePages(Point place, const RealFont& font, const Text& text) {
    for (std::size_t start = 0; start < text.characters.size();) {
        std::string bytes, advances;
        std::size_t end = start;
        int characterSet = 0, width = 0;
        for (const CharacterSet& candidate : characterSets) {
            const CodePage& codePage = CodePage::of(candidate.codePage);
            std::string encoded, widths;
            std::size_t next = start;
            int sum = 0;
            while (next < text.characters.size()) {
                const std::size_t length = characterAt(text.characters, next).length;
                const auto character =
                    codePage.encode(std::u16string_view(text.characters).substr(next, length));
                if (!character) break;
                encoded += *character;
                number(widths, text.advances[next]);
                // The advances count bytes here. A character of two bytes and 12 pixels gets 12,
                // 0.
                for (std::size_t i = 1; i < character->size(); ++i) number(widths, 0);
                sum += text.advances[next];
                next += length;
            }
            // Only a longer part replaces the best one. If a Cyrillic letter follows "ab" and 1252
            // can't encode it, 1252 reaches 2 characters and 1251 all 3, so the three are drawn
            // together in set 204.
            if (next <= end) continue;
            end = next;
            characterSet = candidate.number;
            bytes = std::move(encoded);
            advances = std::move(widths);
            width = sum;
            if (end == text.characters.size()) break;
        }
        // A question mark with the width of the missing character keeps the rest of the text in
        // its place, and moves the loop forward.
        if (end == start) {  // no character set has this character
            bytes = '?';
            number(advances, width = text.advances[start]);
            end = start + characterAt(text.characters, start).length;
        }
        selectFont(font, characterSet);
        std::string content;
        // The position is listed with y first, in the order of the older format. The count is
        // taken before the padding, which must not be drawn.
        for (int value : {place.y, place.x, static_cast<int>(bytes.size()), 0}) number(content, value);
        pad(bytes, 2);
        record({0, 0x0A32}, content + bytes + advances);
        // Each part is a text of its own, so the next one starts where the advances of this one
        // end, also on a slanted baseline.
        place = along(place, width, font);
        start = end;
    }
}

}  // namespace rowvane
