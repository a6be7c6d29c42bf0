#ifndef ROWVANE_WINDOW_H
#define ROWVANE_WINDOW_H

/* The window of a control: creating it, its style, finding what is at a position, and the current cell. */

#include "rowvane/input_events.h"
#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Windows -------------------------------------------------------------------------------------------- */

/* Window styles. Combine them with those of RVControlStyle. */
enum RVWindowStyle {
    RV_STYLE_SCROLLS_AT_ONCE = 0x2,    /* scroll while the user drags the scroll bar, not when it is released */
    RV_STYLE_SCROLL_ACROSS = 0x100000, /* show a horizontal scroll bar if the content is wider than the window */
    RV_STYLE_SCROLL_DOWN = 0x200000,   /* show a vertical scroll bar if the content is higher than the window */
    RV_STYLE_VISIBLE = 0x10000000,
    RV_STYLE_CHILD = 0x40000000 /* the window is inside `parent` */
};

/* Creates a window for a control. Destroying the window also destroys the control.
 *
 * `control` is the result of rvCompile or rvLoadLibrary. `title` is the title of the window, and `style` combines
 * RVWindowStyle and RVControlStyle. Position and size are in pixels. `menu` is a number of your choice that identifies
 * a child window in its events. `className` and `module` aren't used, except that u"QFGraph" creates a window for a
 * graph: see rowvane/graph.h.
 *
 * Returns the window. Returns null if it wasn't created; the control still exists then. Controls with
 * RV_STYLE_DATA_STORE work without a window: see rvSetDataStoreHWndBehavior. */
RV_API RVHandle rvCreateWindow(const char16_t *className, const char16_t *title, uint32_t style, int32_t x, int32_t y,
                               int32_t width, int32_t height, RVHandle parent, uintptr_t menu, void *module,
                               RVHandle control);
/* Does the same as rvCreateWindow. `exStyle` contains extended window styles; pass 0. */
RV_API RVHandle rvCreateWindowEx(uint32_t exStyle, const char16_t *className, const char16_t *title, uint32_t style,
                                 int32_t x, int32_t y, int32_t width, int32_t height, RVHandle parent, uintptr_t menu,
                                 void *module, RVHandle control);

/* Shows a window if `show` is 1, or hides it if `show` is 0. Returns 0. */
RV_API int32_t rvShowWindow(RVHandle window, int32_t show);
/* Changes the position and size of a window, in pixels from the corner of its parent. The position of a window without
 * a parent is up to the desktop. Returns 0. */
RV_API int32_t rvMoveWindow(RVHandle window, int32_t x, int32_t y, int32_t width, int32_t height);
/* Gives a window the keyboard focus, and brings it to the front. Returns 0. */
RV_API int32_t rvEnterWindow(RVHandle window);

/* Sets whether rvCreateWindow creates windows for controls with RV_STYLE_DATA_STORE (1, the default) or not (0). This
 * applies to all threads. Returns the previous value. */
RV_API int32_t rvSetDataStoreHWndBehavior(int32_t value);

/* Returns the control in a window, or null if there is none. You rarely need it: functions accept the window instead of
 * the control. */
RV_API RVHandle rvGetProgram(RVHandle window);

/* Replaces the style of a window, for example to add scroll bars. `style` also has to contain the present styles that
 * you want to keep. Returns 0, or RV_ERR_HANDLE if the control has no window. */
RV_API int32_t rvStyleChange(RVHandle control, uint32_t style);

/* Sends a message to the window of a control, and returns the result. `message` is an RVInputMessage, an
 * RVControlMessage or another window message. */
RV_API intptr_t rvWinProc(RVHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam);

/* --- Appearance ----------------------------------------------------------------------------------------- */

/* A picture in memory. Each pixel is 0xAARRGGBB, where AA is the opacity. The first row is the top one. */
typedef struct RVPixels {
    uint32_t *pixels;
    int32_t width, height;
    int32_t stride; /* the number of pixels from the beginning of one row to the next */
} RVPixels;
/* Paints the content of a window into a picture. The upper left corner of the window is that of the picture.
 *
 * If `area` isn't null, paints this part of the window. If it is null, paints what has changed since the window was
 * last painted. After rvSetDesktop, the library also paints the window itself: use RVDesktopInput.paint instead.
 *
 * Returns 0. */
RV_API intptr_t rvPaintDC(RVHandle window, const RVPixels *device, const RVRect *area);

/* Marks the current row. `kind` is 0 for no mark, 1 for a frame, or 2 for a hand. The hand is `x` and `y` pixels from
 * the upper left corner of the row. Web pages only show the frame.
 *
 * Returns 1, or RV_ERR_HANDLE for a report inside another one. */
RV_API int32_t rvSetRowFocusIndicator2(RVHandle control, int32_t kind, int32_t x, int32_t y);
/* Marks the current row with a picture, also on web pages. `picture` is the name of the file.
 *
 * Returns 1, RV_ERR_FAILED if the picture can't be read, or RV_ERR_HANDLE for a report inside another one. */
