#ifndef ROWVANE_RICH_TEXT_H
#define ROWVANE_RICH_TEXT_H

/* Reports in the rich text style, for host programs that have their own text editor.
 *
 * The library shows a document for the current row, and lets the user edit the fields in it. An editor of the host
 * program can replace this in the window. It shows the toolbars, rulers and menus that the report requests, reads
 * fields and values with the functions below, and changes the document with rvModify, as "rowvane.detail.text". The
 * library prints the document.
 *
 * Documents are in Rich Text Format. A field is a merge field with the name of a column or computed field. */

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- An editor of the program --------------------------------------------------------------------------- */

/* The settings of the report. The members have the names of the attributes "richtext.…"; 1 means yes. Strings are valid
 * during the call. */
typedef struct RVRichTextOptions {
    const char16_t *detail, *header, *footer; /* the documents */
    const char16_t *initialFile;              /* the file from which a new document is created */
    uint32_t backColor, inputFieldBackColor;
    int32_t headerFooter, wordWrap, popMenu, pictureFrame, inputFieldNamesVisible, inputFieldsVisible, tabsVisible,
        spacesVisible, returnsVisible, tabBar, rulerBar, toolBar, statusBar, readOnly;
    int32_t measuringBase; /* the units of one inch: 1000 for thousandths of an inch, 2540 for thousandths of a
                              centimeter */
    int32_t marginLeft, marginTop, marginRight, marginBottom, paperSize, orientation;
} RVRichTextOptions;

/* The functions of the editor. Only `update` can be null. */
typedef struct RVRichTextEditor {
    uint32_t size; /* sizeof(RVRichTextEditor) */
    void *context; /* passed to `create` */
    /* Creates an editor for the window of a control. Returns a pointer of your choice, which the other functions
     * receive as `editor`. Returns null to let the library show the document. */
    void *(*create)(void *context, RVHandle window, const RVRichTextOptions *options);
    void (*destroy)(void *editor);
    /* Reports that the settings or the documents have changed. */
    void (*update)(void *editor, const RVRichTextOptions *options);
    /* Paints an area of the window. The upper left corner of the window is that of the picture. Returns 1, or 0 to let
     * the library paint it. */
    int32_t (*paint)(void *editor, const RVPixels *pixels, const RVRect *area);
    /* Processes a message to the window, such as a key or a mouse message. Returns 1 and sets `answer` to the result,
     * or returns 0 to let the library process the message. */
    int32_t (*handle)(void *editor, uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t *answer);
} RVRichTextEditor;

/* Sets the editor for the controls that are shown from now on. Null restores that of the library. The structure is
 * copied.
 *
 * Returns 0, or RV_ERR_HANDLE if a required function is missing. */
RV_API int32_t rvSetRichTextEditor(const RVRichTextEditor *editor);

/* --- Fields and values ---------------------------------------------------------------------------------- */

/* If a function below fails, for example because the control no longer exists, it returns 0 or null. Only
 * rvrte_insert_row, rvrte_update_inputfield and rvrte_notify return an error code. */

enum RVRichTextFieldFlags {
    RV_FIELD_ALIGNED = 0x1, /* right-aligned or centered */
    RV_FIELD_EDITABLE = 0x4,
    RV_FIELD_VISIBLE = 0x20,
    RV_FIELD_REMOVES_LINE = 0x40, /* if it is empty, its line is left out */
    RV_FIELD_FIXED_WIDTH = 0x80,
    RV_FIELD_MULTILINE = 0x100
};

/* A column or computed field that the document can contain. Strings are valid until the definition changes. */
typedef struct RVRichTextField {
    const char16_t *name;
    const char16_t *expression; /* of a computed field */
    const char16_t *format;     /* the display format, or null */
    int32_t column;             /* its number, which is at least 1001 for computed fields */
    int32_t flags;              /* a sum of RVRichTextFieldFlags */
    int32_t width;              /* in pixels */
} RVRichTextField;

/* Return the number of the field after `field`, or 0 if there is none. To get the first field, pass 0. Columns and
 * computed fields are numbered separately. */
RV_API int32_t rvrte_next_column(RVHandle window, int32_t field);
RV_API int32_t rvrte_next_compute(RVHandle window, int32_t field);
/* Get a field by its number. They return 1, or 0 if there is no such field. */
RV_API int32_t rvrte_column(RVHandle window, int32_t field, RVRichTextField *record);
RV_API int32_t rvrte_compute(RVHandle window, int32_t field, RVRichTextField *record);
/* Returns 1 if the user can edit this field, otherwise 0. */
RV_API int32_t rvrte_check_gobcol_update(RVHandle window, int32_t field);

