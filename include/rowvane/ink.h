#ifndef ROWVANE_INK_H
#define ROWVANE_INK_H

/* Handwriting in cells, for host programs that have a component for handwriting recognition.
 *
 * If a definition edits a column with "inkedit.…", the control opens the component over the current cell. The component
 * shows the handwriting and receives the input of the pen. Keys go to the editor of the control below it. Without a
 * component, the user can only type.
 *
 * While a function of the component runs, the control can be read, but not changed. It can be destroyed at any time. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The settings of the column. The members have the names of the attributes in definitions; 1 means yes. Strings are
 * valid during the call. */
typedef struct RVInkSettings {
    const char16_t *factoid;  /* the kind of text to expect, or "DEFAULT"; several are separated by "|" */
    int32_t recognitionTimer; /* in milliseconds */
    int32_t inkMode, useMouseForInput, displayOnly, autoHScroll, autoVScroll, hScrollBar, vScrollBar;
    int32_t rightToLeft;
    int32_t alignment;         /* 0 for left, 1 for right, 2 for centered */
    uint32_t color, backColor; /* of the text and its background, as 0x00bbggrr */
    int32_t hasPen;            /* 0 if the definition has no settings for the pen; the following members are 0 then */
    uint32_t penColor;
    int32_t penWidth, penHeight, penTip, transparency, antialiased, ignorePressure;
} RVInkSettings;

/* The functions of the component. `open`, `close`, `setText` and `text` are required, the others can be null. */
typedef struct RVInkControl {
    uint32_t size; /* sizeof(RVInkControl) */
    void *context; /* passed to `open` */
    /* Opens the component over a cell. Returns a pointer of your choice, which the other functions receive as `ink`.
     * Returns null if the user can only type in this cell. */
    void *(*open)(void *context, RVHandle window, const RVRect *place, const RVInkSettings *settings);
    void (*close)(void *ink);
    /* Sets the text of the cell, because it is opened or the user has typed. */
    void (*setText)(void *ink, const char16_t *text);
    /* Returns the text of the cell, including what has been recognized. It must remain valid until the next call. */
    const char16_t *(*text)(void *ink);
    /* Moves the component to another position or cell. */
    void (*change)(void *ink, const RVRect *place, const RVInkSettings *settings);
    /* Returns 0, or another number while the user is writing. The user can't leave the cell then. Reports read this
     * number as "inkedit.status". */
    int32_t (*status)(void *ink);
    /* Recognizes the handwriting at once, because the user is leaving the cell. */
    void (*recognize)(void *ink);
} RVInkControl;

/* Sets the component that is opened over cells from now on. Null removes it. The structure is copied.
 *
 * Returns 0, or RV_ERR_HANDLE if a required function is missing. */
RV_API int32_t rvSetInkControl(const RVInkControl *control);

/* Tells a control that the component has recognized text. The control reads the text with the function `text`, and
 * treats it as if the user had typed it. Text that is too long for the column is cut off.
 *
 * Returns 0, or RV_ERR_FAILED if the component isn't open in this window. */
RV_API int32_t rvInkRecognized(RVHandle window);

#ifdef __cplusplus
}
#endif
#endif
