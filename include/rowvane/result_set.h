#ifndef ROWVANE_RESULT_SET_H
#define ROWVANE_RESULT_SET_H

/* Exchanging rows as a table of functions: reading the rows of a control, and creating a control from rows of the host
 * program. */

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

/* A set of rows with functions that read them.
 *
 * GetDouble and GetDecimal read all types of numbers. The other functions read columns of the type in their name. First
 * get the type with GetColumnMetadata: for a column of another type, GetString returns RV_ERR_HANDLE, but the others
 * return 0 and leave `value` and `isNull` unchanged.
 *
 * The functions return 0, or a negative number if the rows no longer exist or there is no such row or column. Strings
 * are valid until the next call. `isNull` receives 1 if the value is null, otherwise 0. */
typedef struct RVResultSet {
    size_t size; /* sizeof(RVResultSet) */
    void *data;  /* belongs to the creator of the result set */
    /* Frees the result set. Can be null if the host program has created it. */
    void (*Release)(struct RVResultSet *rows);
    int32_t (*GetRowCount)(struct RVResultSet *rows, int32_t *count);
    int32_t (*GetColumnCount)(struct RVResultSet *rows, int32_t *count);
    /* `name` can contain the name of the table, such as "emp.id", or be null. `type` is an RVValueType, or 7 for a
     * BLOB, whose values aren't read. `width` is the greatest number of characters for RV_TEXT, and the number of
     * decimal places for RV_DECIMAL. */
    int32_t (*GetColumnMetadata)(struct RVResultSet *rows, int32_t column, const char16_t **name, int32_t *type,
                                 int32_t *width);
    int32_t (*GetString)(struct RVResultSet *rows, int32_t row, int32_t column,
                         const char16_t **text); /* `text` receives a null pointer for a null */
    int32_t (*GetDateTime)(struct RVResultSet *rows, int32_t row, int32_t column, RVDateTime *value, int32_t *isNull);
    int32_t (*GetDate)(struct RVResultSet *rows, int32_t row, int32_t column, RVDateTime *value, int32_t *isNull);
    int32_t (*GetTime)(struct RVResultSet *rows, int32_t row, int32_t column, RVDateTime *value, int32_t *isNull);
    int32_t (*GetDouble)(struct RVResultSet *rows, int32_t row, int32_t column, double *value, int32_t *isNull);
    int32_t (*GetDecimal)(struct RVResultSet *rows, int32_t row, int32_t column, RVDecimal *value, int32_t *isNull);
} RVResultSet;

/* Creates a result set with the rows in a buffer of a control. `buffer` is an RVBufferCode. `rows` receives the result
 * set; free it with its function Release. Returns 0. */
RV_API int32_t rvResultSetCreate(RVHandle control, int32_t buffer, RVResultSet **rows);

/* Creates a control with the columns of a result set, and copies the rows.
 *
 * If `control` isn't null, it is destroyed, and the new control gets its window and its event handler. `made` receives
 * the new control.
 *
 * Returns 0, RV_ERR_TYPE if a column has an unknown type, or RV_ERR_HANDLE if the rows can't be read. If it failed,
 * `control` remains unchanged. */
RV_API int32_t rvResultSetSyntaxWrite(RVHandle control, RVResultSet *rows, RVHandle *made);

/* --- Application servers -------------------------------------------------------------------------------- */

/* Errors of rvResultSetSend. */
enum RVSendResult {
    RV_SEND_NO_SERVER = -10, /* the program doesn't run inside an application server, or a column contains decimals, and
                              * the library in the setting "conversion" can't be loaded */
    RV_SEND_MISSING_FUNCTION = -11, /* the dispatch library lacks one of the functions below */
    RV_SEND_FAILED = -12            /* one of these functions has returned something else than 1000 */
};
/* Sends the rows of a buffer to the client of an application server. `buffer` is an RVBufferCode.
 *
 * The settings specify the dispatch library that sends the rows: "dispatch=libname.so" in the section [server]. It must
 * contain these functions, which return 1000 if they succeed:
 *
 *     int MarInMarmot(void);      returns 0 if the program isn't inside a server
 *     int MarBeginResults(int columns);
 *     int MarDescribeCol(int column, int unused, const char *name, int type, int length,
 *                        int precision, int scale, int one);
 *     int MarBindCol(int column, int unused, int type, void *value, int size, int *length, short *isNull);
 *     int MarSendData(void);      sends a row with the values of the bound variables; isNull is -1 or 0
 *     int MarEndResults(int rows);
 *
 * The types are 0 for a string, 2 for a long string, 8 for int, 9 for float, 10 for double, 12 for two ints (the days
 * since 1900, and the time in 1/300 seconds), and 17 for a decimal of the server. Strings are in the ANSI code page.
 * Dates and times are sent as strings.
 *
 * If the control shares its rows with others, they are sent twice.
 *
 * Returns 0, an RVSendResult, or RV_ERR_HANDLE if there is no such buffer. */
RV_API int32_t rvResultSetSend(RVHandle control, int32_t buffer);

#ifdef __cplusplus
}
#endif
#endif
