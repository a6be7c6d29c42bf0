#ifndef ROWVANE_DOCUMENTS_H
#define ROWVANE_DOCUMENTS_H

/* Documents inside reports, such as charts or formatted texts of another program.
 *
 * A report can contain documents in the cells of a BLOB column ("tableblob"), drawings that the user makes with a pen
 * ("inkpic"), and documents that belong to the definition ("ole"). The library itself only shows pictures. For
 * everything else, the host program registers a document server: a structure of functions that load, draw, edit and
 * save a kind of document. A document without a server is shown as a gray frame with its name.
 *
 * A cell stores the document as bytes that only the server understands. The server receives them when the document is
 * first drawn or opened. The control can close the document at any time.
 *
 * While a document is being loaded or drawn, its control can be read, but not changed. It can be destroyed at any time.
 */

#include <stddef.h>

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The place of a document in a report. The server receives it when a document is loaded or created, and passes it to
 * RV_ole_control_notify. */
typedef struct RVDocumentPlace *RVDocumentHandle;

/* The documents that a server can show. */
enum RVDocumentKind {
    RV_DOCUMENT = 0, /* "tableblob" and "ole" */
    RV_DRAWING = 1   /* the ink of "inkpic"; the report draws the picture below it */
};

/* The form in which a document receives the rows of its report. */
enum RVDocumentRowsForm {
    RV_ROWS_NONE = 0, /* it doesn't receive rows */
    /* A line for each row, with tabs between the values. Strings, dates and decimal numbers are in double quotes. */
    RV_ROWS_TEXT = 1,
    RV_ROWS_CHART = 2, /* RV_ROWS_TEXT after an empty line, for programs that expect headings there */
    RV_ROWS_CELLS = 3, /* an array of values */
    RV_ROWS_RTF = 4    /* a table in Rich Text Format */
};

typedef struct RVDocumentRows {
    int32_t form;         /* an RVDocumentRowsForm */
    const char16_t *text; /* RV_ROWS_TEXT and RV_ROWS_CHART */
    const char *rtf;      /* RV_ROWS_RTF */
    int32_t rowCount, columnCount;
    const char16_t *const *cells; /* RV_ROWS_CELLS: the values of the first row, then those of the second row, and so
                                   * on; a null pointer for a null */
} RVDocumentRows;

