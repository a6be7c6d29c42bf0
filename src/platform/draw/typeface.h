#pragma once

#include <hb.h>

#include <compare>
#include <string>

typedef struct _cairo_font_face cairo_font_face_t;

namespace rowvane {

// Properties of the requested style that a font file lacks. They are simulated when the text is drawn.
struct AddedStyle {
    bool bold = false;
    bool slanted = false;

    auto operator<=>(const AddedStyle&) const = default;
};

// One font of a file, with the weight of a variable font and the simulated properties.
struct FontFile {
    std::string path;
    int index = 0;
    int weight = 0;  // of a variable font; otherwise 0
    AddedStyle added;

    auto operator<=>(const FontFile&) const = default;
};

// A font file that stays open for shaping, drawing and embedding until the process ends.
class Typeface {
 public:
    explicit Typeface(FontFile file);
    ~Typeface() = delete;
    Typeface(const Typeface&) = delete;

    const FontFile& file() const { return file_; }
    AddedStyle added() const { return file_.added; }
    hb_face_t* face() const { return face_; }
    // Measures in units of the font. unitsPerEm() of them are one em.
    hb_font_t* unscaledFont() const { return unscaledFont_; }
    int unitsPerEm() const { return unitsPerEm_; }
    cairo_font_face_t* cairoFace() const { return cairoFace_; }  // null if the outlines can't be read
    bool has(char32_t character) const;
    // Returns a font with this scale for shaping. The caller destroys it.
    hb_font_t* scaledFont(int scaleX, int scaleY) const;

 private:
    FontFile file_;
    hb_face_t* face_;
    hb_font_t* unscaledFont_;
    int unitsPerEm_;
    cairo_font_face_t* cairoFace_ = nullptr;
};

}  // namespace rowvane
