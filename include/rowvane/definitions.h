#ifndef ROWVANE_DEFINITIONS_H
#define ROWVANE_DEFINITIONS_H

/* Writing definitions, and making controls out of others. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* All statements with their attributes, and all functions of expressions, as a page for people. The text belongs to the
 * caller: see rvStgFree. */
RV_API char16_t *rvReference(void);

/* What a statement refers to as ":name". */
typedef struct RVDeclaredArgument {
    const char16_t *name;
    int32_t type; /* as in RVRetrieveArgument */
    int32_t list; /* 1 for a list of values */
} RVDeclaredArgument;
/* Writes a definition that shows what a select returns, ready for rvCompile. `style` tells how it looks, as in
 * "style(type=grid) column(font.height=-9)"; null gives a table. The text belongs to the caller: see rvStgFree. Null
 * when that fails; `error`, of at least 256 characters or null, gets the reason. */
RV_API char16_t *rvSyntaxFromSQL(RVTransactionHandle transaction, const char16_t *select,
                                 const RVDeclaredArgument *arguments, int32_t count, const char16_t *style,
                                 char16_t *error);

/* A column of a statement's result, for which a definition needs a name. */
typedef struct RVColumnDescription {
    const char16_t *name;  /* null for none; may hold the table's: "emp.id" */
    const char16_t *table; /* or null */
    int32_t computed;
    int32_t keepsName; /* though it is computed */
} RVColumnDescription;
/* The name of a column in a generated definition: lower case, of letters, digits, "_" and "$". With several tables it
 * holds the table's; `number` stands in for a missing one. `forText` 1 is for the text beside the column, `copy` (from
 * 0, or -1) for one of several `copies` in a band. The text belongs to the caller: see rvStgFree. */
RV_API char16_t *rvGenTableName(int32_t forText, int32_t copy, int32_t copies, const RVColumnDescription *column,
                                int32_t tables, int32_t number);
/* The same for a column of a crosstab. */
RV_API char16_t *rvGenXTableName(int32_t forText, int32_t copy, int32_t copies, const char16_t *name, int32_t number);

/* Makes another control, in a hidden window, out of a report that has rows: a crosstab, or one in another style with a
 * crosstab object in its foreground. rvCrosstabDef keeps the columns that there are, whatever it retrieves; those of
 * rvCrosstabDefDynamic follow its rows. `made` gets the control. Answers the window; null without rows. */
RV_API RVHandle rvCrosstabDef(RVHandle report, RVHandle *made);
RV_API RVHandle rvCrosstabDefDynamic(RVHandle report, RVHandle *made);

#ifdef __cplusplus
}
#endif
#endif
