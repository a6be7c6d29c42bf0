#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "expr/text_pieces.h"
#include "paint/cell_look.h"

namespace rowvane {

class RVGob;
class RVInstance;
class RVLineGob;
class RVPaintContext;
class RVRectGob;
struct RVPen;

// What an object shows on the evaluation row, for pages that are texts.
struct CellContent : CellLook {
    std::u16string text;
    std::u16string sign;     // a check box or radio buttons, in place of the text where signs can be shown
    bool isPicture = false;  // the text is its address
    std::u16string link, linkTarget;
};

// Whether the object is of a kind that such pages have: texts, columns, computed fields, pictures, buttons,
// other reports, and graphs where the page is to show them.
bool hasCellContent(const RVInstance&, const RVGob&);
// Nothing for a hidden object.
std::optional<CellContent> cellContent(RVInstance&, RVPaintContext&, const RVGob&);
// Returns the distance that browsers keep between text and the sides of its place, in pixels. It is smaller
// than textMargin if the text needs the room. `pixel` is the size of a pixel in the units of the place.
int paddingBeside(const RVInstance&, const CellContent&, const Rect& place, double pixel = 1);
// Where pages find a picture: what the program answers, or the name in the definition.
std::u16string pictureAddress(const RVInstance&, const TextPieces&);
// The text of a label: "&File" underlines its F on the screen, "&&" is a "&", and "&nbsp;" a blank.
std::u16string withoutAccessKeys(std::u16string_view);
// Between the letters of a text that may have several lines. Browsers make them a little wider or narrower
// than those that were measured: without some room it may need another line, for which there is no place.
inline constexpr std::u16string_view letterSpacing = u"-.02em";
// With what a shape is filled; none when what is behind it can be seen.
std::optional<Color> fillColor(const RVInstance&, const RVRectGob&);
// How a pen draws, as styles of borders have it.
struct Outline {
    int width = 0;                      // 0: nothing is drawn
    std::u16string_view style, dashes;  // the latter as drawings have it, "3 3"
    Color color = 0;
};
// Dashes are as wide as a pixel.
Outline outlineOf(const RVInstance&, const RVPen&, int pixel = 1);
// How a line runs through its place: as a bar when it is flat or upright, otherwise from corner to corner.
struct LineRun {
    bool isFlat = false, isUpright = false;
    bool falls = false;  // to the right
    Rect bar;
};
LineRun runOf(const RVInstance&, const RVLineGob&, const Rect& place, int width);

}  // namespace rowvane