/* Settings that a document receives with the function `set`. */
enum RVDocumentSetting {
    RV_SET_NAME = 1,             /* const char16_t *: the name of the object in the report */
    RV_SET_DISPLAY_TYPE = 2,     /* 1 to show the content, 0 to show an icon */
    RV_SET_CONTENTS_ALLOWED = 3, /* 0 for embedded documents, 1 for linked ones, 2 for both */
    RV_SET_LINK_UPDATE = 4,
    RV_SET_SHOWS_BARS = 5, /* 1 if menus and toolbars are visible while the document is edited */
    /* Attributes of "inkpic" with the same names. Only those that differ from the default are set. */
    RV_INK_BACK_COLOR = 23,
    RV_INK_COLLECTION_MODE = 24,
    RV_INK_DYNAMIC_RENDERING = 25,
    RV_INK_EDIT_MODE = 26,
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

/* The functions of a document server. `load`, `close`, `contents` and `draw` are required, the others can be null.
 * Unless a comment says otherwise, they return 1 if they succeeded, otherwise 0. */
typedef struct RVDocumentServer {
    uint32_t size; /* sizeof(RVDocumentServer) */
    int32_t kind;  /* an RVDocumentKind */
    int32_t rows;  /* the RVDocumentRowsForm for `takeRows` */
    void *context; /* passed to `load` and `create` */

    /* Loads a document. Returns a pointer of your choice, which the other functions receive as `document`. Returns null
     * if the bytes are a document of another server; the next server is tried then. */
    void *(*load)(void *context, RVDocumentHandle place, const void *bytes, size_t length);
    void (*close)(void *document);
    /* Gets the bytes to store. They must remain valid until the next call. Returns 0 if it failed. If the user has
     * erased a whole drawing, `length` is 0. */
    int32_t (*contents)(void *document, const void **bytes, size_t *length);
    /* Draws the document into a transparent picture. */
    int32_t (*draw)(void *document, const RVPixels *pixels, int32_t dotsPerInch);

    /* Creates a new document, either of the class `className`, under which the server is registered, or from the
     * template `fileName`. The other string is null. Both are null for a drawing. Returns the pointer for the other
     * functions, or null if it failed. */
    void *(*create)(void *context, RVDocumentHandle place, const char16_t *className, const char16_t *fileName);
    /* Opens the document for editing, at this position in the window of the control. */
    int32_t (*activate)(void *document, RVHandle window, const RVRect *place);
    /* Ends editing. Returns 0 if this isn't possible now; the function is called again later. Returns RV_ERR_FAILED if
     * the document remains open. */
    int32_t (*deactivate)(void *document);
    /* Reports the size of the window around the document. `isTop` is the member of RVOleState. */
    void (*resize)(void *document, const RVRect *frame, int32_t isTop);
    /* Sets an RVDocumentSetting. */
    void (*set)(void *document, int32_t setting, intptr_t value);
    /* Passes the rows of the report in the form that `rows` specifies. They are valid during the call. */
    int32_t (*takeRows)(void *document, const RVDocumentRows *rows);
    /* Read and write a property, and call a function, for scripts. They return 0 if there is no such name. */
    int32_t (*getProperty)(void *document, const char16_t *name, RVFunctionValue *value);
    int32_t (*setProperty)(void *document, const char16_t *name, const RVFunctionValue *value);
    int32_t (*callMethod)(void *document, const char16_t *name, const RVFunctionValue *arguments, int32_t count,
                          RVFunctionValue *result);
} RVDocumentServer;

/* Registers a document server for a class. Definitions specify the class of new documents with "oleclass".
 *
 * The structure is copied. It replaces the previous server of this class. If `server` is null, the class has no server
 * afterwards. Documents that are open keep their functions.
 *
 * Returns 0, or RV_ERR_HANDLE if the name or a required function is missing. */
RV_API int32_t rvRegisterDocumentServer(const char16_t *className, const RVDocumentServer *server);

/* --- Reading and changing documents --------------------------------------------------------------------- */

/* Copies the bytes of a document to `bytes`, which has room for `length` bytes.
 *
 * `object` is the name of the object that shows the document. `row` is the row, or 0 for the current row.
 *
 * Returns the size of the document, even if there is less room. Returns RV_ERR_ROW if there is no such row,
 * RV_ERR_COLUMN if there is no such object, or RV_ERR_BUSY if the document can't be read from the database now;
 * rvGetMessageText returns the reason. */
RV_API int64_t rvGetDocument(RVHandle control, const char16_t *object, int32_t row, void *bytes, int64_t length);
/* Replaces the bytes of a document. The next update saves them.
 *
 * The update doesn't notice if another user has replaced the document in the meantime. To protect it, set updatewhere=1
 * in the definition, and also change a column of the row, such as a number that increases with each new document.
 *
 * Returns 0, RV_ERR_ROW or RV_ERR_COLUMN, with the same meaning as in rvGetDocument. */
RV_API int32_t rvSetDocument(RVHandle control, const char16_t *object, int32_t row, const void *bytes, int64_t length);

/* Removes the ink from a drawing, or from those in all rows if `row` is 0.
 *
 * Returns 1, or RV_ERR_FAILED if there was no ink. Returns RV_ERR_HANDLE if the object isn't a drawing, or RV_ERR_BUSY
 * if a drawing can't be read from the database now. */
RV_API int32_t rvResetInk(RVHandle control, const char16_t *object, int32_t row);

enum RVDrawingPart {
    RV_PART_INK = 0,
    RV_PART_PICTURE = 1 /* the picture below the ink. It is never saved to the database. */
};
/* Copies an RVDrawingPart of a drawing to a new block of memory, which the caller frees with rvFreeBlob.
 *
 * Returns 1, RV_ERR_FAILED if the part is empty, or RV_ERR_HANDLE if there is no such drawing. */
RV_API int32_t rvInkPicExchangeOut(RVHandle control, const char16_t *object, int32_t row, int32_t part, void **bytes,
                                   int64_t *length);
/* Replaces an RVDrawingPart of a drawing. Returns 1, or RV_ERR_HANDLE if there is no such drawing. */
RV_API int32_t rvInkPicExchangeIn(RVHandle control, const char16_t *object, int32_t row, int32_t part,
                                  const void *bytes, int64_t length);

/* --- Messages from a document to its control ------------------------------------------------------------ */

/* The comments name the member of RVDocumentNotice that the control fills in ("gets"), or that the server sets. */
enum RVDocumentNoticeCode {
    RV_NOTICE_LOOK_CHANGED = 0, /* the document looks different: it is drawn again. 2 to 9 have the same meaning. */
    RV_NOTICE_CONTENTS_CHANGED =
        10, /* the content has changed: the control calls `contents`, and the next update saves it */
    RV_NOTICE_INK_CHANGED = 11,    /* RV_NOTICE_CONTENTS_CHANGED for drawings */
    RV_NOTICE_ACTIVATED = 18,      /* the document is open for editing */
    RV_NOTICE_EDITED = 19,         /* its own menus and toolbars are visible */
    RV_NOTICE_GET_PARENT = 49,     /* gets `window`: the parent of the control's window */
    RV_NOTICE_GET_WINDOW = 50,     /* gets `window`: the window of the control */
    RV_NOTICE_GET_FRAME = 51,      /* gets `window`: the parent or the outermost window, see RVOleState.isTop */
    RV_NOTICE_GET_PLACE = 52,      /* gets `rect`: where the document was drawn last. 53 has the same meaning. */
    RV_NOTICE_GET_CLIP = 54,       /* gets `rect`: where the document may draw */
    RV_NOTICE_GET_IS_TOP = 55,     /* gets `value`: RVOleState.isTop */
    RV_NOTICE_GET_FRAME_SIZE = 57, /* gets `rect`: the content of the frame window. 58 has the same meaning. */
    RV_NOTICE_BORDER_SPACE = 71, /* `rect` is the width of toolbars at each edge; the result is 1 if there is no room */
    RV_NOTICE_SHOWN = 73,        /* gets `value`: RVOleState.shown */
    RV_NOTICE_RESIZED = 74,      /* `value` is stored in RVOleState.resized */
    RV_NOTICE_DEACTIVATE = 81,   /* the document wants to end editing */
    RV_NOTICE_CAN_ACTIVATE =
        82,                 /* gets `value`: 1 if the document can be edited in the window. 84 has the same meaning. */
    RV_NOTICE_IS_THERE = 87 /* gets `value`: 1 if the control still exists */
};

typedef struct RVDocumentNotice {
    uint32_t code; /* an RVDocumentNoticeCode */
    uint32_t reserved;
    RVRect rect;
    intptr_t value;
    RVHandle window;
} RVDocumentNotice;

/* Sends a message from a document to its control. Returns 0 unless the comment of the code says otherwise. If the
 * document no longer belongs to a control, it has no effect and returns 0. */
RV_API int32_t RV_ole_control_notify(RVDocumentHandle place, RVDocumentNotice *notice);

/* --- The document that is being edited ------------------------------------------------------------------ */

/* The state of the document that is open for editing. The control sets the members, except for those that the host
 * program sets. */
typedef struct RVOleState {
    RVHandle control, window; /* the control of the document, and its window */
    RVHandle child;           /* set by the host program: the window that makes room for toolbars */
    RVDocumentHandle active;  /* null if no document is open */
    intptr_t shown;           /* set by the host program: the result of RV_NOTICE_SHOWN */
    intptr_t resized;         /* the last value of RV_NOTICE_RESIZED */
    int32_t isTop; /* set by the host program: 1 if the frame window is the outermost one, 0 if it is the parent */
} RVOleState;

/* Returns the state, or null if the control hasn't shown a document of a server yet. It is valid as long as the control
 * exists. */
RV_API RVOleState *rvOleGetControlInfo(RVHandle window);
/* If `closes` is 1, closes all documents of the control. If it is 0, the documents receive the rows again when they are
 * drawn next. */
RV_API void rvOleReset(RVHandle window, int32_t closes);
/* Ends editing. If the document can't end now and `once` is 0, the control tries again later, and then closes the
 * window `toClose`.
 *
 * Returns 1, or 0 if no document was open or it can't end now. */
RV_API int32_t rvOleDeactivate(RVHandle window, int32_t once, RVHandle toClose);
/* Tells the open document that the size of the window around its control has changed. */
RV_API void rvOleIPResize(RVHandle window);
/* Shows the menus and toolbars of the open document if `shows` is 1, or hides them if it is 0. */
RV_API void rvOleIPactivate(RVHandle window, int32_t shows);
/* Compares the positions of two rows in the rows that a document receives. Returns -1 if row `first` comes first, 1 if
 * row `second` does, or 0 if both belong to the same line. */
RV_API int32_t rvOleSortCmp(RVHandle control, const char16_t *object, int32_t first, int32_t second);

#ifdef __cplusplus
}
#endif
#endif
