#ifndef ROWVANE_DOCUMENTS_H
#define ROWVANE_DOCUMENTS_H

/* Documents inside reports, for programs that bring their own.
 *
 *   A report shows documents in the cells of a BLOB column ("tableblob"), drawings that people make with a pen
 * ("inkpic"), and documents that belong to the definition ("ole"). The library draws pictures. For everything else a
 * program registers a server: a struct of functions that load such a document, draw it, let people edit it, and hand
 * its contents back. Cells that nobody can draw show a grey frame with the name of the document.
 *
 * - The contents are bytes that only the server understands. A cell keeps them, whatever happens to the document.
 * - A server gets them when the cell is first drawn or activated, and may be asked to close the document at any
 *   time.
 * - While a document is loaded or drawn its control can be asked but not changed; ending it is allowed everywhere. */

#include <stddef.h>

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Where a document stands. A server gets it with the document and names it in its notices. */
typedef struct RVDocumentPlace *RVDocumentHandle;

/* What a server shows. */
enum RVDocumentKind {
    RV_DOCUMENT = 0, /* documents of tableblob and ole */
    RV_DRAWING = 1   /* the ink of inkpic, over the picture that the report draws */
};

/* How a server takes the rows of its report. */
enum RVDocumentRowsForm {
    RV_ROWS_NONE = 0,
    RV_ROWS_TEXT = 1,  /* a line for each row, values separated by tabs, texts in double quotes */
    RV_ROWS_CHART = 2, /* the same below an empty line, so that there is no heading */
    RV_ROWS_CELLS = 3, /* each value for itself */
    RV_ROWS_RTF = 4    /* a table in a rich text, in ASCII */
};

typedef struct RVDocumentRows {
    int32_t form;
    const char16_t *text; /* RV_ROWS_TEXT and RV_ROWS_CHART */
    const char *rtf;      /* RV_ROWS_RTF */
    int32_t rowCount, columnCount;
    const char16_t *const *cells; /* RV_ROWS_CELLS: row by row, null for an empty value */
} RVDocumentRows;

/* What `set` tells a document. */
enum RVDocumentSetting {
    RV_SET_NAME = 1,             /* const char16_t *: its name in the report */
    RV_SET_DISPLAY_TYPE = 2,     /* 1 its content, 0 a sign for it */
    RV_SET_CONTENTS_ALLOWED = 3, /* 0 embedded, 1 linked, 2 either */
    RV_SET_LINK_UPDATE = 4,
    RV_SET_SHOWS_BARS = 5, /* whether its menus and bars are to be seen while it is edited */
    /* Of drawings, as the attributes of inkpic with these names; only what differs from the usual. */
    RV_INK_BACK_COLOR = 23,
    RV_INK_COLLECTION_MODE = 24,
    RV_INK_DYNAMIC_RENDERING = 25,
    RV_INK_EDIT_MODE = 26, /* while people draw */
    RV_INK_ENABLED = 27,
    RV_INK_ERASER_MODE = 28,
    RV_INK_ERASER_WIDTH = 29,
    RV_INK_HIGH_CONTRAST = 30,
    RV_INK_INK_ENABLED = 31,
    RV_INK_MARGIN_X = 32,
    RV_INK_MARGIN_Y = 33,
    RV_INK_PICTURE_SIZE_MODE = 35,
    RV_INK_ANTIALIASED = 36,
    RV_INK_IGNORE_PRESSURE = 38,
    RV_INK_COLOR = 39,
    RV_INK_HEIGHT = 40,
    RV_INK_WIDTH = 41,
    RV_INK_PEN_TIP = 42,
    RV_INK_TRANSPARENCY = 44
};

/* Any function but the first four may be null. */
typedef struct RVDocumentServer {
    uint32_t size; /* sizeof(RVDocumentServer) */
    int32_t kind;  /* an RVDocumentKind */
    int32_t rows;  /* an RVDocumentRowsForm */
    void *context; /* handed to `load` and `create` */

    /* A document with these contents; null when they are of another kind. Each server is asked in turn. */
    void *(*load)(void *context, RVDocumentHandle place, const void *bytes, size_t length);
    void (*close)(void *document);
    /* Points at the contents, which stay as they are until the next call: 1, or 0 when there are none. */
    int32_t (*contents)(void *document, const void **bytes, size_t *length);
    /* Fills the pixels, which are transparent: 1, or 0 when it can't be drawn. */
    int32_t (*draw)(void *document, const RVPixels *pixels, int32_t dotsPerInch);

    /* A new document of the class under which the server is registered, or after the file of a template; the other
     * one is null. Null when there is none. */
    void *(*create)(void *context, RVDocumentHandle place, const char16_t *className,
                    const char16_t *fileName);
    /* People edit it from now on, at this place in its window: 1, or 0. */
    int32_t (*activate)(void *document, RVHandle window, const RVRect *place);
    /* They have done: 1, 0 when it can't end now and is to be asked again, -1 when it goes on. */
    int32_t (*deactivate)(void *document);
    /* The window around it has this size now. `isTop`: see RVOleState. */
    void (*resize)(void *document, const RVRect *frame, int32_t isTop);
    /* An RVDocumentSetting with its value. */
    void (*set)(void *document, int32_t setting, intptr_t value);
    /* The rows of the report in the form that `rows` names, good during the call: 1, or 0 when it refuses them. */
    int32_t (*takeRows)(void *document, const RVDocumentRows *rows);
    /* What scripts ask of it, by name: 1, or 0 when there is nothing of that name. */
    int32_t (*getProperty)(void *document, const char16_t *name, RVFunctionValue *value);
    int32_t (*setProperty)(void *document, const char16_t *name, const RVFunctionValue *value);
    int32_t (*callMethod)(void *document, const char16_t *name, const RVFunctionValue *arguments,
                          int32_t count, RVFunctionValue *result);
} RVDocumentServer;

