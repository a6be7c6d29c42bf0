#ifndef ROWVANE_WINDOW_H
#define ROWVANE_WINDOW_H

/* The window in which people see and edit the rows: its style, what stands where, the cell in which they type. */

#include "rowvane/input_events.h"
#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Styles that a program needs, beside those of RVControlStyle. */
enum RVWindowStyle {
    RV_STYLE_SCROLLS_AT_ONCE = 0x2,    /* while a thumb is dragged, not when it is released */
    RV_STYLE_SCROLL_ACROSS = 0x100000, /* with a scroll bar, when there is more to see */
    RV_STYLE_SCROLL_DOWN = 0x200000,
    RV_STYLE_VISIBLE = 0x10000000,
    RV_STYLE_CHILD = 0x40000000 /* lies in the window of another control, its parent */
};

/* Gives a compiled definition a window, which from then on owns it. Null when there is no window: a definition in the
 * data-store style then works without one. `menu` is the number of a child window; the module isn't used, nor the class
 * name, but for "QFGraph": see rowvane/graph.h. */
RV_API RVHandle rvCreateWindow(const char16_t *className, const char16_t *title, uint32_t style, int32_t x, int32_t y,
                               int32_t width, int32_t height, RVHandle parent, uintptr_t menu, void *module,
                               RVHandle control);
RV_API RVHandle rvCreateWindowEx(uint32_t exStyle, const char16_t *className, const char16_t *title, uint32_t style,
                                 int32_t x, int32_t y, int32_t width, int32_t height, RVHandle parent, uintptr_t menu,
                                 void *module, RVHandle control);
/* Shows a window that was made without RV_STYLE_VISIBLE (1), or hides it (0). 0 or -5 */
RV_API int32_t rvShowWindow(RVHandle window, int32_t show);
/* Puts it into another place, in pixels from the corner of its parent. At the top level people decide where it stands. 0
 * or -5 */
RV_API int32_t rvMoveWindow(RVHandle window, int32_t x, int32_t y, int32_t width, int32_t height);
/* People go on there: it gets the keys. 0 or -5 */
RV_API int32_t rvEnterWindow(RVHandle window);
/* Whether controls in the data-store style get a window all the same (1, as at first, or 0). Answers the value
 * before. */
RV_API int32_t rvSetDataStoreHWndBehavior(int32_t value);
/* The control in a window, which all functions take as they take the window; null when there is none. */
RV_API RVHandle rvGetProgram(RVHandle window);
/* Gives the window of a control another style, say with scroll bars. 0, -5 without a window */
RV_API int32_t rvStyleChange(RVHandle control, uint32_t style);
/* What the window of a control answers to a message: an RVControlMessage, an RVInputMessage or any other. */
RV_API intptr_t rvWinProc(RVHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam);

/* Pixels in the memory of the program, 0xAARRGGBB, row by row from the top. */
typedef struct RVPixels {
    uint32_t *pixels;
    int32_t width, height;
    int32_t stride; /* pixels from one row to the next */
} RVPixels;
/* Paints what the window of a control shows; its upper left corner is that of the pixels. Without an area only what
 * changed since it was painted last. 0 */
RV_API intptr_t rvPaintDC(RVHandle window, const RVPixels *device, const RVRect *area);

/* What marks the current row: 0 nothing, 1 a frame, 2 a hand, which stands so far from the corner of the row. 1, or -5
 * for a report inside another. Web pages show the frame, but no hand. */
RV_API int32_t rvSetRowFocusIndicator2(RVHandle control, int32_t kind, int32_t x, int32_t y);
/* The same with a picture from a file, also on web pages. RV_ERR_FAILED when a window can't load it. */
RV_API int32_t rvSetRowFocusIndicator(RVHandle control, const char16_t *picture, int32_t x, int32_t y);

/* What the buttons of a report do, with these numbers in definitions. */
enum RVAction {
    RV_ACTION_RETRIEVE_MEANWHILE = 1, /* people go on working while the database does */
    RV_ACTION_RETRIEVE = 2,
    RV_ACTION_CANCEL_RETRIEVE = 3,
    RV_ACTION_NEXT_PAGE = 4,
    RV_ACTION_PRIOR_PAGE = 5,
    RV_ACTION_FIRST_ROW = 6,
    RV_ACTION_LAST_ROW = 7,
    RV_ACTION_SORT = 8, /* people are asked, also for the next one */
    RV_ACTION_FILTER = 9,
    RV_ACTION_DELETE_ROW = 10,
    RV_ACTION_APPEND_ROW = 11,
    RV_ACTION_INSERT_ROW = 12,
    RV_ACTION_UPDATE = 13, /* and commits on a connection of the program */
    RV_ACTION_SAVE_ROWS_AS = 14,
    RV_ACTION_PRINT = 15,
    RV_ACTION_PREVIEW = 16, /* on and off, also the next ones */
    RV_ACTION_PREVIEW_RULERS = 17,
    RV_ACTION_QUERY_MODE = 18,
    RV_ACTION_QUERY_SORT = 19,
    RV_ACTION_QUERY_CLEAR = 20
};
/* Does it in a control with a window, and answers what RV_EVENT_BUTTON_CLICKED tells as its result. */
RV_API intptr_t rvRunAction(RVHandle control, int32_t action);
/* RV_ACTION_RETRIEVE_MEANWHILE with the arguments of the last time: people are asked only when there was none. */
RV_API intptr_t rvReload(RVHandle control);

