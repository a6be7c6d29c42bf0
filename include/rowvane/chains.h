#ifndef ROWVANE_CHAINS_H
#define ROWVANE_CHAINS_H

/* Reports as scripts speak of them: report.data[2, 3], report.data.filter[1], report.region.visible = "0".
 *
 *   A chain begins with the control (rvCreateObjectStorage). Each link is a call: one that goes on gets an RV_OBJECT
 * for the next, the last one a value.
 *
 * - On a control: "rowvane" for its properties, "data" for its rows, the name of a column or object.
 * - On data and columns: "primary", "filter" or "delete" for the buffer, "selected" for the rows that are, "current" or
 *   "original" for the values; then the items, or those of the given rows and columns, which count from 1:
 *   data[row], data[row, column], data[row, column, row, column], region[row], region[row, row].
 * - On a report in another report, and on a column whose values are chosen from one: "object" is that report.
 *   lines[row].object is the one that belongs to a row.
 * - On a document (rowvane/documents.h), "object" is what its program answers to: chart.object.title. What the report
 *   doesn't know is read there without that word, too.
 * - Any other word is a property, whose value is a text, and which can go on: region.font.height.
 *
 * Functions answer 0 or an RVChainError. A name may hold several links, with dots between them. Parts of a report are
 * looked up when they are used: for what is gone, and for a control that is gone, the answer is RV_CHAIN_FAILED.
 * rowvane.py in the examples is a module for Python on top of this. */

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

enum RVChainError {
    RV_CHAIN_NUMBER = 20506,  /* there is no number in that row */
    RV_CHAIN_NAME = 20536,    /* no column or object of this name */
    RV_CHAIN_TYPE = 20537,    /* the value doesn't fit */
    RV_CHAIN_INDEXES = 20538, /* too many or too few in the brackets */
    RV_CHAIN_FAILED = 20539,
    RV_CHAIN_COLUMN = 20559, /* beyond the last, or another number of values than columns */
    RV_CHAIN_ROW = 20560     /* no such row, or no values */
};

typedef struct RVObjectStorage RVObjectStorage;

/* Null without a control. */
RV_API RVObjectStorage *rvCreateObjectStorage(RVHandle control);
RV_API void rvDestroyObjectStorage(RVObjectStorage *object);
/* Frees what a read put into a value; not an RV_OBJECT, which rvDestroyObjectStorage ends. */
RV_API void rvFreeValue(RVFunctionValue *value);

/* Read a link. Without `isLast` the value is an RV_OBJECT. Items have the types of their columns; several are lists,
 * and rows lists of lists. */
RV_API int32_t rvGetProperty(const RVObjectStorage *object, const char16_t *name, int32_t isLast,
                             RVFunctionValue *value);
RV_API int32_t rvGetPropertyItem(const RVObjectStorage *object, const char16_t *name, const uint32_t *indexes,
                                 int32_t count, int32_t isLast, RVFunctionValue *value);
/* Write the last link. Rows that aren't there yet are added. A list fills rows and columns; without indexes it takes
 * the place of all rows, which stay as they are when that fails. One value for several rows writes the first. */
RV_API int32_t rvSetProperty(const RVObjectStorage *object, const char16_t *name, const RVFunctionValue *value);
RV_API int32_t rvSetPropertyItem(const RVObjectStorage *object, const char16_t *name, const uint32_t *indexes,
                                 int32_t count, const RVFunctionValue *value);
/* Calls a function of the document in an object: name "redraw" on the part "chart". */
RV_API int32_t rvInvokeMethod(const RVObjectStorage *object, const char16_t *name, const RVFunctionValue *arguments,
                              int32_t count, RVFunctionValue *value);

/* What lies at a point of a window, for a program that drags it, and on which row; 0 beside the rows. 0 or -5 */
RV_API int32_t rvDragObjectCreate(RVHandle window, int32_t x, int32_t y, RVObjectStorage **object, int32_t *row);
RV_API int32_t rvDragObjectDestroy(RVHandle window, RVObjectStorage *object);

#ifdef __cplusplus
}
#endif
#endif
