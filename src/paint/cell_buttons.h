#pragma once

#include <cstdint>
#include <string_view>

#include "layout/borders.h"
#include "platform/draw/geometry.h"

namespace rowvane {

class RVColumnGob;
class RVGob;
struct CheckBoxStyle;
enum class GlyphState : std::uint8_t;

// Where the parts of check boxes, radio buttons and drop-down cells lie: for painting them, for the focus and
// for clicks.

// What a check box shows for the text of storedText().
GlyphState checkState(const CheckBoxStyle&, std::u16string_view storedText);
// The radio button that the row's value chooses; their number when there is none.
int chosenRadioButton(RVInstance&, const RVColumnGob&, std::int32_t row);

// The square sign of a check box or radio button: as large as a line of text on paper or when the column says
// so, else as the desktop has it.
int buttonGlyphSize(const RVInstance&, const RVColumnGob&, int lineHeight);

struct CheckBoxParts {
    Point box;
    Rect caption;
};
CheckBoxParts checkBoxParts(const RVColumnGob&, const Rect& cell, int glyphSize, bool isCentred);

// Radio buttons fill the columns of their cell one after the other.
class RadioButtonGrid {
 public:
    RadioButtonGrid(const RVColumnGob&, const Rect& cell, int count);

    bool isEmpty() const { return width_ <= 0 || height_ <= 0; }
    // The line of a button over its whole width.
    Rect button(int index, int lineHeight) const;
    // All that belongs to a button.
    Rect area(int index) const { return button(index, height_); }
    // The button at a point of the cell; may lie behind the last one.
    int at(Point) const;

 private:
    Rect cell_;
    int rows_ = 0, width_ = 0, height_ = 0;
};
struct RadioButtonParts {
    Point glyph;
    Rect label;
};
RadioButtonParts radioButtonParts(const RVColumnGob&, const Rect& button, int glyphSize);

// The arrow button that opens a list, at the end of a cell.
struct ArrowButton {
    Rect outer, inner;
    int border = 0;    // around the inner rectangle
    int textEdge = 0;  // where the text has to end, or to begin at the right of the button
};
ArrowButton arrowButton(const RVPaintAccentHelper&, const RVColumnGob&, const Rect& cell);

// What drop-down lists and drop-down reports have in common.
struct DropDownStyle {
    bool isDropDown = false, allowEdit = false, showList = false, useAsBorder = false;
};
DropDownStyle dropDownStyle(const RVColumnGob&);
// The border of an object at its widest: lists without one get it while people are in them.
BorderStyle widestBorder(const RVGob&, BorderStyle own);

}  // namespace rowvane
