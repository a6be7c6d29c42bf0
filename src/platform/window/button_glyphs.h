#pragma once

#include "platform/draw/canvas.h"
#include "platform/draw/system_table.h"

// The small signs that cells draw themselves: check boxes, radio buttons, tree boxes, and the buttons at the
// right end of a cell.
namespace rowvane {

enum class ButtonGlyph : std::uint8_t { CheckBox = 2, RadioButton = 4 };
enum class GlyphState : std::uint8_t { Off, On, Third };
enum class GlyphLook : std::uint8_t { Flat, Sunken, Hot };

// Width and height of check boxes and radio buttons on the screen.
constexpr int shrGetButtonGlyphSize() {
    return 13;
}
void shrDrawButtonGlyph(Canvas& canvas, Point corner, ButtonGlyph kind, GlyphState state, GlyphLook look);

enum class TreeBox : std::uint8_t { Expanded, Collapsed };
void shrDrawTreeBox(Canvas& canvas, const Rect& box, TreeBox state);

// Makes what is drawn there look out of use.
void shrDrawDisabledArea(Canvas& canvas, const Rect& area);

// A strip of this width at the right end of the cell holds the spin buttons or that of the calendar.
constexpr int shrSpinGetButtonWidth() {
    return GetSystemMetrics(SM_CXVSCROLL);
}
constexpr int shrCalendarGetButtonWidth() {
    return GetSystemMetrics(SM_CXVSCROLL);
}
// Signs on paper are drawn with lines so many times as thick.
void shrSpinDrawButtons(Canvas& canvas, const Rect& strip, Color background, double factor = 1);
void shrCalendarDrawButton(Canvas& canvas, const Rect& strip, Color background, double factor = 1);

}  // namespace rowvane
