#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/draw/canvas.h"

namespace rowvane {

// The two kinds of files in which other programs take drawings: numbers have 16 bits in the older one, and
// texts are in code pages.
enum class MetafileForm : std::uint8_t { Windows, Enhanced };

// Writes each call as a record of a metafile, so that texts stay texts and lines stay lines. Texts keep the
// widths that their letters have here.
class MetafileCanvas : public Canvas {
 public:
    // The size in pixels of the screen; below 32768 on both sides.
    MetafileCanvas(MetafileForm form, Size size);

    // The numbers of a record in both forms.
    struct Call;

    // The whole metafile. Nothing can be drawn any more.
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
    // What save and restore keep.
    struct State {
        Point origin;
        int pen = -1, brush = -1, font = -1;
        int backgroundMode = 0;
        Color backgroundColor = 0xFFFFFF, textColor = 0;
    };
    // Some characters of a run and how far each moves on.
    struct Text {
        std::u16string characters;
        std::vector<int> advances;
    };

    bool isEnhanced() const { return form_ == MetafileForm::Enhanced; }
    void number(std::string& target, std::int64_t value) const;  // as wide as the form has it
    void record(const Call& call, std::string_view content);
    void record(const Call& call, std::initializer_list<int> numbers);
    // Leave out what is in force already.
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
    bool isIncomplete_ = false;                     // restore() had no memory, and may not fail
    std::uint32_t count_ = 0, longest_ = 0;         // of the records
    std::unordered_map<std::string, int> objects_;  // pens, brushes and fonts by what makes them
    State state_;
    std::vector<State> saved_;
};

// What stands in front of a Windows metafile in a file; the size is in hundredths of a millimetre.
std::string placeableHeader(Size size);

// A length on the screen in hundredths of a millimetre.
int hundredthsOfMillimetre(int pixels);

}  // namespace rowvane
