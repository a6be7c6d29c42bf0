#include <algorithm>

#include "core/attributes/colors.h"
#include "core/definition/resource_name.h"
#include "objects/bitmap_gob.h"
#include "objects/button_actions.h"
#include "objects/button_gob.h"
#include "objects/groupbox_gob.h"
#include "paint/animated_picture.h"
#include "paint/painter.h"
#include "paint/print_job.h"
#include "platform/draw/resource_images.h"
#include "platform/draw/text_layout.h"
#include "platform/window/control_look.h"
#include "platform/window/window.h"

// Draws buttons, pictures and group boxes.

namespace rowvane {

namespace {

Rect shrunk(const Rect& rect, int by) {
    return {rect.left + by, rect.top + by, rect.right - by, rect.bottom - by};
}

// Returns the standard picture for the action of a button, or an empty picture if there is none.
const Image& defaultPicture(int action) {
    const ButtonAction* known = buttonAction(action);
    return resourceImage(known ? known->picture : 0);
}

}  // namespace

std::shared_ptr<Picture> RVPainter::picture(std::u16string_view name, Size size,
                                            const RVAttribute& transparentColor, const RVAttribute& rotation,
                                            const RVAttribute& page) {
    if (name.empty() || size.width <= 0 || size.height <= 0) return nullptr;
    const std::u16string file = resolveResourceName(instance_, name);
    PictureRequest request{
        .name = file, .size = size, .page = number(page), .detail = canvas_.pictureDetail()};
    if (rotation) request.rotation = number(rotation);
    if (transparentColor) {
        auto color = static_cast<RVColor>(number(transparentColor));
        if (!isTransparent(color)) request.transparentColor = rvColorToRGB(color);
    }
    auto loaded = view_.pictures.load(request);
    if (!loaded && instance_.printRun.active)
        reportMissing(instance_, file + u": This picture can't be read.");
    return loaded;
}

void RVPainter::drawPicture(const RVGob& gob, const std::shared_ptr<Picture>& image, Point corner) {
    const bool isCell = gob.kind() == RVGobKind::Column || gob.kind() == RVGobKind::Compute;
    const std::int32_t row = gob.band->kind() == RVBandKind::Detail ? instance_.evaluation.row : -1;
    shrPictureDraw(canvas_, *image, corner,
                   nextFrame(view_, {&gob, row}, image, isCell ? Advance::EveryPaint : Advance::WhenDue));
}

void RVPainter::paintBitmap(const RVBitmapGob& gob, const Rect& rect) {
    if (auto image = picture(text(gob.fileName), {rect.width(), rect.height()}, gob.transparentColor,
                             gob.rotation, gob.page))
        drawPicture(gob, image, {rect.left, rect.top});
    if (gob.invert && number(gob.invert) != 0) canvas_.invertRect(rect);
    // Draw the border last: some viewers enlarge pictures slightly.
    drawBorder(gob, borderOf(gob), rect, 0);
}

void RVPainter::paintButton(const RVButtonGob& gob, const Rect& rect) {
    if (instance_.print.preview ? !instance_.print.previewButtons
                                : instance_.printRun.active && !instance_.print.buttons)
        return;
    const bool isPressed = view_.pressedButton == &gob && view_.pressedRow == instance_.evaluation.row;
    const Rect face = shrunk(rect, borders_.GetBorderInsets(BorderStyle::ButtonUp).left);

    // A button has its own background, even in a selected row.
    TextLook look{cellAppearance(instance_, context_, gob)};
    const bool hasBackground = look.background.has_value();
    drawButton(canvas_, rect,
               isPressed                              ? ButtonLook::Pressed
               : isHot(gob, instance_.evaluation.row) ? ButtonLook::Default
               : gob.enabled                          ? ButtonLook::Usual
                                                      : ButtonLook::Disabled,
               isPressed ? std::nullopt : look.background, borders_.factorX());
    look.background = std::nullopt;

    const std::u16string_view fileName = text(gob.fileName);
    const Size size{face.width(), face.height()};
    if (gob.defaultPicture) {
        const Image& image = defaultPicture(number(gob.action));
        if (!image.pixels.empty() && !face.isEmpty())
            canvas_.drawImage(shrBitmapFitToRect(image, size), {face.left, face.top});
    } else if (auto image = picture(fileName, size, gob.transparentColor, gob.rotation, gob.page)) {
        drawPicture(gob, image, {face.left, face.top});
    }
    if (!gob.enabled && (gob.defaultPicture || !fileName.empty())) shrDrawDisabledArea(canvas_, face);

    constexpr unsigned down[] = {DT_VCENTER | DT_SINGLELINE, DT_SINGLELINE, DT_BOTTOM | DT_SINGLELINE,
                                 DT_WORDBREAK};
    constexpr unsigned across[] = {0, DT_RIGHT, DT_CENTER};
    const auto vertical = static_cast<std::size_t>(number(gob.verticalAlign));
    const unsigned flags = across[look.alignment] | down[vertical < std::size(down) ? vertical : 0];
    const std::u16string_view caption = text(gob.text);
    if (!gob.enabled) {
        look.color = 0xFFFFFF;  // looks engraved
        if (hasBackground)
            drawText(look, caption, {face.left + 2, face.top + 2, face.right, face.bottom}, flags);
        look.color = GetSysColor(COLOR_GRAYTEXT);
    }
    drawText(look, caption, face, flags);
}

// Draws a group box. Its upper line is at half the height of the caption, with a gap for it.
void RVPainter::paintGroupBox(const RVGroupBoxGob& gob, const Rect& rect) {
    TextLook look = textLook(gob);
    const std::u16string_view caption = text(gob.text);
    const int margin = rvScaleAtLeastOne(8, borders_.factorX());
    const Size size = caption.empty() ? Size{} : measureText({.font = look.font}, caption, 0, DT_SINGLELINE);
    Rect gap{rect.left + margin, rect.top, std::min(rect.right, rect.left + margin + size.width + margin / 2),
             rect.top + size.height};
    if (gob.rightToLeft)
        gap = {std::max(rect.left, rect.right - margin - size.width - margin / 2), gap.top,
               rect.right - margin, gap.bottom};
    const Rect frame{rect.left, rect.top + size.height / 2, rect.right, rect.bottom};

    if (look.background) {
        const Brush brush{.color = *std::exchange(look.background, std::nullopt)};
        canvas_.fillRect(frame, brush);
        if (!caption.empty()) canvas_.fillRect(gap, brush);
    }
    {
        CanvasState state(canvas_);
        if (!caption.empty()) {
            // Leave room around the frame, because its lines can be wider on paper.
            Region around(shrunk(frame, -margin));
            around.remove(gap);
            canvas_.clip(around);
        }
        drawBorder(gob, look.border, frame, look.borderColor);
    }
    const Rect place{gap.left + margin / 4, gap.top, gap.right - margin / 4, gap.bottom};
    drawText(look, caption, place, DT_SINGLELINE | (gob.rightToLeft ? DT_RTLREADING : 0u));
}

}  // namespace rowvane