RV_API int32_t rvSetRowFocusIndicator(RVHandle control, const char16_t *picture, int32_t x, int32_t y);

/* --- Actions -------------------------------------------------------------------------------------------- */

/* The actions of buttons in a report. Definitions use the same numbers. */
enum RVAction {
    RV_ACTION_RETRIEVE_MEANWHILE = 1, /* the user can continue to work while the rows are retrieved */
    RV_ACTION_RETRIEVE = 2,
    RV_ACTION_CANCEL_RETRIEVE = 3,
    RV_ACTION_NEXT_PAGE = 4,
    RV_ACTION_PRIOR_PAGE = 5,
    RV_ACTION_FIRST_ROW = 6,
    RV_ACTION_LAST_ROW = 7,
    RV_ACTION_SORT = 8,   /* asks the user for the order */
    RV_ACTION_FILTER = 9, /* asks the user for the condition */
    RV_ACTION_DELETE_ROW = 10,
    RV_ACTION_APPEND_ROW = 11,
    RV_ACTION_INSERT_ROW = 12,
    RV_ACTION_UPDATE = 13,       /* saves the changes and commits; rolls back if it fails */
    RV_ACTION_SAVE_ROWS_AS = 14, /* asks the user for a file */
    RV_ACTION_PRINT = 15,
    RV_ACTION_PREVIEW = 16, /* switches the print preview on or off */
    RV_ACTION_PREVIEW_RULERS = 17,
    RV_ACTION_QUERY_MODE = 18, /* switches between the rows and the search criteria */
    RV_ACTION_QUERY_SORT = 19, /* shows or hides the row in which the user enters the order */
    RV_ACTION_QUERY_CLEAR = 20 /* clears the search criteria */
};
/* Executes an action as if the user had pressed its button, but without events of buttons.
 *
 * The control must have a window. For most actions, the result is that of the function that does the same, such as
 * rvRetrieve, rvScroll or rvInsertRow. RV_ACTION_UPDATE returns RV_DONE if the changes were saved, RV_ERR_FAILED if
 * this failed, or 0 if the report can't save changes or has no connection. Returns RV_ERR_COLUMN if the action changes
 * rows, and the user can't edit any column.
 *
 * RV_ACTION_DELETE_ROW deletes nothing and returns 0 if the current row is in a collapsed tree node, where the user
 * doesn't see it. To delete it nevertheless, call rvDeleteRow. */
RV_API intptr_t rvRunAction(RVHandle control, int32_t action);
/* Does the same as RV_ACTION_RETRIEVE_MEANWHILE, with the arguments of the last retrieve. The user is only asked for
 * arguments if there was none. */
RV_API intptr_t rvReload(RVHandle control);

/* --- Positions ------------------------------------------------------------------------------------------ */

/* Write what is under the mouse to `text`, followed by a tab and the number of the row.
 *
 * rvGetBandUnderMouse writes the name of the band, for example u"detail\t3", or u"header.1\t3" for the header of a
 * group of level 1. rvGetObjectUnderMouse writes the name of the object, or an empty string if there is none.
 *
 * Both return RV_DONE, or RV_ERR_HANDLE if the control has no window. */
