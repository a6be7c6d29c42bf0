#ifndef ROWVANE_EDIT_TEXT_H
#define ROWVANE_EDIT_TEXT_H

/* The text that a user is typing into the current cell: for menus with Cut, Copy and Paste, and for scripts.
 *
 * Characters and lines count from 1. Without a field in which somebody types, all answer -1, or null where the
 * answer is a text. Texts belong to the caller: see rvStgFree. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Work on the selected characters and answer how many they are. */
RV_API int32_t RV_Clear(RVHandle control);
RV_API int32_t RV_Copy(RVHandle control);
RV_API int32_t RV_Cut(RVHandle control);
/* How many characters were put in. */
RV_API int32_t RV_Paste(RVHandle control);
/* Puts a text in place of the selected one. Its length */
RV_API int32_t RV_ReplaceText(RVHandle control, const char16_t *text);
/* 1, or -1 when there is nothing to undo. */
RV_API int32_t RV_Undo(RVHandle control);
/* 1 or 0, also without a field. */
RV_API int32_t RV_CanUndo(RVHandle control);

/* Selects characters, or with length 0 puts the caret there. How many are selected now */
RV_API int32_t RV_SelectText(RVHandle control, int32_t start, int32_t length);
RV_API char16_t *RV_SelectedText(RVHandle control);
RV_API int32_t RV_SelectedLength(RVHandle control);
/* The first selected character, or the one behind the caret. */
RV_API int32_t RV_SelectedStart(RVHandle control);
RV_API int32_t RV_Position(RVHandle control);

/* The line with the caret, its text, and how many there are; 0 for an empty text. */
RV_API int32_t RV_SelectedLine(RVHandle control);
/* Puts the caret where the selection began. */
RV_API char16_t *RV_TextLine(RVHandle control);
RV_API int32_t RV_LineCount(RVHandle control);
/* Moves the text up by so many lines and answers the first that can be seen; -1 for a field of one line. */
RV_API int32_t RV_Scroll(RVHandle control, int32_t lines);

#ifdef __cplusplus
}
#endif
#endif
