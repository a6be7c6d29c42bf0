#ifndef ROWVANE_SAVE_H
#define ROWVANE_SAVE_H

/* Saving rows to files, and printing reports.
 *
 * A file is either complete, or the function fails and an older file with this name remains. It also fails if the rows
 * of a report inside this one, or of a drop-down list, can't be retrieved, for example because the database is locked.
 * You can call the function again. See RVLogin for how to wait longer for a lock.
 *
 * A missing picture, report or table isn't an error, nor is text that doesn't fit its label. After the function has
 * succeeded, rvGetMessageText describes these problems. */

#include "rowvane/file_formats.h"
#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Saving --------------------------------------------------------------------------------------------- */

/* Errors of rvSaveAs. For other errors, it returns RV_ERR_FAILED. */
enum RVSaveAsResult {
    RV_SAVE_ERR_NO_NAME = -2 /* there is no file name: the user canceled, or the control doesn't show dialogs */
};
/* Saves the rows with their stored values. RV_SAVE_CSV, RV_SAVE_EXCEL8 and other formats with columns omit computed
 * fields: compute these values in the SELECT statement.
 *
 * `format` is an RVSaveAsType. If it is negative, the file begins with the names of the columns. `encoding` is an
 * RVEncoding, and is only used for text formats. If `fileName` is null or empty, the user is asked for a file.
 *
 * Returns the number of saved rows, or 1 for RV_SAVE_XML. Returns RV_SAVE_ERR_NO_NAME or another negative number if it
 * failed. */
RV_API int32_t rvSaveAs(RVHandle control, int32_t format, const char16_t *fileName, int32_t encoding);

/* The arguments of RV_MSG_SAVE_AS, with the same meaning as in rvSaveAs. */
typedef struct RVSaveAsRequest {
    const char16_t *fileName;
    int32_t code; /* the format */
    int32_t encoding;
} RVSaveAsRequest;

/* Saves the report as text with its formatted values. Each line of the report becomes a line of the file.
 *
 * Each value is written as `qualifier`, value, `qualifier`, `separator`. `lineEnd` ends a line. Any of these strings
 * can be null or empty. Line breaks inside a value become spaces, unless `keepLineBreaks` is 1.
 *
 * rvSaveAsAscii uses RV_ANSI, rvSaveAsAsciiEx any RVEncoding. Both return 1 or RV_ERR_FAILED. */
RV_API int32_t rvSaveAsAscii(RVHandle control, const char16_t *fileName, const char16_t *separator,
                             const char16_t *qualifier, const char16_t *lineEnd, int32_t keepLineBreaks);
RV_API int32_t rvSaveAsAsciiEx(RVHandle control, const char16_t *fileName, const char16_t *separator,
                               const char16_t *qualifier, const char16_t *lineEnd, int32_t keepLineBreaks,
                               int32_t encoding);

/* Writes a string to a file, for example a definition or a web page. An older file is only replaced when the new one is
 * complete. `encoding` is an RVEncoding.
 *
 * Returns 0 or RV_ERR_FAILED. */
RV_API int32_t rvSaveText(const char16_t *fileName, const char16_t *text, int32_t encoding, char16_t *error);

/* Converts the bytes of a text file, such as a definition, to a string. The caller frees it with rvStgFree.
 *
 * The encoding is that of the byte order mark. Without one, the function recognizes UTF-16 by two ASCII characters at
 * the beginning, and UTF-8, even if a few values end with an incomplete letter. Other text is in the code page of the
 * settings. */
RV_API char16_t *rvTextOfFile(const char *bytes, size_t length);

/* --- Printing ------------------------------------------------------------------------------------------- */

/* Prints the report.
 *
 * If the property "rowvane.print.filename" contains a file name, the pages are written to this file: as pictures if it
 * ends in .png, otherwise as PDF. If it is empty, they go to the printer in "rowvane.print.printername", or to the
 * default printer of the desktop. Without a desktop, a PDF file with the name of the report is written to the current
 * folder.
 *
 * If "rowvane.print.prompt" is yes, the user first chooses the printer and its settings. This isn't done if there is a
 * file name, if the control shows no message boxes, or without a desktop.
 *
 * If `showProgress` is 1, a box shows the progress, and the user can cancel. The box has the keyboard focus, so the
 * Enter key and the space bar press "Cancel". Pass 0 if the user may be typing, or scanning barcodes, while the report
 * is printed.
 *
 * Returns 0, or a negative number if printing failed or was canceled. */
RV_API int32_t rvPrint(RVHandle control, int32_t showProgress);
/* Same as rvPrint. `device` isn't used. */
RV_API int32_t rvPrintObject(RVHandle control, int32_t showProgress, void *device);

/* Cancels the running print job. Call it in an event handler, for example of RV_EVENT_PRINT_PAGE.
 *
 * Returns 1, or RV_ERR_FAILED if nothing is being printed. */
RV_API int32_t rvPrintCancel(RVHandle control);

/* Returns a warning if the page header and footer leave no room for rows on the paper of the printer, or null if there
 * is room. The caller frees the string with rvStgFree. */
RV_API char16_t *rvGetExceedPageMessage(RVHandle control);

/* Writes the pages that contain a graph to a file, without the other objects: as pictures if the file name ends in
 * .png, otherwise as PDF.
 *
 * Returns 0, or RV_ERR_FAILED if there is no such graph or the file can't be written. */
RV_API intptr_t rvGraphSaveAsPdf(RVHandle control, const char16_t *graph, const char16_t *file);

/* --- Pictures ------------------------------------------------------------------------------------------- */

/* A picture of a report in the format WMF. */
typedef struct RVMetafilePicture {
    int32_t mappingMode;   /* always 8: the picture can be scaled in both directions */
    int32_t width, height; /* in hundredths of a millimeter */
    uint32_t size;         /* the number of bytes */
    const void *bytes;
} RVMetafilePicture;
/* Creates a picture of the report with all its rows on one page, for example for the clipboard.
 *
 * If `width` and `height` are greater than 0, the picture has this size in pixels instead of that of the report.
 * `unused` isn't used.
 *
 * Returns null if the picture would have 32768 pixels or more in one direction. The caller frees the result, including
 * `bytes`, with a single call of rvStgFree. */
RV_API RVMetafilePicture *rvMetaFile(RVHandle control, int32_t unused, int32_t width, int32_t height);

#ifdef __cplusplus
}
#endif
#endif