/* --- What stands where ---------------------------------------------------------------------------------- */

/* Fill in what lies under the mouse, with a tab and the row: "detail\t3", "header.1\t3", "tree.level.1\t3"; or the name
 * of an object, and an empty text where there is none. A text that takes all `length` characters stays without a zero.
 * RV_DONE, -5 without a window */
RV_API int32_t rvGetBandUnderMouse(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetObjectUnderMouse(RVHandle control, char16_t *text, int32_t length);
/* 1 for a point on a row, whose number it fills in; the column is 0 where no cell is. Otherwise 0. */
RV_API int32_t rvGetRowColUnderPoint(RVHandle control, int32_t x, int32_t y, int32_t *row, int32_t *column);
/* 1 where no cell is that the user can go into. */
RV_API int32_t rvIsPointOutsideEditCol(RVHandle control, int32_t x, int32_t y);
/* Counts a point from the corner of an object, for the band of a row. 0, RV_ERR_NAME no such object */
RV_API int32_t rvClientToObject(RVHandle control, const char16_t *object, RVPoint *point, int32_t row);

/* Puts an object into another band, or for null into its own, before or behind all that stands there. 0 or -5 */
RV_API int32_t rvPosition(RVHandle control, const char16_t *object, const char16_t *band, int32_t inFront);
/* Whether an object comes before (-1) or behind (1) another in a grid: from the left, hidden ones last; for
 * rvSelectNormalizeComp from the left alone. */
RV_API int32_t rvSpreadSheetInitSort(RVHandle control, const char16_t *object, const char16_t *other);
RV_API int32_t rvSpreadSheetModifyXSort(RVHandle control, const char16_t *object, const char16_t *other);
RV_API int32_t rvSelectNormalizeComp(RVHandle control, const char16_t *object, const char16_t *other);
/* Below 0 when the tab key comes to the first earlier; a name that no column object has comes last. */
RV_API int32_t rvTabSortCmp(RVHandle control, const char16_t *object, const char16_t *other);
/* In which order two texts stand in a sorted list: below 0, 0 or above 0. */
RV_API int32_t rvLBSortCmp(const char16_t *text, const char16_t *other);

/* --- The current cell ----------------------------------------------------------------------------------- */

/* 0, or -3 when there is none: no rows, or no column into which the user can go. */
RV_API int32_t rvGetCurrentRowCol(RVHandle control, int32_t *row, int32_t *column);
/* Column 0 changes the row alone. -1, -2 no such place, -4 the user can't go there. 0 for a protected cell, too: then the
 * next open one is current, and rvGetCurrentRowCol tells which. */
RV_API int32_t rvSetCurrentRowCol(RVHandle control, int32_t row, int32_t column);
/* The number of the current column. With `asName` its name, as a const char16_t *: that of the object which shows it,
 * where that has one. 0 for none. */
RV_API intptr_t rvGetCurrentCol(RVHandle control, int32_t asName);
/* The current row, 0 for none, and going to another or to another column, as rvSetCurrentRowCol: the window stays where
 * it is. rvScroll brings the row into sight. */
RV_API int32_t rvGetRow(RVHandle control);
RV_API int32_t rvSetRow(RVHandle control, int32_t row);
RV_API int32_t rvSetColumn(RVHandle control, int32_t column);
/* Goes where a request from RV_MSG_GO_TO_ROW to RV_MSG_PRIOR_PAGE, RV_MSG_FIRST_CELL or RV_MSG_LAST_CELL says; the row
 * is for the first. Answers the first row that can be seen, 0 for none; -5 for another request. */
RV_API int32_t rvScroll(RVHandle control, int32_t request, int32_t row);

/* The column and the row on which people click, while the owner is told of it: 0 where there is none. At all other
 * times 0 and -1. */
RV_API int32_t rvGetClickedColumn(RVHandle control);
RV_API int32_t rvGetClickedRow(RVHandle control);

/* Fills in what the cell shows, also while the user is typing, and of a column with a list the stored value: 0,
 * RV_ERR_NULL. rvGetCurrentTextLength answers its length; with that and one more character there is room for the
 * zero. */
RV_API int32_t rvGetCurrentText(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetCurrentTextLength(RVHandle control);
/* As if the user had typed it. */
RV_API int32_t rvSetCurrentText(RVHandle control, const char16_t *text);
/* Takes what the user typed into its item: 1, or RV_ERR_FAILED when it was refused. */
RV_API int32_t rvAcceptText(RVHandle control);
/* Gives it up. 0 */
RV_API int32_t rvReloadEditor(RVHandle control);

#ifdef __cplusplus
}
#endif
#endif
