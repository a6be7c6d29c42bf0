#ifndef ROWVANE_RESULT_SET_H
#define ROWVANE_RESULT_SET_H

/* Rows as a struct of functions: what a control hands out, and what a program brings to make a control of it. */

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Functions answer 0, -1 when the rows are gone, -5 for no such row or column or one of another type. Rows and columns
 * count from 1. Values are good until the next call. */
typedef struct RVResultSet {
    size_t size;                               /* sizeof(RVResultSet) */
    void *data;                                /* for whoever brings the rows */
    void (*Release)(struct RVResultSet *rows); /* ends it; may be null */
    int32_t (*GetRowCount)(struct RVResultSet *rows, int32_t *count);
    int32_t (*GetColumnCount)(struct RVResultSet *rows, int32_t *count);
    /* The type is an RVValueType, 7 for a blob, whose values nobody asks for. The width is that of a text in
     * characters, the decimals of a decimal. The name may hold a table's, "emp.id", or be null. */
    int32_t (*GetColumnMetadata)(struct RVResultSet *rows, int32_t column, const char16_t **name, int32_t *type,
                                 int32_t *width);
    int32_t (*GetString)(struct RVResultSet *rows, int32_t row, int32_t column, const char16_t **text); /* null: none */
    int32_t (*GetDateTime)(struct RVResultSet *rows, int32_t row, int32_t column, RVDateTime *value, int32_t *isNull);
    int32_t (*GetDate)(struct RVResultSet *rows, int32_t row, int32_t column, RVDateTime *value, int32_t *isNull);
    int32_t (*GetTime)(struct RVResultSet *rows, int32_t row, int32_t column, RVDateTime *value, int32_t *isNull);
    int32_t (*GetDouble)(struct RVResultSet *rows, int32_t row, int32_t column, double *value, int32_t *isNull);
    int32_t (*GetDecimal)(struct RVResultSet *rows, int32_t row, int32_t column, RVDecimal *value, int32_t *isNull);
} RVResultSet;

/* The rows of a buffer, to be given to Release. 0, or -5 */
RV_API int32_t rvResultSetCreate(RVHandle control, int32_t buffer, RVResultSet **rows);

/* Makes a control with the columns of a result set, and copies its rows; null asks for a new one. In a window it takes
 * the place of what is there, otherwise that of the control, whose handle ends. `made` gets it. 0, -4 for a column of
 * no known type, -5 when the rows can't be read: then the control stays as it was. */
RV_API int32_t rvResultSetSyntaxWrite(RVHandle control, RVResultSet *rows, RVHandle *made);

/* --- To the client of an application server -------------------------------------------------------------- */

/* Sends a buffer through the dispatch library that the settings name, "[server] dispatch=libname.so": 0, -5 for another
 * buffer, -10 outside a server, or for a decimal without the library behind "conversion=", -11 when one of its
 * functions is missing, -12 when one doesn't answer 1000. The rows of a control that shares them are sent twice.
 *
 *   int MarInMarmot(void);                     not 0 inside a server
 *   int MarBeginResults(int columns);
 *   int MarDescribeCol(int column, int unused, const char *name, int type, int length, int precision, int scale,
 *                      int one);
 *   int MarBindCol(int column, int unused, int type, void *value, int size, int *length, short *isNull);
 *   int MarSendData(void);                     a row: the values are where they were bound; isNull is -1 or 0
 *   int MarEndResults(int rows);
 *
 * Types are 0 a text, 2 a long text, 8 an int, 9 a float, 10 a double, 12 two ints, the days since 1900 and the time in
 * 300ths of a second, 17 a decimal of the server. Texts are in the ANSI code page; dates and times are texts. */
RV_API int32_t rvResultSetSend(RVHandle control, int32_t buffer);

#ifdef __cplusplus
}
#endif
#endif