/* The server of a class: "oleclass" of a definition names it for new documents. In place of one that had the name;
 * null takes it away, and documents that are open stay with the functions that they have. 0, or -5 for a server
 * without a name or one of its first functions. */
RV_API int32_t rvRegisterDocumentServer(const char16_t *className, const RVDocumentServer *server);

/* The contents of what an object shows on a row of the primary buffer; 0 stands for the current row. The first
 * writes as many bytes as there is room for and answers how many there are. The second is a change like one that
 * people make: the next update writes it. -1 no such row, -2 no such object, -5; -7 when the database can't give the
 * contents now, and rvGetMessageText tells why */
RV_API int64_t rvGetDocument(RVHandle control, const char16_t *object, int32_t row, void *bytes,
                             int64_t length);
RV_API int32_t rvSetDocument(RVHandle control, const char16_t *object, int32_t row, const void *bytes,
                             int64_t length);

/* Takes the ink from a drawing; row 0 stands for all. 1, or -1 when there was none; -5 for another object or row, -7 as
 * above */
RV_API int32_t rvResetInk(RVHandle control, const char16_t *object, int32_t row);

enum RVDrawingPart {
    RV_PART_INK = 0,
    RV_PART_PICTURE = 1 /* on which people draw; it is never written to the database */
};
/* Hands out a part of a drawing, which rvFreeBlob frees, and puts in another one. 1, or -1 when there is nothing; -5
 * for another object, row or part */
RV_API int32_t rvInkPicExchangeOut(RVHandle control, const char16_t *object, int32_t row, int32_t part, void **bytes,
                                   int64_t *length);
RV_API int32_t rvInkPicExchangeIn(RVHandle control, const char16_t *object, int32_t row, int32_t part,
                                  const void *bytes, int64_t length);

/* --- What a document tells its control ------------------------------------------------------------------ */

enum RVDocumentNoticeCode {
    RV_NOTICE_LOOK_CHANGED = 0,      /* it is drawn again; 2 to 9 say the same */
    RV_NOTICE_CONTENTS_CHANGED = 10, /* `contents` is asked for at once, and the next update writes them */
    RV_NOTICE_INK_CHANGED = 11,      /* the same for a drawing */
    RV_NOTICE_ACTIVATED = 18,
    RV_NOTICE_EDITED = 19,         /* its own menus and bars are shown */
    RV_NOTICE_GET_PARENT = 49,     /* `window`: of what is around the control */
    RV_NOTICE_GET_WINDOW = 50,     /* `window`: of the control */
    RV_NOTICE_GET_FRAME = 51,      /* `window`: the parent, or the outermost window */
    RV_NOTICE_GET_PLACE = 52,      /* `rect`: where it was drawn last; 53 */
    RV_NOTICE_GET_CLIP = 54,       /* `rect`: where it may draw */
    RV_NOTICE_GET_IS_TOP = 55,     /* `value` */
    RV_NOTICE_GET_FRAME_SIZE = 57, /* `rect`: inside the frame; 58 */
    RV_NOTICE_BORDER_SPACE = 71, /* `rect`: how wide bars it wants at each edge -> 1 when there is no room */
    RV_NOTICE_SHOWN = 73,        /* `value` gets that of RVOleState */
    RV_NOTICE_RESIZED = 74,      /* `value` is kept in RVOleState */
    RV_NOTICE_DEACTIVATE = 81,   /* it wants to end */
    RV_NOTICE_CAN_ACTIVATE = 82, /* `value`; 84 */
    RV_NOTICE_IS_THERE = 87      /* `value`: 1 */
};

typedef struct RVDocumentNotice {
    uint32_t code;
    uint32_t reserved;
    RVRect rect;
    intptr_t value;
    RVHandle window;
} RVDocumentNotice;

/* 0 unless the code says otherwise, also for a document that is gone. */
RV_API int32_t RV_ole_control_notify(RVDocumentHandle place, RVDocumentNotice *notice);

/* --- The document that is being edited ------------------------------------------------------------------ */

typedef struct RVOleState {
    RVHandle control, window; /* of the active document */
    RVHandle child;           /* a window that makes room for its bars; from the program */
    RVDocumentHandle active;  /* null for none */
    intptr_t shown;           /* the answer to RV_NOTICE_SHOWN; from the program */
    intptr_t resized;         /* the last value of RV_NOTICE_RESIZED */
    int32_t isTop;            /* 1: its frame is the outermost window, not the parent; from the program */
} RVOleState;

/* Null until the control has shown a document of a server. Good as long as the control. */
RV_API RVOleState *rvOleGetControlInfo(RVHandle window);
/* With 0 the documents get their rows again when they are drawn next, otherwise all are closed. */
RV_API void rvOleReset(RVHandle window, int32_t closes);
/* Ends the editing: 1; 0 when there was none or it can't end now. Unless `once` is set it is tried again, and then
 * the window `toClose` is told to close. */
RV_API int32_t rvOleDeactivate(RVHandle window, int32_t once, RVHandle toClose);
/* The window around the control has another size. */
RV_API void rvOleIPResize(RVHandle window);
/* Lets the active document show its menus and bars, or hide them. */
RV_API void rvOleIPactivate(RVHandle window, int32_t shows);
/* In which order two rows, from 1, come to a document: -1, 0 when they fall on one line, or 1. */
RV_API int32_t rvOleSortCmp(RVHandle control, const char16_t *object, int32_t first, int32_t second);

#ifdef __cplusplus
}
#endif
#endif
