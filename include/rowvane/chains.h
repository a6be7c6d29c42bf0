#ifndef ROWVANE_CHAINS_H
#define ROWVANE_CHAINS_H

/* Accessing reports from a scripting language, with expressions such as report.data[2, 3] or report.region.visible =
 * "0". examples/rowvane.py is a Python module that uses these functions.
 *
 * --- Chains
 *
 * An expression is a chain of names. Begin with rvCreateObjectStorage, which returns an object for the control. Then
 * call a function for each name. All names but the last return the object for the next call; the last one reads or
 * writes a value. A single call can also contain several names with dots between them: u"region.font.height".
 *
 * --- Names
 *
 * After a control:
 * - "rowvane": its properties
 * - "data": its rows
 * - the name of a column or another object
 *
 * After "data" or a column, in this order, each of them optional:
 * - "primary", "filter" or "delete": the buffer
 * - "current" or "original": the current values, or those that were retrieved
 * - "selected": only selected rows
 * - rows and columns in brackets, which begin with 1: data[row], data[row, column], data[firstRow, firstColumn,
 *   lastRow, lastColumn], region[row], region[firstRow, lastRow]
 *
 * After a report inside this one, or a column with a drop-down report:
 * - "object": this report. lines[row].object is the report that belongs to a row.
 *
 * After a document (see rowvane/documents.h):
 * - "object": the properties and functions of the document, such as chart.object.title. If the report doesn't know a
 *   name, it is also searched in the document without "object".
 *
 * All other names are properties. Their values are strings.
 *
 * --- Results
 *
 * The functions return 0 or an RVChainError. If the control or a part of the report no longer exists, they return
 * RV_CHAIN_FAILED. The host program can handle errors in one place: see chainFailed in RVHostServices. */

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

enum RVChainError {
    RV_CHAIN_NUMBER = 20506,  /* no such row, when a single number is read */
    RV_CHAIN_NAME = 20536,    /* no such column or object */
    RV_CHAIN_TYPE = 20537,    /* the value has the wrong type */
    RV_CHAIN_INDEXES = 20538, /* too many or too few numbers in brackets */
    RV_CHAIN_FAILED = 20539,  /* any other error */
    RV_CHAIN_COLUMN = 20559,  /* no such column, or the number of values differs from that of the columns */
    RV_CHAIN_ROW = 20560      /* no such row, or no values */
};

/* A part of a report: the result of the names in a chain so far. */
typedef struct RVObjectStorage RVObjectStorage;

/* Creates an object for a control, or returns null if there is no control. Free it with rvDestroyObjectStorage. */
RV_API RVObjectStorage *rvCreateObjectStorage(RVHandle control);
RV_API void rvDestroyObjectStorage(RVObjectStorage *object);
/* Frees the memory that a read value refers to. If it is an RV_OBJECT, call rvDestroyObjectStorage instead. */
RV_API void rvFreeValue(RVFunctionValue *value);

/* Read what `name` refers to.
 *
 * If `isLast` is 0, `value` receives an RV_OBJECT for the next call. Otherwise, it receives the value. An item has the
 * type of its column. Several items are an RV_LIST, several rows a list of such lists. `indexes` contains the `count`
 * numbers in brackets. */
RV_API int32_t rvGetProperty(const RVObjectStorage *object, const char16_t *name, int32_t isLast,
                             RVFunctionValue *value);
RV_API int32_t rvGetPropertyItem(const RVObjectStorage *object, const char16_t *name, const uint32_t *indexes,
                                 int32_t count, int32_t isLast, RVFunctionValue *value);

/* Write what `name` refers to.
 *
 * Rows that don't exist are appended. A list sets several items. Without `indexes`, a list of rows replaces all rows;
 * if this fails, the old rows remain. The next update inserts the new rows, and doesn't delete the old ones. To change
 * existing rows, specify them with `indexes`. If a single value is written to several rows, only the first row changes.
 */
RV_API int32_t rvSetProperty(const RVObjectStorage *object, const char16_t *name, const RVFunctionValue *value);
RV_API int32_t rvSetPropertyItem(const RVObjectStorage *object, const char16_t *name, const uint32_t *indexes,
                                 int32_t count, const RVFunctionValue *value);

/* Calls a function of a document. For chart.object.redraw(), `object` is the part "chart", and `name` is "redraw".
 * `value` receives the result. */
RV_API int32_t rvInvokeMethod(const RVObjectStorage *object, const char16_t *name, const RVFunctionValue *arguments,
                              int32_t count, RVFunctionValue *value);

/* Creates an object for the column at a point of a window, so that the host program can drag it. If there is no column,
 * it refers to the properties of the control. `row` receives the row, or 0 if there is none.
 *
 * Returns 0 or RV_ERR_HANDLE. Free the object with rvDragObjectDestroy, which returns 0. */
RV_API int32_t rvDragObjectCreate(RVHandle window, int32_t x, int32_t y, RVObjectStorage **object, int32_t *row);
RV_API int32_t rvDragObjectDestroy(RVHandle window, RVObjectStorage *object);

#ifdef __cplusplus
}
#endif
#endif
