#include "column/cell_text.h"
#include "column/column_gob.h"
#include "control/cell_buttons.h"
#include "control/cell_focus.h"
#include "control/painter.h"
#include "core/colors.h"
#include "core/table_block.h"
#include "platform/button_glyphs.h"
#include "platform/text_layout.h"

// Cells that are more than a text: check boxes, radio buttons, drop-down lists and masks with buttons.

namespace rowvane {

namespace {

GlyphState checkState(const CheckBoxStyle& style, std::u16string_view value) {
    auto is = [&](const std::u16string& wanted) { return !wanted.empty() && wanted == value; };
    if (is(style.on)) return GlyphState::On;
    if (is(style.off)) return GlyphState::Off;
    if (is(style.other)) return GlyphState::Third;
    return style.off.empty() ? GlyphState::On : GlyphState::Off;
}

// A sign drawn with lines, for any size.
struct DrawnGlyph {
    Rect box;
    GlyphState state;
    Color frame, inside, mark;
};

void drawCheckBox(Canvas& canvas, const DrawnGlyph& glyph) {
    const Rect& box = glyph.box;
    const int line = std::max(box.width() / 13, 1);
    canvas.rectangle(box, {.style = Pen::Style::InsideFrame, .width = line, .color = glyph.frame},
                     {.color = glyph.inside});
    if (glyph.state == GlyphState::Off) return;
    auto at = [&](int x, int y) {  // in hundredths of the box
        return Point{box.left + box.width() * x / 100, box.top + box.height() * y / 100};
    };
    const Point tick[] = {at(22, 50), at(42, 72), at(80, 24)};
    canvas.polyline(tick, {.width = 2 * line, .color = glyph.mark});
}

void drawRadioButton(Canvas& canvas, const DrawnGlyph& glyph) {
    const Rect& box = glyph.box;
    canvas.ellipse(
        box, {.style = Pen::Style::InsideFrame, .width = std::max(box.width() / 13, 1), .color = glyph.frame},
        {.color = glyph.inside});
    const int inset = std::max(box.width() * 3 / 13, 2);
    const Rect dot{box.left + inset, box.top + inset, box.right - inset, box.bottom - inset};
    if (glyph.state != GlyphState::Off && !dot.isEmpty()) canvas.ellipse(dot, noPen, {.color = glyph.mark});
}

unsigned labelFlags(const RVColumnGob& gob) {
    return DT_SINGLELINE | DT_NOPREFIX | (gob.rightToLeft ? DT_RIGHT | DT_RTLREADING : 0u);
}

}  // namespace

// What shows behind the signs and buttons of a cell.
Color RVPainter::cellBackground(const TextLook& look) const {
    if (look.background) return *look.background;
    return isHighlighted_ ? GetSysColor(COLOR_HIGHLIGHT) : rvColorToRGB(instance_.color);
}

void RVPainter::drawGlyph(const CellGlyph& glyph, const TextLook& look) {
    const bool isCheckBox = glyph.kind == ButtonGlyph::CheckBox;
    const bool hasOwnLook = !instance_.printing && (!glyph.scales || glyph.isSunken);
    if (hasOwnLook) {
        const auto shape = glyph.isSunken ? GlyphLook::Sunken : GlyphLook::Flat;
        canvas_.drawImage(shrGetButtonGlyphBitmap(glyph.kind, glyph.state, glyph.background, shape),
                          glyph.corner);
        return;
    }
    const Point at = glyph.corner;
    const Color inside =
        glyph.state == GlyphState::Third ? GetSysColor(COLOR_3DLIGHT) : GetSysColor(COLOR_WINDOW);
    (isCheckBox ? drawCheckBox : drawRadioButton)(canvas_,
                                                  {.box = {at.x, at.y, at.x + glyph.size, at.y + glyph.size},
                                                   .state = glyph.state,
                                                   .frame = look.color,
                                                   .inside = inside,
                                                   .mark = look.color});
}

void RVPainter::paintCheckBox(const RVColumnGob& gob, const Rect& rect, std::int32_t row, TextLook look) {
    constexpr int centred = 2;
    const int size = buttonGlyphSize(instance_, gob, look.lineHeight());
    const CheckBoxParts parts = checkBoxParts(gob, rect, size, look.alignment == centred);
    const Color background = cellBackground(look);
    if (std::exchange(look.background, std::nullopt)) canvas_.fillRect(rect, {.color = background});
    drawText(look, gob.checkBox.text, parts.caption, labelFlags(gob));
    CanvasState state(canvas_);
    canvas_.clip(rect);
    drawGlyph({.kind = ButtonGlyph::CheckBox,
               .state = checkState(gob.checkBox, storedText(instance_, gob, row)),
               .corner = parts.box,
               .size = size,
               .background = background,
               .isSunken = gob.checkBox.threeD,
               .scales = gob.checkBox.scale},
              look);
}

void RVPainter::paintRadioButtons(const RVColumnGob& gob, const Rect& rect, std::int32_t row, TextLook look) {
    const auto& entries = instance_.table->codeTable(gob.column).entries();
    if (entries.size() < 2) return;
    const Color background = cellBackground(look);
    if (std::exchange(look.background, std::nullopt)) canvas_.fillRect(rect, {.color = background});
    const int size = buttonGlyphSize(instance_, gob, look.lineHeight());
    const RadioButtonGrid grid(gob, rect, static_cast<int>(entries.size()));
    if (grid.isEmpty()) return;

    const int chosen = chosenRadioButton(instance_, gob, row);
    for (int i = 0; i < static_cast<int>(entries.size()); ++i) {
        const Rect button = grid.button(i, look.lineHeight());
        if (button.isEmpty()) continue;
        const RadioButtonParts parts = radioButtonParts(gob, button, size);
        drawText(look, entries[static_cast<std::size_t>(i)].display, parts.label, labelFlags(gob));
        drawGlyph({.kind = ButtonGlyph::RadioButton,
                   .state = i == chosen ? GlyphState::On : GlyphState::Off,
                   .corner = parts.glyph,
                   .size = size,
                   .background = background,
                   .isSunken = gob.radioButtons.threeD,
                   .scales = gob.radioButtons.scale},
                  look);
    }
}

// Whether the user is in this cell and may change it.
bool RVPainter::isBeingEdited(const RVColumnGob& gob, std::int32_t row) const {
    const RVTableBlock& table = *instance_.table;
    if (!isOnScreen() || table.currentColumn != gob.column ||
        table.currentRow + table.currentRowInDetail != row || gob.tabSequence == 0)
        return false;
    return hasFocus(instance_) && number(gob.protect) == 0;
}

void RVPainter::drawArrowButton(const ArrowButton& button, Color background) {
    canvas_.fillRect(button.outer, {.color = background});
    if (button.inner.isEmpty()) return;
    canvas_.fillRect(button.inner, {.color = GetSysColor(COLOR_BTNFACE)});
    if (button.border > 0) borders_.DrawBorder(canvas_, BorderStyle::ButtonUp, button.inner, {});

    // A triangle of lines, each shorter than the one above it.
    const int factor = static_cast<int>(borders_.factorX()), line = factor >= 3 ? (factor + 1) / 2 : 1;
    const int width = button.inner.width(), height = button.inner.height();
    const int size = std::max(std::min(std::max(2 * width / 3, 2), std::max(2 * height - 1, 2)), 2);
    const int base = std::max(size / 2 * 2 - 1, 2);
    int y = button.inner.top + (height - size / 2 + 1) / 2;
    int left = button.inner.left + (width - base) / 2;
    for (int right = left + base; left < right; left += line, right -= line, y += line)
        canvas_.fillRect({left, y, right, y + line}, {.color = 0});
}

void RVPainter::paintDropDown(const RVColumnGob& gob, const Rect& rect, std::int32_t row, TextLook look) {
    const DropDownStyle style = dropDownStyle(gob);
    Rect place = rect;
    if (!style.showList) {
        const ArrowButton button = arrowButton(borders_, gob, rect);
        drawArrowButton(button, cellBackground(look));
        (gob.rightToLeft ? place.left : place.right) = button.textEdge;
    }
    if (look.background) canvas_.fillRect(place, {.color = *std::exchange(look.background, std::nullopt)});
    place.left += rvScaleAtLeastOne(style.allowEdit || style.showList ? 1 : 2, borders_.factorX());
    text_.clear();
    if (const Color formatColor = rvCellText(text_, instance_, gob, row); formatColor != 0)
        look.color = rvColorToRGB(formatColor);
    drawText(look, text_, place, DT_NOPREFIX | (gob.rightToLeft ? DT_RIGHT | DT_RTLREADING : 0u));
}

// The buttons of a mask stand at the end of the cell, and the text in what is left.
Rect RVPainter::drawMaskButtons(const RVColumnGob& gob, Rect rect, const TextLook& look) {
    if (!isOnScreen()) return rect;
    const Color background = cellBackground(look);
    const Rect cell = rect;
    if (gob.editMask.spin) {
        rect.right -= shrSpinGetButtonWidth();
        shrSpinDrawButtons(canvas_, {rect.right, cell.top, cell.right, cell.bottom}, background);
        rect.right -= 2;
    } else if (gob.editMask.calendar) {
        rect.right -= shrCalendarGetButtonWidth();
        shrCalendarDrawButton(canvas_, {rect.right, cell.top, cell.right, cell.bottom}, background);
    }
    return rect;
}

}  // namespace rowvane