RV_API int32_t rvGetBandUnderMouse(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetObjectUnderMouse(RVHandle control, char16_t *text, int32_t length);

/* Finds the row and column at a point of the window. `column` receives 0 if there is no cell.
 *
 * Returns 1, or 0 if there is no row. */
RV_API int32_t rvGetRowColUnderPoint(RVHandle control, int32_t x, int32_t y, int32_t *row, int32_t *column);
/* Returns 1 if the point isn't in a cell that the user can edit, otherwise 0. */
RV_API int32_t rvIsPointOutsideEditCol(RVHandle control, int32_t x, int32_t y);
/* Converts a point of the window to a point relative to the upper left corner of an object in a row.
 *
 * Returns 0, or RV_ERR_NAME if there is no such object. */
RV_API int32_t rvClientToObject(RVHandle control, const char16_t *object, RVPoint *point, int32_t row);

/* --- Order of objects ----------------------------------------------------------------------------------- */

/* Moves an object to another band, or within its band if `band` is null. If `inFront` is 1, the object is painted over
 * the other objects of the band, otherwise below them.
 *
 * Returns 0, or RV_ERR_HANDLE if there is no such object. */
RV_API int32_t rvPosition(RVHandle control, const char16_t *object, const char16_t *band, int32_t inFront);

/* Compare the horizontal positions of two objects. They return -1 if `object` is left of `other`, 1 if it is right of
 * `other`, or 0 if both have the same position.
 *
 * rvSpreadSheetInitSort and rvSpreadSheetModifyXSort treat hidden objects as the last ones. */
RV_API int32_t rvSpreadSheetInitSort(RVHandle control, const char16_t *object, const char16_t *other);
RV_API int32_t rvSpreadSheetModifyXSort(RVHandle control, const char16_t *object, const char16_t *other);
RV_API int32_t rvSelectNormalizeComp(RVHandle control, const char16_t *object, const char16_t *other);
/* Compares the positions of two objects in the tab order. Returns a negative number if `object` comes first, 0 if both
 * have the same position, or a positive number. Objects that don't show a column come last. */
RV_API int32_t rvTabSortCmp(RVHandle control, const char16_t *object, const char16_t *other);
/* Compares two strings in the order in which lists are sorted. Returns a negative number if `text` comes first, 0 if
 * both are equal, or a positive number. */
RV_API int32_t rvLBSortCmp(const char16_t *text, const char16_t *other);

/* --- The current cell ----------------------------------------------------------------------------------- */

/* Gets the current row and column. Returns 0, or RV_ERR_NOTHING_CURRENT if there are no rows, or no column that the
 * user can edit. */
RV_API int32_t rvGetCurrentRowCol(RVHandle control, int32_t *row, int32_t *column);

/* Makes another cell the current one. A pending edit is accepted first. The window doesn't scroll: call rvScroll for
 * this.
 *
 * After rvRetrieve, the control restores the pending edit when its record is current again. If you then select its
 * cell, the edit isn't accepted, because the user may still be typing.
 *
 * If `column` is 0, only the row changes. If the cell is protected, the next cell that the user can edit becomes
 * current.
 *
 * Returns 0, also if an event handler has refused RV_EVENT_ROW_CHANGING and the current cell remains. Returns
 * RV_ERR_ROW or RV_ERR_COLUMN if there is no such row or column, RV_ERR_NO_COLUMN_OBJECT if the user can't edit the
 * column, or RV_ERR_FAILED, which has the same number as RV_ERR_ROW, if the pending edit was refused. */
RV_API int32_t rvSetCurrentRowCol(RVHandle control, int32_t row, int32_t column);

/* Returns the number of the current column, or 0 if there is none.
 *
 * If `asName` is 1, returns a const char16_t * instead: the name of the object that shows the column, or otherwise the
 * name of the column. */
RV_API intptr_t rvGetCurrentCol(RVHandle control, int32_t asName);
/* Returns the number of the current row, or 0 if there is none. */
RV_API int32_t rvGetRow(RVHandle control);

/* Makes another row the current one, in the same column. Returns the same as rvSetCurrentRowCol. */
RV_API int32_t rvSetRow(RVHandle control, int32_t row);
/* Makes another column the current one, in the same row. Returns the same as rvSetCurrentRowCol. */
RV_API int32_t rvSetColumn(RVHandle control, int32_t column);

/* Makes another cell the current one, and scrolls the window so that it is visible.
 *
 * `request` is RV_MSG_GO_TO_ROW, RV_MSG_NEXT_ROW, RV_MSG_PRIOR_ROW, RV_MSG_NEXT_PAGE, RV_MSG_PRIOR_PAGE,
 * RV_MSG_FIRST_CELL or RV_MSG_LAST_CELL. `row` is only used for RV_MSG_GO_TO_ROW.
 *
 * Returns the first visible row, or 0 if there are no rows. */
RV_API int32_t rvScroll(RVHandle control, int32_t request, int32_t row);

/* In an event handler for a mouse event, return the column and the row under the mouse, or 0. At other times,
 * rvGetClickedColumn returns 0 and rvGetClickedRow returns RV_ERR_ROW. */
RV_API int32_t rvGetClickedColumn(RVHandle control);
RV_API int32_t rvGetClickedRow(RVHandle control);

/* --- The text in the current cell ----------------------------------------------------------------------- */

/* Writes the text in the current cell to `text`. This is the pending edit if there is one. If the user chooses the
 * value from a list, it is the stored value.
 *
 * Returns 0, RV_ERR_NULL if the item is null, or RV_ERR_NOTHING_CURRENT if there is no current cell. */
RV_API int32_t rvGetCurrentText(RVHandle control, char16_t *text, int32_t length);
/* Returns the length of the text, or one of the errors of rvGetCurrentText. */
RV_API int32_t rvGetCurrentTextLength(RVHandle control);

/* Replaces the text in the current cell, as if the user had entered it. It becomes the pending edit: the item only
 * changes when the edit is accepted. Returns 0 or RV_ERR_NOTHING_CURRENT. */
RV_API int32_t rvSetCurrentText(RVHandle control, const char16_t *text);

/* Accepts the pending edit: checks it, and stores it in the item. Returns 1 if it was accepted or there is none, or
 * RV_ERR_FAILED if it was refused. */
RV_API int32_t rvAcceptText(RVHandle control);
/* Discards the pending edit. The editor shows the value of the item again. Returns 0. */
RV_API int32_t rvReloadEditor(RVHandle control);

#ifdef __cplusplus
}
#endif
#endif
