#ifndef ROWVANE_INK_H
#define ROWVANE_INK_H

/* Handwriting in cells whose column is edited with "inkedit.…", for programs that bring a control which turns ink
 * into text. It stands over the current cell, where the program shows it and takes the pen; keys go to the library's
 * own field below it. Without such a control people type there as in any other cell.
 *
 * While one of its functions runs, the report can be asked but not changed; ending it is allowed everywhere. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* What the column asks for, by the names of its attributes; 1 for yes. Texts are good during the call. */
typedef struct RVInkSettings {
    const char16_t *factoid; /* "DEFAULT" for none; several are parted by "|" */
    int32_t recognitionTimer; /* milliseconds */
    int32_t inkMode, useMouseForInput, displayOnly, autoHScroll, autoVScroll, hScrollBar, vScrollBar;
    int32_t rightToLeft;
    int32_t alignment; /* 0 to the left, 1 to the right, 2 centred */
    uint32_t color, backColor; /* of the text and behind it, 0x00bbggrr */
    int32_t hasPen; /* 0: the column says nothing about the pen, and what follows is 0 */
    uint32_t penColor;
    int32_t penWidth, penHeight, penTip, transparency, antialiased, ignorePressure;
} RVInkSettings;

/* Any function but the first four may be null. */
typedef struct RVInkControl {
    uint32_t size; /* sizeof(RVInkControl) */
    void *context; /* handed to `open` */
    /* Over a cell of this window; null leaves the cell to the keys. */
    void *(*open)(void *context, RVHandle window, const RVRect *place, const RVInkSettings *settings);
    void (*close)(void *ink);
    /* The text that the cell holds, or that was typed. */
    void (*setText)(void *ink, const char16_t *text);
    /* What was recognised, together with the text before; good until the next call. */
    const char16_t *(*text)(void *ink);
    /* It has gone elsewhere, or to another cell. */
    void (*change)(void *ink, const RVRect *place, const RVInkSettings *settings);
    /* Not 0 while people write: nobody leaves the cell then. "inkedit.status" tells it. */
    int32_t (*status)(void *ink);
    /* People leave the cell: what they wrote has to become text now. */
    void (*recognize)(void *ink);
} RVInkControl;

/* For the cells into which people go from now on; null for none. 0, or -5 when one of the functions is missing. */
RV_API int32_t rvSetInkControl(const RVInkControl *control);
/* There is a new text, and the cell takes it like a typed one: as much of it as the column allows. 0; -1 when nobody
 * writes in this window. */
RV_API int32_t rvInkRecognized(RVHandle window);

#ifdef __cplusplus
}
#endif
#endif
