#ifndef ROWVANE_COLUMNS_H
#define ROWVANE_COLUMNS_H

/* What columns hold, check and offer.
 *
 * Where a text is filled in, one that takes all `length` characters stays without a zero: the function with "Length"
 * in its name answers how long the text is, which is one less than it needs. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The number of a column by its name or that of the object that shows it; from 1001 for a computed field, 0 for any
 * other name. */
RV_API int32_t rvGetColumnNumber(RVHandle control, const char16_t *name);
/* An RVValueType, which is RV_TEXT for a timestamp, or a negative code: -5 for a blob. */
RV_API int32_t rvGetColumnType(RVHandle control, int32_t column);

/* Fills in the rule that typed values have to fulfil: 0, -2 no such column. "Length" answers its length or -2. */
RV_API int32_t rvGetColumnValidation(RVHandle control, int32_t column, char16_t *text, int32_t length);
RV_API int32_t rvGetColumnValidationLength(RVHandle control, int32_t column);
/* An empty text takes the rule away. RV_ERR_EXPRESSION for a wrong one; the old rule then stays. */
RV_API int32_t rvSetColumnValidation(RVHandle control, int32_t column, const char16_t *rule);

/* Fills in the display format of the object that shows a column: 0, -2 no such column, -4 nothing shows it. "Length"
 * answers its length or the same codes. */
RV_API int32_t rvGetColumnFormat(RVHandle control, int32_t column, char16_t *text, int32_t length);
RV_API int32_t rvGetColumnFormatLength(RVHandle control, int32_t column);
/* 0, -2 no such column or nothing shows it, RV_ERR_EXPRESSION for a wrong format. */
RV_API int32_t rvSetColumnFormat(RVHandle control, int32_t column, const char16_t *format);

/* Fills in one of the values that a column offers, the text that is shown, a tab and the text that is stored: 0, -2 no
 * such column, -4 it has none, -15 no such entry. "Length" answers its length or the same codes. */
RV_API int32_t rvGetColumnValue(RVHandle control, int32_t column, char16_t *text, int32_t length, int32_t entry);
RV_API int32_t rvGetColumnValueLength(RVHandle control, int32_t column, int32_t entry);
/* Changes an entry; one behind the last adds another, and null takes it away. 0, or -2 */
RV_API int32_t rvSetColumnValue(RVHandle control, int32_t column, const char16_t *text, int32_t entry);
/* Takes all of them away. 0, or -2 */
RV_API int32_t rvResetColumnValues(RVHandle control, int32_t column);

/* The frame around the cells of a column, from 0 for none to 6. -2 no such column, -4 nothing shows it. */
RV_API int32_t rvGetColumnBorder(RVHandle control, int32_t column);
RV_API int32_t rvSetColumnBorder(RVHandle control, int32_t column, int32_t border);
/* The place of a column object in the order in which the tab key reaches them, 0 for none; -5 no such object. Setting
 * that of a column answers the place before. */
RV_API int32_t rvGetTabOrder(RVHandle control, const char16_t *object);
RV_API int32_t rvSetTabOrder(RVHandle control, int32_t column, int32_t place);

/* Makes a column as wide as its cells in the first rows need, and a text beside them. 0, -2 no such column */
RV_API int32_t rvFitColumn(RVHandle control, int32_t column, int32_t rows, int32_t forPrinter,
                           const char16_t *extraText);

#ifdef __cplusplus
}
#endif
#endif