/* In the next four functions, `column` is the number of the column in the data source. */

/* Returns the name of the field that shows the column, or null if there is none. */
RV_API const char16_t *rvrte_column_name(RVHandle window, int32_t column);
/* Returns 1 if the user can edit the column, otherwise 0. */
RV_API int32_t rvrte_column_updateable(RVHandle window, int32_t column);
/* Returns 1 if the column is computed, otherwise 0. */
RV_API int32_t rvrte_check_tblcol_compute(RVHandle window, int32_t column);
/* Returns the value of the column in new rows. */
RV_API const char16_t *rvrte_get_initial_value(RVHandle window, int32_t column);

/* Returns the value of a column in a display format. The caller frees the string with rvStgFree. */
RV_API char16_t *rvrte_format_column(RVHandle window, const char16_t *format, int32_t column, int32_t row);
/* Returns the value of a computed field. If `forPages` is 1, the string contains "$$PAGENO$$" instead of the page
 * number. The caller frees the string with rvStgFree. */
RV_API char16_t *rvrte_expr_compute(RVHandle window, int32_t field, int32_t row, int32_t forPages);

/* Sets an item to the text that the user has entered in a field.
 *
 * The text is checked first. If `asks` is 1, an event handler for RV_EVENT_ITEM_CHANGED can also refuse it. If `resets`
 * is 1, the item becomes null even if the text is refused. If `text` is null, the item becomes null.
 *
 * Returns 0, 1 if the text was refused, RV_ERR_ROW or RV_ERR_COLUMN. */
RV_API int32_t rvrte_update_inputfield(RVHandle window, int32_t row, int32_t column, const char16_t *text, int32_t asks,
                                       int32_t resets);
/* Inserts a row before row `row`. Returns the number of the new row. */
RV_API int32_t rvrte_insert_row(RVHandle window, int32_t row);
/* Deletes a row, or the current row if `row` is 0. Returns 1, or 0 if there is no such row. */
RV_API int32_t rvrte_delete_row(RVHandle window, int32_t row);
/* Returns 1 if rows are only retrieved when they are needed, otherwise 0. */
RV_API int32_t rvrte_retrieve_as_required(RVHandle window);
/* Retrieves the next rows. Returns 1, or 0 if all rows have already been retrieved. */
RV_API int32_t rvrte_retrieve_pending(RVHandle window);

/* --- Events and printing -------------------------------------------------------------------------------- */

/* To send an event to the event handler of the control, set its arguments with the next two functions, then call
 * rvrte_notify.
 *
 * `index` is the number of the argument, which begins with 0. rvrte_set_notifyarg_rvo sets it to the object that shows
 * a column. Both return 1, or 0 if there is no such argument. */
RV_API int32_t rvrte_set_notifyarg(RVHandle window, int32_t index, intptr_t value);
RV_API int32_t rvrte_set_notifyarg_rvo(RVHandle window, int32_t index, int32_t column);
/* Sends an RVEvent with these arguments. Returns what the event handler has passed to rvSetRC. */
RV_API int32_t rvrte_notify(RVHandle window, int32_t event);

/* The properties "rowvane.print.…". Strings are valid until these properties change. */
typedef struct RVRichTextPrint {
    const char16_t *pageRange, *documentName, *printerName, *fileName;
    int32_t marginLeft, marginRight, marginTop, marginBottom;
    int32_t copies, pageRangeInclude, paperSize, paperSource, orientation, collate, prompt;
    int32_t noUserPrompt;
} RVRichTextPrint;
/* Reads the print properties. Returns 1. */
RV_API int32_t rvrte_print_info(RVHandle window, RVRichTextPrint *settings);
/* Sets orientation, paper size and source, prompt and document name. The other members aren't used. Returns 1. */
RV_API int32_t rvrte_print_info_set(RVHandle window, const RVRichTextPrint *settings);
/* Sets the page margins. Returns 1. */
RV_API int32_t rvrte_print_info_set_margins(RVHandle window, int32_t left, int32_t right, int32_t top, int32_t bottom);
/* Switches the print preview on (1) or off (0). Returns 1. */
RV_API int32_t rvrte_print_preview_set(RVHandle window, int32_t isPreview);
/* Sets the units of the report: 1000 for thousandths of an inch, any other number for thousandths of a centimeter.
 * Returns 1. */
RV_API int32_t rvrte_set_units(RVHandle window, int32_t measuringBase);

#ifdef __cplusplus
}
#endif
#endif
