#ifndef ROWVANE_SAVE_H
#define ROWVANE_SAVE_H

/* Saving rows and printing pages. What is made is whole, or the call fails and an older file of that name is still
 * there: also when the rows of a report inside, or of a list that shows texts for codes, can't be had on the way
 * because somebody has locked the database or the server has gone. rvGetMessageText tells why. Calling again tries
 * again; rowvane/database.h tells how to wait longer for a lock. What a definition names in vain doesn't fail: a
 * picture, a report or a table that isn't there. Then rvGetMessageText tells of it behind a call that went well. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Saves the rows, with the values as they are stored. `code` is an RVSaveAsType, below 0 for headings; `encoding` an
 * RVEncoding, for formats that are text. Null asks the user for the file. How many rows were written, or 1 for XML; below
 * 0 when it failed: see rvGetMessageText. */
RV_API int32_t rvSaveAs(RVHandle control, int32_t code, const char16_t *fileName, int32_t encoding);
/* The same for RV_MSG_SAVE_AS. */
typedef struct RVSaveAsRequest {
    const char16_t *fileName; /* null or empty: the user is asked */
    int32_t code;             /* an RVSaveAsType */
    int32_t encoding;         /* an RVEncoding, for formats that are text */
} RVSaveAsRequest;

/* Saves the report as it is laid out as text in the ANSI code page, with the values as they are shown, a line for each
 * of its lines. Each text stands between two qualifiers and before a separator; null writes nothing. Line breaks inside
 * become blanks unless they are kept. 1, or -1 */
RV_API int32_t rvSaveAsAscii(RVHandle control, const char16_t *fileName, const char16_t *separator,
                             const char16_t *qualifier, const char16_t *lineEnd, int32_t keepLineBreaks);
/* In an RVEncoding. */
RV_API int32_t rvSaveAsAsciiEx(RVHandle control, const char16_t *fileName, const char16_t *separator,
                               const char16_t *qualifier, const char16_t *lineEnd, int32_t keepLineBreaks,
                               int32_t encoding);

/* Writes a text that the program has, such as a written definition or a web page, the way all files are written: it
 * appears under its name only when it is complete, and until then an older one stays as it is. 0, or -1: `error`, null
 * or of at least 256 characters, tells why. */
RV_API int32_t rvSaveText(const char16_t *fileName, const char16_t *text, int32_t encoding, char16_t *error);

/* The text of a definition or another file, whose bytes the program has read: its byte order mark tells the encoding;
 * without one it is in UTF-8, or otherwise in the code page of the settings. It belongs to the caller: see rvStgFree.
 */
RV_API char16_t *rvTextOfFile(const char *bytes, size_t length);

/* Prints into the file that the property "rowvane.print.filename" names, a PDF or, for a name that ends in .png,
 * pictures; without one into a PDF in the current folder, called like the report. 0, or -1. With `showProgress` the
 * user sees how far it is and may end it. */
RV_API int32_t rvPrint(RVHandle control, int32_t showProgress);
/* The same; `device` isn't used. */
RV_API int32_t rvPrintObject(RVHandle control, int32_t showProgress, void *device);
/* Ends a running print job, from within one of its events: 1, or RV_ERR_FAILED when there is none. */
RV_API int32_t rvPrintCancel(RVHandle control);
/* Tells that page header and footer leave no room for rows on the printer's paper; null when they do. The text belongs
 * to the caller. */
RV_API char16_t *rvGetExceedPageMessage(RVHandle control);

/* A picture of all rows as one page, for the clipboard and other programs. */
typedef struct RVMetafilePicture {
    int32_t mappingMode;   /* 8: it takes any size */
    int32_t width, height; /* in hundredths of a millimetre */
    uint32_t size;         /* of the Windows metafile */
    const void *bytes;
} RVMetafilePicture;
/* Width and height in pixels take the place of the report's own when both are given. rvStgFree frees it. Null for a
 * picture of 32768 pixels or more; rvGetMessageText tells why. */
RV_API RVMetafilePicture *rvMetaFile(RVHandle control, int32_t unused, int32_t width, int32_t height);

/* Writes the pages on which a graph stands, with nothing else on them: as PDF or, for a name that ends in .png, as
 * pictures. 0 done, -1 when there is no such graph or the file can't be written. */
RV_API intptr_t rvGraphSaveAsPdf(RVHandle control, const char16_t *graph, const char16_t *file);

#ifdef __cplusplus
}
#endif
#endif
