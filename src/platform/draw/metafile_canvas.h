#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/draw/canvas.h"

namespace rowvane {

// The two file formats in which other programs accept drawings. In the older one (Windows), numbers have 16
// bits, and text is in code pages.
enum class MetafileForm : std::uint8_t { Windows, Enhanced };

// Writes each call as a record of a metafile, so that text and lines can still be edited in other programs.
// Text keeps the character widths of this computer.
class MetafileCanvas : public Canvas {
 public:
    // `size` is the size of the drawing in pixels. Both sides must be below 32768.
    MetafileCanvas(MetafileForm form, Size size);

    // The type of a record in both formats.
    struct Call;

    // Returns the complete metafile. Nothing can be drawn afterwards.
    std::string finish();

    const DeviceFacts& device() const override { return device_; }
    void save() override;
    void restore() override;
    void moveOrigin(int dx, int dy) override;
    using Canvas::clip;
    void clip(const Region& region) override;
    void fillRect(const Rect& rectangle, const Brush& brush) override;
    void polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) override;
    void polyline(std::span<const Point> points, const Pen& pen) override;
    void roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) override;
    void invertRect(const Rect& rectangle) override;
    using Canvas::drawImage;
    void drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) override;
    void drawGlyphs(Point origin, const GlyphRun& run, Color color) override;

 private:
    // The state that save() stores.
    struct State {
        Point origin;
        int pen = -1, brush = -1, font = -1;
        int backgroundMode = 0;
        Color backgroundColor = 0xFFFFFF, textColor = 0;
    };
    // Characters of a run, and the advance of each.
    struct Text {
        std::u16string characters;
        std::vector<int> advances;
    };

    bool isEnhanced() const { return form_ == MetafileForm::Enhanced; }
    // Appends a number with the width that the format requires.
    void number(std::string& target, std::int64_t value) const;
    void record(const Call& call, std::string_view content);
    void record(const Call& call, std::initializer_list<int> numbers);
    // Write a record only if the value differs from the current one.
    void set(const Call& call, int value, int& current);
    void setColor(const Call& call, Color color, Color& current);
    int objectOf(const Call& call, const std::string& content);
    void selectLook(const Pen& pen, const Brush& brush);
    void selectFont(const RealFont& font, int characterSet);
    Point place(Point point) const;
    Rect place(const Rect& rectangle) const;
    void points(const Call& call, std::span<const Point> points);
    void drawPixels(const Image& image, const Rect& source, const Rect& target, std::uint32_t operation);
    void drawText(Point place, const Text& text);
    void drawTextInCodePages(Point place, const RealFont& font, const Text& text);

    MetafileForm form_;
    DeviceFacts device_;
    Size size_;
    std::string records_;
    bool isIncomplete_ = false;                     // restore() couldn't allocate memory, and must not throw
    std::uint32_t count_ = 0, longest_ = 0;         // of the records
    std::unordered_map<std::string, int> objects_;  // numbers of pens, brushes and fonts by their definition
    State state_;
    std::vector<State> saved_;
};

// Returns the header for a Windows metafile that is stored in a file. The size is in hundredths of a
// millimeter.
std::string placeableHeader(Size size);

// Converts a length on the screen to hundredths of a millimeter.
int hundredthsOfMillimeter(int pixels);

}  // namespace rowvane
