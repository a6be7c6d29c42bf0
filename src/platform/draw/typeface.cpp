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

Typeface::Typeface(FontFile file) : file_(std::move(file)) {
    hb_blob_t* blob = hb_blob_create_from_file(file_.path.c_str());
    face_ = hb_face_create(blob, static_cast<unsigned>(file_.index));
    hb_blob_destroy(blob);
    hb_face_make_immutable(face_);
    unitsPerEm_ = static_cast<int>(hb_face_get_upem(face_));
    unscaledFont_ = scaledFont(unitsPerEm_, unitsPerEm_);
    FT_Face outlines = nullptr;
    if (FT_New_Face(library(), file_.path.c_str(), file_.index, &outlines) != 0) return;
    cairoFace_ = cairo_ft_font_face_create_for_ft_face(outlines, 0);
    if (file_.added.bold) cairo_ft_font_face_set_synthesize(cairoFace_, CAIRO_FT_SYNTHESIZE_BOLD);
}

hb_font_t* Typeface::scaledFont(int scaleX, int scaleY) const {
    hb_font_t* font = hb_font_create(face_);
    hb_font_set_scale(font, scaleX, scaleY);
    if (file_.weight) {
        const hb_variation_t weight{HB_TAG('w', 'g', 'h', 't'), static_cast<float>(file_.weight)};
        hb_font_set_variations(font, &weight, 1);
    }
    hb_font_make_immutable(font);
    return font;
}

bool Typeface::has(char32_t character) const {
    hb_codepoint_t glyph = 0;
    return hb_font_get_nominal_glyph(unscaledFont_, character, &glyph) && glyph != 0;
}

}  // namespace rowvane
