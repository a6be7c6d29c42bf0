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

// The positions of the parts of check boxes, radio buttons and drop-down cells. They are used for painting,
// for the focus rectangle and for clicks.

// Returns the state of a check box for an item. The text must come from storedText().
GlyphState checkState(const CheckBoxStyle&, std::u16string_view storedText);
// Returns the index of the radio button that the item selects, or the number of buttons if it selects none.
int chosenRadioButton(RVInstance&, const RVColumnGob&, std::int32_t row);

// Returns the width and height of a check box or radio button. On paper, or if the column scales its buttons,
// they are as high as a line of text. Otherwise, they have the size that the desktop uses.
int buttonGlyphSize(const RVInstance&, const RVColumnGob&, int lineHeight);

struct CheckBoxParts {
    Point box;
    Rect caption;
};
CheckBoxParts checkBoxParts(const RVColumnGob&, const Rect& cell, int glyphSize, bool isCentered);

// The arrangement of radio buttons in their cell. They fill one column after the other.
class RadioButtonGrid {
 public:
    RadioButtonGrid(const RVColumnGob&, const Rect& cell, int count);

    bool isEmpty() const { return width_ <= 0 || height_ <= 0; }
    // Returns the line of text with the button, over the full width of its column.
    Rect button(int index, int lineHeight) const;
    // Returns the whole area of a button.
    Rect area(int index) const { return button(index, height_); }
    // Returns the index of the button at a point of the cell. It can be larger than that of the last button.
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

// The arrow button at the end of a cell, which opens a list.
struct ArrowButton {
    Rect outer, inner;
    int border = 0;    // around the inner rectangle
    int textEdge = 0;  // the edge of the button at which the text ends, or begins in a right-to-left cell
};
ArrowButton arrowButton(const RVPaintAccentHelper&, const RVColumnGob&, const Rect& cell);

// The common properties of drop-down lists and drop-down reports.
struct DropDownStyle {
    bool isDropDown = false, allowEdit = false, showList = false, useAsBorder = false;
};
DropDownStyle dropDownStyle(const RVColumnGob&);
// Returns the widest border that an object can have. Lists without a border get one during editing.
BorderStyle widestBorder(const RVGob&, BorderStyle own);

}  // namespace rowvane
