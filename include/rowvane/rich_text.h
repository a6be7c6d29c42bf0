#ifndef ROWVANE_RICH_TEXT_H
#define ROWVANE_RICH_TEXT_H

/* Reports in the rich-text style, for programs that bring an editor of their own.
 *
 *   The library shows the document of the current row and lets people type into its fields. An editor of the program
 * takes the place of that in the window, with the toolbars, rulers and menus that the report asks for. It reads fields
 * and values with the functions below and changes the document itself with rvModify, as "rowvane.detail.text". On paper
 * the library prints the document.
 *
 * - Texts of documents are in Rich Text Format. A field is a merge field with the name of a column or computed field.
 */

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- An editor of the program --------------------------------------------------------------------------- */

/* What the report asks of it: the attributes "richtext.…" with these names, 1 for yes. */
typedef struct RVRichTextOptions {
    const char16_t *detail, *header, *footer; /* the texts */
    const char16_t *initialFile;              /* with which the document begins */
    uint32_t backColor, inputFieldBackColor;
    int32_t headerFooter, wordWrap, popMenu, pictureFrame, inputFieldNamesVisible, inputFieldsVisible, tabsVisible,
        spacesVisible, returnsVisible, tabBar, rulerBar, toolBar, statusBar, readOnly;
    int32_t measuringBase; /* what an inch is in the report's measure: 1000 or 2540 */
    int32_t marginLeft, marginTop, marginRight, marginBottom, paperSize, orientation;
} RVRichTextOptions;

typedef struct RVRichTextEditor {
    uint32_t size; /* sizeof(RVRichTextEditor) */
    void *context; /* handed to `create` */
    /* An editor for the window of a control; null leaves it to the library. */
    void *(*create)(void *context, RVHandle window, const RVRichTextOptions *options);
    void (*destroy)(void *editor);
    /* The report asks for something else, or its texts have changed. May be null. */
    void (*update)(void *editor, const RVRichTextOptions *options);
    /* Paints an area of the window; its upper left corner is that of the pixels. 1, or 0 when the library is to do
     * it. */
    int32_t (*paint)(void *editor, const RVPixels *pixels, const RVRect *area);
    /* Keys, mouse and all other messages to the window: 1 with an answer, or 0 when the library is to handle it. */
    int32_t (*handle)(void *editor, uint32_t message, uintptr_t wParam, intptr_t lParam, intptr_t *answer);
} RVRichTextEditor;

/* For the controls that are shown from now on; null for that of the library. 0, or -5 when one of the functions is
 * missing. */
RV_API int32_t rvSetRichTextEditor(const RVRichTextEditor *editor);

/* --- Fields and values ---------------------------------------------------------------------------------- */

enum RVRichTextFieldFlags {
    RV_FIELD_ALIGNED = 0x1, /* not to the left */
    RV_FIELD_EDITABLE = 0x4,
    RV_FIELD_VISIBLE = 0x20,
    RV_FIELD_REMOVES_LINE = 0x40, /* when it is empty */
    RV_FIELD_FIXED_WIDTH = 0x80,
    RV_FIELD_MULTILINE = 0x100
};

/* A column or computed field that the document may show. Texts are good until the definition changes. */
typedef struct RVRichTextField {
    const char16_t *name;
    const char16_t *expression; /* of a computed field */
    const char16_t *format;     /* null for none */
    int32_t column;             /* its number; from 1001 on for computed fields */
    int32_t flags;              /* RVRichTextFieldFlags */
    int32_t width;              /* in pixels */
} RVRichTextField;

/* Fields count from 1, columns and computed fields each for themselves. The number behind another one, which may be 0;
 * 0 behind the last. */
RV_API int32_t rvrte_next_column(RVHandle window, int32_t field);
RV_API int32_t rvrte_next_compute(RVHandle window, int32_t field);
/* 1, or 0 for no such field. */
RV_API int32_t rvrte_column(RVHandle window, int32_t field, RVRichTextField *record);
RV_API int32_t rvrte_compute(RVHandle window, int32_t field, RVRichTextField *record);
/* Whether people may type into it. */
RV_API int32_t rvrte_check_gobcol_update(RVHandle window, int32_t field);

/* By the number of the column in the data source: the name of its field, or null; whether people may type into it;
 * whether it is computed; what it has in new rows. */
RV_API const char16_t *rvrte_column_name(RVHandle window, int32_t column);
RV_API int32_t rvrte_column_updateable(RVHandle window, int32_t column);
RV_API int32_t rvrte_check_tblcol_compute(RVHandle window, int32_t column);
RV_API const char16_t *rvrte_get_initial_value(RVHandle window, int32_t column);

/* A value as the format shows it, and that of a computed field on a row. With `forPages`, "$$PAGENO$$" stands where the
 * number of the page belongs. The texts belong to the caller: see rvStgFree. */
RV_API char16_t *rvrte_format_column(RVHandle window, const char16_t *format, int32_t column, int32_t row);
RV_API char16_t *rvrte_expr_compute(RVHandle window, int32_t field, int32_t row, int32_t forPages);

/* Takes a text into an item, which is emptied first with `resets`. With `asks` the owner of the control is asked. 0;
 * 1 the text is refused; -1, -2 no such item; -5 */
RV_API int32_t rvrte_update_inputfield(RVHandle window, int32_t row, int32_t column, const char16_t *text, int32_t asks,
                                       int32_t resets);
/* The new row, before this one. */
RV_API int32_t rvrte_insert_row(RVHandle window, int32_t row);
/* 1, or 0 */
RV_API int32_t rvrte_delete_row(RVHandle window, int32_t row);
/* Whether rows are retrieved when they are needed, and the next of them: 1 while there are more. */
RV_API int32_t rvrte_retrieve_as_required(RVHandle window);
RV_API int32_t rvrte_retrieve_pending(RVHandle window);

/* --- Events and printing -------------------------------------------------------------------------------- */

/* Tells the owner of an RVEvent, with words that were set before (from 0): numbers, or the object that shows a column.
 * Answers what the owner does; the others 1, 0 for an index beyond the words. */
RV_API int32_t rvrte_set_notifyarg(RVHandle window, int32_t index, intptr_t value);
RV_API int32_t rvrte_set_notifyarg_rvo(RVHandle window, int32_t index, int32_t column);
RV_API int32_t rvrte_notify(RVHandle window, int32_t event);

/* The properties "rowvane.print.…". Texts are good until these change. */
typedef struct RVRichTextPrint {
    const char16_t *pageRange, *documentName, *printerName, *fileName;
    int32_t marginLeft, marginRight, marginTop, marginBottom;
    int32_t copies, pageRangeInclude, paperSize, paperSource, orientation, collate, prompt;
    int32_t noUserPrompt;
} RVRichTextPrint;
/* 1. The second takes over orientation, paper, prompt and the name of the document. */
RV_API int32_t rvrte_print_info(RVHandle window, RVRichTextPrint *settings);
RV_API int32_t rvrte_print_info_set(RVHandle window, const RVRichTextPrint *settings);
RV_API int32_t rvrte_print_info_set_margins(RVHandle window, int32_t left, int32_t right, int32_t top, int32_t bottom);
RV_API int32_t rvrte_print_preview_set(RVHandle window, int32_t isPreview);
/* Lengths in the report are thousandths of an inch for 1000, otherwise of a centimetre. */
RV_API int32_t rvrte_set_units(RVHandle window, int32_t measuringBase);

#ifdef __cplusplus
}
#endif
#endif
