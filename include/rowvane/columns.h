#ifndef ROWVANE_COLUMNS_H
#define ROWVANE_COLUMNS_H

/* Types, validation rules, display formats and lists of values of columns.
 *
 * Except for rvGetColumnNumber and rvGetTabOrder, these functions return RV_ERR_COLUMN if there is no such column. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Returns the number of a column. `name` is the name of the column, of the object that shows it, or of a computed
 * field, whose number is at least 1001. Returns 0 if there is no such name. */
RV_API int32_t rvGetColumnNumber(RVHandle control, const char16_t *name);

/* Returns the RVValueType of a column or computed field. For a timestamp, this is RV_TEXT. For a BLOB, returns
 * RV_ERR_HANDLE. */
RV_API int32_t rvGetColumnType(RVHandle control, int32_t column);

/* --- Validation rule: the condition that entered values must fulfill ------------------------------------ */

/* Writes the rule to `text`. It is empty if the column has none. Returns 0. */
RV_API int32_t rvGetColumnValidation(RVHandle control, int32_t column, char16_t *text, int32_t length);
RV_API int32_t rvGetColumnValidationLength(RVHandle control, int32_t column);
/* Sets the rule, or removes it if `rule` is empty. Example: u"price > 0"
 *
 * Returns 0, or RV_ERR_EXPRESSION if the rule contains an error; the old rule remains then. */
RV_API int32_t rvSetColumnValidation(RVHandle control, int32_t column, const char16_t *rule);

/* --- Display format of the object that shows the column ------------------------------------------------- */

/* Writes the format to `text`. Returns 0, or RV_ERR_NO_COLUMN_OBJECT if no object shows the column. */
RV_API int32_t rvGetColumnFormat(RVHandle control, int32_t column, char16_t *text, int32_t length);
/* Returns the length of the format, or RV_ERR_NO_COLUMN_OBJECT if no object shows the column. */
RV_API int32_t rvGetColumnFormatLength(RVHandle control, int32_t column);
/* Sets the format, for example u"#,##0.00".
 *
 * Returns 0, RV_ERR_EXPRESSION if the format contains an error, or RV_ERR_COLUMN if no object shows the column. */
RV_API int32_t rvSetColumnFormat(RVHandle control, int32_t column, const char16_t *format);

/* --- List of values from which the user chooses --------------------------------------------------------- */

/* Writes an entry of the list to `text`: the string that the user sees, a tab, and the value that is stored.
 *
 * `entry` begins with 1. Returns 0, RV_ERR_NO_COLUMN_OBJECT if the column has no list, or RV_ERR_NO_CODE if the list
 * has no such entry. */
RV_API int32_t rvGetColumnValue(RVHandle control, int32_t column, char16_t *text, int32_t length, int32_t entry);
/* Returns the length of an entry, or the same errors as rvGetColumnValue. */
RV_API int32_t rvGetColumnValueLength(RVHandle control, int32_t column, int32_t entry);
/* Replaces an entry of the list. `text` has the form that rvGetColumnValue returns, for example u"Open\t1". If it is
 * null, the entry is removed. If `entry` is greater than the number of entries, the new one is appended. Returns 0. */
RV_API int32_t rvSetColumnValue(RVHandle control, int32_t column, const char16_t *text, int32_t entry);
/* Removes all entries. Returns 0, or RV_ERR_NO_COLUMN_OBJECT if there are none. */
RV_API int32_t rvResetColumnValues(RVHandle control, int32_t column);

/* --- Appearance and tab order --------------------------------------------------------------------------- */

/* The border around the cells of a column. Definitions use the same numbers. */
enum RVColumnBorder {
    RV_BORDER_NONE = 0,
    RV_BORDER_SHADOW = 1,
    RV_BORDER_BOX = 2,
    RV_BORDER_THICK = 3, /* a thick frame */
    RV_BORDER_UNDERLINE = 4,
    RV_BORDER_LOWERED = 5,
    RV_BORDER_RAISED = 6
};
/* Returns the RVColumnBorder of a column, or RV_ERR_NO_COLUMN_OBJECT if no object shows it. */
RV_API int32_t rvGetColumnBorder(RVHandle control, int32_t column);
/* Sets the RVColumnBorder of a column. Returns 0, or RV_ERR_NO_COLUMN_OBJECT if no object shows it. */
RV_API int32_t rvSetColumnBorder(RVHandle control, int32_t column, int32_t border);

/* Returns the position of an object in the tab order, or 0 if the Tab key skips it. `object` is the name of an object
 * that shows a column. Returns RV_ERR_HANDLE for any other name. */
RV_API int32_t rvGetTabOrder(RVHandle control, const char16_t *object);
/* Sets the position of a column in the tab order. If `position` is 0, the Tab key skips the column, and the user can't
 * edit it.
 *
 * Returns the previous position, RV_ERR_FAILED if no object shows the column, or RV_ERR_COLUMN if this object isn't in
 * the detail band. */
RV_API int32_t rvSetTabOrder(RVHandle control, int32_t column, int32_t position);

/* Changes the width of a column so that its values in the first `rows` rows fit. In a grid, its heading also fits.
 *
 * If `extraText` isn't empty, there is also room for this string next to a value. If `forPrinter` is 1, the fonts of
 * the printer are measured instead of those of the screen. Returns 0. */
RV_API int32_t rvFitColumn(RVHandle control, int32_t column, int32_t rows, int32_t forPrinter,
                           const char16_t *extraText);

#ifdef __cplusplus
}
#endif
#endif
