#include "paint/cell_buttons.h"

#include <algorithm>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/cell_text.h"
#include "objects/column_gob.h"
#include "platform/window/button_glyphs.h"

namespace rowvane {

namespace {

struct ButtonStyle {
    bool leftText, scale;
};
ButtonStyle buttonStyle(const RVColumnGob& gob) {
    return gob.editStyle == RVEditStyleKind::CheckBox
               ? ButtonStyle{gob.checkBox.leftText, gob.checkBox.scale}
               : ButtonStyle{gob.radioButtons.leftText, gob.radioButtons.scale};
}

// Returns the width of a check box or radio button, including the space next to it.
constexpr int room(int glyphSize) {
    return glyphSize + glyphSize / 2;
}

// Returns the part of a line that remains for the text.
Rect textBeside(const RVColumnGob& gob, Rect line, int glyphSize) {
    if (!buttonStyle(gob).leftText)
        line.left += room(glyphSize);
    else if (gob.rightToLeft)
        line.right -= 2 * glyphSize;
    return line;
}

}  // namespace

GlyphState checkState(const CheckBoxStyle& style, std::u16string_view value) {
    auto is = [&](const std::u16string& wanted) { return !wanted.empty() && wanted == value; };
    if (is(style.on)) return GlyphState::On;
    if (is(style.off)) return GlyphState::Off;
    if (is(style.other)) return GlyphState::Third;
    return GlyphState::Off;
}

int chosenRadioButton(RVInstance& instance, const RVColumnGob& gob, std::int32_t row) {
    const auto& entries = instance.table->codeTable(gob.column).entries();
    const auto chosen = std::ranges::find(entries, storedText(instance, gob, row), &RVCodeTable::Entry::data);
    return static_cast<int>(chosen - entries.begin());
}

int buttonGlyphSize(const RVInstance& instance, const RVColumnGob& gob, int lineHeight) {
    return instance.printRun.active || buttonStyle(gob).scale ? lineHeight : shrGetButtonGlyphSize();
}

CheckBoxParts checkBoxParts(const RVColumnGob& gob, const Rect& cell, int glyphSize, bool isCentered) {
    int left = cell.left;
    if (buttonStyle(gob).leftText)
        left = std::max(cell.left, cell.right - glyphSize);
    else if (isCentered && gob.checkBox.text.empty())
        left = std::max(cell.left, (cell.right - glyphSize + cell.left) / 2);
    return {{left, cell.top}, textBeside(gob, cell, glyphSize)};
}

RadioButtonGrid::RadioButtonGrid(const RVColumnGob& gob, const Rect& cell, int count) : cell_(cell) {
    const int columns = gob.radioButtons.columns;
    if (columns <= 0 || count <= 0) return;
    rows_ = (count + columns - 1) / columns;
    width_ = cell.width() / columns;
    height_ = cell.height() / rows_;
}

Rect RadioButtonGrid::button(int index, int lineHeight) const {
    const int left = cell_.left + index / rows_ * width_, top = cell_.top + index % rows_ * height_;
    const int line = std::max(top + height_ / 2 - lineHeight / 2, cell_.top);
    return {left, line, left + width_, std::min(line + lineHeight, cell_.bottom)};
}

int RadioButtonGrid::at(Point point) const {
    return (point.x - cell_.left) / width_ * rows_ + (point.y - cell_.top) / height_;
}

RadioButtonParts radioButtonParts(const RVColumnGob& gob, const Rect& button, int glyphSize) {
    constexpr int margin = 3;
    int left = button.left;
    if (buttonStyle(gob).leftText) left = std::max(left, button.right - 2 * glyphSize);
    return {{left + margin, button.top}, textBeside(gob, button, glyphSize)};
}

DropDownStyle dropDownStyle(const RVColumnGob& gob) {
    auto of = [](const auto& style) {
        return DropDownStyle{true, style.allowEdit, style.showList, style.useAsBorder};
    };
    switch (gob.editStyle) {
        case RVEditStyleKind::DropDownList:
            return of(gob.dropDownList);
        case RVEditStyleKind::DropDownReport:
            return of(gob.dropDownReport);
        default:
            return {};
    }
}

BorderStyle widestBorder(const RVGob& gob, BorderStyle own) {
    const bool isList = own == BorderStyle::None && gob.kind() == RVGobKind::Column &&
                        dropDownStyle(static_cast<const RVColumnGob&>(gob)).isDropDown;
    return isList ? BorderStyle::Box : own;
}

ArrowButton arrowButton(const RVPaintAccentHelper& borders, const RVColumnGob& gob, const Rect& cell) {
    const int width = rvScaleAtLeastOne(GetSystemMetrics(SM_CXVSCROLL), borders.factorX());
    const int height = std::max(cell.height() - 2, 1);
    int border = height <= 2   ? 0
                 : height <= 4 ? 1
                               : rvScaleAtLeastOne(2, std::min(borders.factorX(), borders.factorY()));
    if (height - 2 * border < 1) border = (height - 1) / 2;
    const int innerWidth = std::max(width - 2 * border, 0);
    // In cells in which the user can type, leave some space between the text and the button.
    const int reach = width + (dropDownStyle(gob).allowEdit ? innerWidth / 6 : 0);

    ArrowButton button{.border = border};
    const bool atLeft = gob.rightToLeft;
    button.textEdge = atLeft ? cell.left + reach : cell.right - reach;
    button.outer = {atLeft ? cell.left : button.textEdge, cell.top, atLeft ? button.textEdge : cell.right,
                    cell.bottom};
    const int innerLeft = atLeft ? cell.left + border : cell.right - border - innerWidth;
    button.inner = {innerLeft, cell.top + border, innerLeft + innerWidth, cell.bottom - border};
    return button;
}

}  // namespace rowvane
