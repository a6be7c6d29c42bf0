#ifndef ROWVANE_ITEMS_H
#define ROWVANE_ITEMS_H

/* Reading and changing the items of rows. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* 0, -1 no such row, -2 no such column, -4 the column has other values, -5 no such buffer, RV_ERR_NULL. `original` asks
 * for the value as it was retrieved. rvGetItemDouble reads every kind of number. */
RV_API int32_t rvGetItemDouble(RVHandle control, int32_t row, int32_t column, double *value, int32_t buffer,
                               int32_t original);
RV_API int32_t rvGetItemDecimal(RVHandle control, int32_t row, int32_t column, RVDecimal *value, int32_t buffer,
                                int32_t original);
RV_API int32_t rvGetItemDateTime(RVHandle control, int32_t row, int32_t column, RVDateTime *value, int32_t buffer,
                                 int32_t original);
/* Fills in any value as text. Days come as people see them, perhaps without their century: rvGetItemFormattedString
 * with u"yyyy-mm-dd" gives a text that comes back whole. A text that fills `length` characters stays without a zero:
 * give one more than rvGetItemOrComputeTextLength answers. */
RV_API int32_t rvGetItemString(RVHandle control, int32_t row, int32_t column, char16_t *text, int32_t length,
                               int32_t buffer, int32_t original);
RV_API int32_t rvGetItemStringLong(RVHandle control, int32_t row, int32_t column, char16_t *text, int32_t length,
                                   int32_t buffer, int32_t original);
/* The same in a display format, or for null in that of the object which shows the column. Here rvGetItemFormattedLength
 * tells how long the text is. */
RV_API int32_t rvGetItemFormattedString(RVHandle control, int32_t row, int32_t column, char16_t *text, int32_t length,
                                        int32_t buffer, const char16_t *format);
/* How long these texts are; the first doesn't know computed fields. */
RV_API int32_t rvGetItemTextLength(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original);
RV_API int32_t rvGetItemOrComputeTextLength(RVHandle control, int32_t row, int32_t column, int32_t buffer,
                                            int32_t original);
RV_API int32_t rvGetItemFormattedLength(RVHandle control, int32_t row, int32_t column, int32_t buffer,
                                        const char16_t *format);
/* The length of a text, 0 for null. Of numbers and dates the size in bytes, also for null. */
RV_API int32_t rvGetItemLength(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original);
RV_API int32_t rvGetItemLengthLong(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original);
/* 1 when the item is null, otherwise 0, or one of the codes above. */
RV_API int32_t rvIsItemNull(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original);
/* An RVValueType, 6 for a timestamp, 7 for a blob, or a negative code. */
RV_API int32_t rvGetItemType(RVHandle control, int32_t column);
/* Of an item: 1 when it was changed, or 0. For column 0 of the row: 0, 1 changed, 2 new, 3 both. */
RV_API int32_t rvGetItemStatus(RVHandle control, int32_t row, int32_t column, int32_t buffer);
/* With 0 there is nothing left to write, but a new row stays new; with 1 it counts as one that the database has. */
RV_API int32_t rvSetItemStatus(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t status);

/* Change an item of the primary buffer; a null pointer makes it null. 0, or one of the codes above: -4 also for a day or
 * time that doesn't exist, and for a number without end. */
RV_API int32_t rvSetItemString(RVHandle control, int32_t row, int32_t column, const char16_t *value);
RV_API int32_t rvSetItemDouble(RVHandle control, int32_t row, int32_t column, const double *value);
RV_API int32_t rvSetItemDateTime(RVHandle control, int32_t row, int32_t column, const RVDateTime *value);
RV_API int32_t rvSetItemDecimal(RVHandle control, int32_t row, int32_t column, const RVDecimal *value);
RV_API int32_t rvSetItemReal(RVHandle control, int32_t row, int32_t column, const float *value);
RV_API int32_t rvSetItemLong(RVHandle control, int32_t row, int32_t column, const int32_t *value);
RV_API int32_t rvSetItemULong(RVHandle control, int32_t row, int32_t column, const uint32_t *value);

/* Changes an item of any buffer. `type` is an RVValueType, which tells what `value` points to; null makes it null. */
RV_API int32_t rvSetItem(RVHandle control, int32_t type, int32_t row, int32_t column, int32_t buffer,
                         const void *value);
/* The same from a text, converted to the type of the column: -5 for one that is no date. What is no number
 * makes 0. */
RV_API int32_t rvSetItemFromText(RVHandle control, int32_t row, int32_t column, int32_t buffer, const char16_t *text);
RV_API int32_t rvSetItemNull(RVHandle control, int32_t row, int32_t column);

/* Lets people edit the document in a cell, as a double click does; in an empty cell a new one is made. 0; -1 no such
 * row, or no program that could do it (see rowvane/documents.h); -2 or -5 for a column without documents, -2 for
 * drawings. */
RV_API int32_t rvOleActivateItem(RVHandle control, int32_t row, int32_t column, int32_t action);

#ifdef __cplusplus
}
#endif
#endif
