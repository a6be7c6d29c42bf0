#pragma once

#include "platform/draw/canvas.h"
#include "platform/draw/system_table.h"

// Draws the small controls inside cells: check boxes, radio buttons, tree boxes, and the buttons at the right
// edge of a cell.
namespace rowvane {

enum class ButtonGlyph : std::uint8_t { CheckBox = 2, RadioButton = 4 };
enum class GlyphState : std::uint8_t { Off, On, Third };
enum class GlyphStyle : std::uint8_t { Flat, Sunken, Hot };

// Returns the width and height of check boxes and radio buttons on the screen.
constexpr int shrGetButtonGlyphSize() {
    return 13;
}
void shrDrawButtonGlyph(Canvas& canvas, Point corner, ButtonGlyph kind, GlyphState state, GlyphStyle look);

enum class TreeBox : std::uint8_t { Expanded, Collapsed };
void shrDrawTreeBox(Canvas& canvas, const Rect& box, TreeBox state);

// Makes an area that is already drawn look disabled.
void shrDrawDisabledArea(Canvas& canvas, const Rect& area);

// Return the width of the strip at the right edge of a cell that contains the spin buttons or the calendar
// button.
constexpr int shrSpinGetButtonWidth() {
    return GetSystemMetrics(SM_CXVSCROLL);
}
constexpr int shrCalendarGetButtonWidth() {
    return GetSystemMetrics(SM_CXVSCROLL);
}
// `factor` makes the lines thicker on paper.
void shrSpinDrawButtons(Canvas& canvas, const Rect& strip, Color background, double factor = 1);
void shrCalendarDrawButton(Canvas& canvas, const Rect& strip, Color background, double factor = 1);

}  // namespace rowvane
