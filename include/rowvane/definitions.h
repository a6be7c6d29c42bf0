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

/* The short date of the settings with all digits of its year, as a format: "m/d/yyyy". The text belongs to the caller.
 */
RV_API char16_t *rvWholeShortDate(void);

/* What a statement refers to as ":name". */
typedef struct RVDeclaredArgument {
    const char16_t *name;
    int32_t type; /* as in RVRetrieveArgument */
    int32_t list; /* 1 for a list of values */
} RVDeclaredArgument;
/* Writes a definition that shows what a select returns, ready for rvCompile. `style` tells how it looks, as in
 * "style(type=grid) column(font.height=-9)"; null gives a table. Its columns stand close together, as wide as the
 * database allows: `rowvane --select … --output my.rv` writes a definition that is ready to be shown. Where the style
 * makes no sense, `error` says so and the definition follows what stands before that. `error` also names notes in the
 * database that the definition goes without. A null select is for programs that say later where the rows come from. The
 * text belongs to the caller: see rvStgFree. Null when that fails; `error`, of at least 256 characters or null, gets
 * the reason. */
RV_API char16_t *rvSyntaxFromSQL(RVTransactionHandle transaction, const char16_t *select,
                                 const RVDeclaredArgument *arguments, int32_t count, const char16_t *style,
                                 char16_t *error);

/* Null texts and zeros say nothing. */
typedef struct RVSyntaxGenColumn {
    const char16_t *name, *alias; /* in the database */
    const char16_t *heading;      /* made of the name without one */
    int32_t type;                 /* an RVValueType */
    int32_t characters;           /* of the longest value */
    int32_t decimals;
    int32_t width; /* in the report's units */
    int32_t isKey;
    const char16_t *expression; /* of a column that the report computes */
    const char16_t *attributes; /* of the object, as definitions have them: format="#,##0" color="255" */
} RVSyntaxGenColumn;
typedef struct RVSyntaxGenDesc {
    const RVSyntaxGenColumn *columns;
    int32_t columnCount;
    RVHandle report;                     /* lends its units, its colour and the heights of its bands */
    int32_t headingHeight, columnHeight; /* of the objects */
} RVSyntaxGenDesc;

/* Writes a definition that shows these columns, as rvSyntaxFromSQL does for a select. `retrieve` is the select or
 * procedure from which the rows come. */
RV_API char16_t *rvSyntaxFromDesc(const RVSyntaxGenDesc *description, const char16_t *retrieve,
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

/* New lists for a crosstab, expressions with commas between them, and how they differ from those that it has. The
 * numbers and marks are 0 when they share nothing. */
typedef struct RVCrosstabModel {
    const char16_t *columns, *rows, *values;   /* the texts that were given: they have to stay as long as the model */
    int32_t columnCount, rowCount, valueCount; /* of the lists that the crosstab has */
    int32_t columnsChanged, rowsChanged, valuesChanged;
} RVCrosstabModel;
/* 1, or 0 when a list is empty or names what the data source doesn't have. */
RV_API int32_t rvCrosstabBuildModel(RVHandle crosstab, const char16_t *columns, const char16_t *rows,
                                    const char16_t *values, RVCrosstabModel *model);

/* Make another crosstab by these lists, as rvCrosstabDef and rvCrosstabDefDynamic do. */
RV_API RVHandle rvCrosstabModifyStatic(RVHandle crosstab, const RVCrosstabModel *model, RVHandle *made);
RV_API RVHandle rvCrosstabModifyDynamic(RVHandle crosstab, const RVCrosstabModel *model, RVHandle *made);

/* Lets people drag the columns of the data source into the three lists: 1 when they changed them. 0 also for another
 * report, or where nobody can be asked. */
RV_API int32_t rvCrosstabDLG(RVHandle crosstab);

typedef struct RVCrosstabNames {
    int32_t count;
    const char16_t *const *names;
} RVCrosstabNames;
/* The columns of the data source, and the expressions of the three lists. Each belongs to the caller. 1, -1 without a
 * crosstab or a database that knows the columns, -2 when a list doesn't fit them. */
RV_API int32_t rvCrosstabNameLists(RVHandle crosstab, RVCrosstabNames **source, RVCrosstabNames **columns,
                                   RVCrosstabNames **rows, RVCrosstabNames **values);
RV_API void rvDeleteCrosstabSourceList(RVHandle crosstab, RVCrosstabNames *names);

/* In which order two rows of the data source come by an expression over them: -1, 0 when it gives the same for both,
 * or 1. */
RV_API int32_t rvCrosstabSortCmp(RVHandle crosstab, const char16_t *expression, int32_t first, int32_t second);

/* --- Criteria -------------------------------------------------------------------------------------------- */

/* Lets people type criteria for the columns of a control, which may name the arguments as ":name". Answers them as a
 * text, a line for each row of cells with tabs between the columns; null when they cancelled. The control keeps them
 * for the next time. The text belongs to the caller. */
RV_API char16_t *rvQryDialog(RVHandle control, const char16_t *select, const RVDeclaredArgument *arguments,
                             int32_t count);
/* The criteria that a control keeps; null without any. The text belongs to the caller. */
RV_API char16_t *rvInvokeCriteriaUpdate(RVHandle control);
/* Opens the same on a page for a property sheet of the program, in a window of the library. The page goes with that
 * window. `changed` hears when people have applied new criteria; it may be null. Null without such a window. */
RV_API RVHandle rvOpenCriteriaPage(RVHandle control, const char16_t *select, const RVDeclaredArgument *arguments,
                                   int32_t count, RVHandle sheet, const RVRect *place, void (*changed)(void *argument),
                                   void *argument);
/* What the sheet tells a page, as BGRPageNotices in graph.h: 0 when it wants to stay as it is, since people typed
 * something wrong. */
RV_API int32_t rvTellPage(RVHandle page, int32_t notice);

/* The same in a window of the program: rvCriteriaSyntax writes the definition of the grid in which people type,
 * rvCriteriaModifyReport shows the criteria in a control made of it, and rvCriteriaDataSave lets the first control keep
 * them. 0, or -1 when some make no sense: people are told. */
RV_API char16_t *rvCriteriaSyntax(RVHandle control, const char16_t *select);
RV_API int32_t rvCriteriaModifyReport(RVHandle control, RVHandle report);
RV_API int32_t rvCriteriaDataSave(RVHandle control, RVHandle report);

#ifdef __cplusplus
}
#endif
#endif
