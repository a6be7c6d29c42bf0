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

// One font file, open for shaping, drawing and embedding until the process ends.
class Typeface {
 public:
    Typeface(std::string file, int index, AddedStyle added);
    ~Typeface() = delete;
    Typeface(const Typeface&) = delete;

    const std::string& file() const { return file_; }
    int index() const { return index_; }
    AddedStyle added() const { return added_; }
    hb_face_t* face() const { return face_; }
    // Measures in the units of the font, unitsPerEm to the em.
    hb_font_t* unscaledFont() const { return unscaledFont_; }
    int unitsPerEm() const { return unitsPerEm_; }
    cairo_font_face_t* cairoFace() const { return cairoFace_; }  // null when the outlines can't be read
    bool has(char32_t character) const;

 private:
    std::string file_;
    int index_;
    AddedStyle added_;
    hb_face_t* face_;
    hb_font_t* unscaledFont_;
    int unitsPerEm_;
    cairo_font_face_t* cairoFace_ = nullptr;
};

}  // namespace rowvane
