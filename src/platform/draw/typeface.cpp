#include "platform/draw/typeface.h"

#include <cairo-ft.h>
#include <hb-ot.h>

#include <utility>

namespace rowvane {

namespace {

FT_Library library() {
    static const FT_Library library = [] {
        FT_Library opened = nullptr;
        FT_Init_FreeType(&opened);
        return opened;
    }();
    return library;
}

}  // namespace

Typeface::Typeface(std::string file, int index, AddedStyle added)
    : file_(std::move(file)), index_(index), added_(added) {
    hb_blob_t* blob = hb_blob_create_from_file(file_.c_str());
    face_ = hb_face_create(blob, static_cast<unsigned>(index));
    hb_blob_destroy(blob);
    hb_face_make_immutable(face_);
    unitsPerEm_ = static_cast<int>(hb_face_get_upem(face_));
    unscaledFont_ = hb_font_create(face_);
    hb_font_set_scale(unscaledFont_, unitsPerEm_, unitsPerEm_);
    hb_font_make_immutable(unscaledFont_);
    FT_Face outlines = nullptr;
    if (FT_New_Face(library(), file_.c_str(), index_, &outlines) != 0) return;
    cairoFace_ = cairo_ft_font_face_create_for_ft_face(outlines, 0);
    if (added_.bold) cairo_ft_font_face_set_synthesize(cairoFace_, CAIRO_FT_SYNTHESIZE_BOLD);
    if (added_.slanted) cairo_ft_font_face_set_synthesize(cairoFace_, CAIRO_FT_SYNTHESIZE_OBLIQUE);
}

bool Typeface::has(char32_t character) const {
    hb_codepoint_t glyph = 0;
    return hb_font_get_nominal_glyph(unscaledFont_, character, &glyph) && glyph != 0;
}

}  // namespace rowvane
