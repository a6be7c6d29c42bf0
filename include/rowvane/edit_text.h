#ifndef ROWVANE_EDIT_TEXT_H
#define ROWVANE_EDIT_TEXT_H

/* The text in the editor, which is the field in which the user edits the current cell. Use these functions for menus
 * with Cut, Copy and Paste, and for scripts.
 *
 * Characters and lines are numbered from 1. If the control has no editor, because it has no window or no current cell,
 * the functions return RV_ERR_FAILED, or null if they return a string. The caller frees strings with rvStgFree. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Clipboard and undo --------------------------------------------------------------------------------- */

/* Deletes, copies or cuts the selected characters. Returns their number. */
RV_API int32_t RV_Clear(RVHandle control);
RV_API int32_t RV_Copy(RVHandle control);
RV_API int32_t RV_Cut(RVHandle control);
/* Replaces the selected characters with the text in the clipboard. Returns the number of inserted characters. */
RV_API int32_t RV_Paste(RVHandle control);
/* Replaces the selected characters. RV_Undo doesn't undo this. Returns the length of `text`. */
RV_API int32_t RV_ReplaceText(RVHandle control, const char16_t *text);
/* Undoes the last change. Returns 1, or RV_ERR_FAILED if there is nothing to undo. */
RV_API int32_t RV_Undo(RVHandle control);
/* Returns 1 if there is a change to undo, otherwise 0, also if there is no editor. */
RV_API int32_t RV_CanUndo(RVHandle control);

/* --- Selection and caret -------------------------------------------------------------------------------- */

/* Selects `length` characters, beginning with character `start`. If `length` is 0, moves the caret before this
 * character.
 *
 * Returns the number of selected characters. */
RV_API int32_t RV_SelectText(RVHandle control, int32_t start, int32_t length);
/* Returns the selected text. */
RV_API char16_t *RV_SelectedText(RVHandle control);
/* Returns the number of selected characters. */
RV_API int32_t RV_SelectedLength(RVHandle control);
/* Returns the number of the first selected character, or of the character after the caret if nothing is selected. */
RV_API int32_t RV_SelectedStart(RVHandle control);
/* Same as RV_SelectedStart. */
RV_API int32_t RV_Position(RVHandle control);

/* --- Lines ---------------------------------------------------------------------------------------------- */

/* Returns the number of the line that contains the caret. */
RV_API int32_t RV_SelectedLine(RVHandle control);
/* Returns the text of the line that contains the caret. Ends the selection: the caret moves to its beginning. */
RV_API char16_t *RV_TextLine(RVHandle control);
/* Returns the number of lines, or 0 if the text is empty. */
RV_API int32_t RV_LineCount(RVHandle control);
/* Scrolls down by a number of lines, or up if `lines` is negative.
 *
 * Returns the number of the first visible line, or RV_ERR_FAILED if the editor has only one line. */
RV_API int32_t RV_Scroll(RVHandle control, int32_t lines);

#ifdef __cplusplus
}
#endif
#endif
