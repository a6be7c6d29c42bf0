#pragma once

#include <hb.h>

#include <compare>
#include <string>

typedef struct _cairo_font_face cairo_font_face_t;

namespace rowvane {

// What a font file lacks of the style that was asked for and is put on when it is drawn.
struct AddedStyle {
    bool bold = false;
    bool slanted = false;

    auto operator<=>(const AddedStyle&) const = default;
};

// One of the fonts in a file, at one weight where it has many, and what has to be put on it.
struct FontFile {
    std::string path;
    int index = 0;
    int weight = 0;  // of a variable font; 0: the font has only one
    AddedStyle added;

    auto operator<=>(const FontFile&) const = default;
};

// One font file, open for shaping, drawing and embedding until the process ends.
class Typeface {
 public:
    explicit Typeface(FontFile file);
    ~Typeface() = delete;
    Typeface(const Typeface&) = delete;

    const FontFile& file() const { return file_; }
    AddedStyle added() const { return file_.added; }
    hb_face_t* face() const { return face_; }
    // Measures in the units of the font, unitsPerEm to the em.
    hb_font_t* unscaledFont() const { return unscaledFont_; }
    int unitsPerEm() const { return unitsPerEm_; }
    cairo_font_face_t* cairoFace() const { return cairoFace_; }  // null when the outlines can't be read
    bool has(char32_t character) const;
    // A font at this scale, for shaping; the caller destroys it.
    hb_font_t* scaledFont(int scaleX, int scaleY) const;

 private:
    FontFile file_;
    hb_face_t* face_;
    hb_font_t* unscaledFont_;
    int unitsPerEm_;
    cairo_font_face_t* cairoFace_ = nullptr;
};

}  // namespace rowvane
