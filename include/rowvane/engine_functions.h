#ifndef ROWVANE_ENGINE_FUNCTIONS_H
#define ROWVANE_ENGINE_FUNCTIONS_H

/* More functions of the library as a table, for script engines and other components that find functions by their
 * position. C programs call the functions directly.
 *
 * Each member does the same as the function with "rv" before its name, or the one that its comment names. Members with
 * "ByWindow" in their names do the same as those without.
 *
 * All members return 1, or 0 if there is no such control. Members without the parameter `answer` can also return 0 if
 * the function failed. `answer` receives the result of the function. Pointers for results may be null. */

#include "rowvane/chains.h"
#include "rowvane/definition_walk.h"
#include "rowvane/documents.h"
#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

#define RV_NEW_WINDOW                                                                                      \
    const char16_t *className, const char16_t *title, uint32_t style, int32_t x, int32_t y, int32_t width, \
        int32_t height, RVHandle parent, uintptr_t menu, void *module, RVHandle control, RVHandle *window
#define RV_ITEM RVHandle control, int32_t row, int32_t column, int32_t buffer

/* How to create a window for a report. */
typedef struct RVWindowClass {
    const char16_t *name;
    uint32_t style, exStyle;
    RVHandle control;
    uintptr_t unused[2];
} RVWindowClass;

/* A function of the host program that stores the picture of a graph for a web page.
 *
 * `picture` contains a PNG file of `size` bytes. `graph` is the name of the graph, and `row` its row, which begins with
 * 0. Write the address from which browsers can load the picture to `address`, which has room for `length` characters,
 * and return 1. Return 0 to include the picture in the page. The control can be read, but not changed during the call.
 */
typedef int32_t (*RVGraphImageCallback)(RVHandle control, const void *picture, size_t size, const char16_t *graph,
                                        int32_t row, char16_t *address, int32_t length);

/* Errors of GenJSFile. */
enum RVScriptFileResult {
    RV_SCRIPT_NOT_OPENED = -2, /* the file can't be created */
    RV_SCRIPT_NOT_WRITTEN = -3 /* the file can't be written */
};

typedef struct RVExternalFunctions {
    int32_t (*Release)(const struct RVExternalFunctions *functions);                           /* has no effect */
    int32_t (*DeletingDestructor)(const struct RVExternalFunctions *functions, int32_t flags); /* has no effect */
    int32_t (*CreateWindowEx)(uint32_t exStyle, RV_NEW_WINDOW);
    int32_t (*CreateWindow)(RV_NEW_WINDOW);
    int32_t (*CreateObjectStorage)(RVHandle control, RVObjectStorage **object);
    int32_t (*LoadDataFromStorage)(RVHandle control, struct RVStorage *storage); /* rvLoadDataStorage */
    int32_t (*SetNotifyFunc)(RVHandle control, RVOwnerCallback callback);        /* DS_SetNotifyFunc */
    int32_t (*LoadLibrary)(const char16_t *const *libraries, int32_t count, const char16_t *entry, void *host,
                           RVHandle *control);
    int32_t (*LoadFile)(const char16_t *fileName, void *host, RVHandle *control);
    int32_t (*Compile)(const char16_t *definition, char16_t *error, void *host, void *reserved, RVHandle *control);
    /* `answer` receives 1 if the control exists and, unless `window` is null, has this window. */
    int32_t (*IsValidInstance)(RVHandle control, RVHandle window, int32_t *answer);
    int32_t (*SetRC)(RVHandle window, RVHandle control, int32_t code);
    int32_t (*DestroyInstance)(RVHandle control); /* rvFree */
    int32_t (*SetEventFlags)(RVHandle window, RVHandle control, uint32_t word1, uint32_t word2);
    int32_t (*SetLibrary)(RVHandle control, const char16_t *const *names, int32_t count);
    int32_t (*Free)(RVHandle control);
    int32_t (*SaveLibrary)(RVHandle control, const char16_t *library, const char16_t *entry);
    /* Allocates memory, which the caller frees with FreeMemory. */
    int32_t (*Alloc)(RVHandle control, size_t size, void **block);
    int32_t (*AllocByWindow)(RVHandle control, size_t size, void **block);
    int32_t (*FreeMemory)(RVHandle control, void *block); /* rvStgFree, also for the next two */
    int32_t (*FreeMemoryByWindow)(RVHandle control, void *block);
    int32_t (*HeapFree)(void *unused, void *block);
    int32_t (*SyntaxFromDesc)(const RVSyntaxGenDesc *description, const char16_t *retrieve,
                              const RVDeclaredArgument *arguments, int32_t count, const char16_t *style,
                              char16_t *error, char16_t **definition);
    int32_t (*SyntaxFromSQLTrans)(RVTransactionHandle transaction, const char16_t *select,
                                  const RVDeclaredArgument *arguments, int32_t count, const char16_t *style,
                                  char16_t **error,
                                  char16_t **definition); /* the caller frees `error` and `definition` with rvStgFree */
    int32_t (*SyntaxFromSQL)(RVTransactionHandle transaction, const char16_t *select,
                             const RVDeclaredArgument *arguments, int32_t count, const char16_t *style, char16_t *error,
                             char16_t **definition);
    int32_t (*StyleChange)(RVHandle control, uint32_t style);
    int32_t (*InfoResourceNames)(const char16_t *library, const char16_t *entry, char16_t **names);
    int32_t (*DragObjectCreate)(RVHandle window, int32_t x, int32_t y, RVObjectStorage **object, int32_t *row);
    int32_t (*DragObjectDestroy)(RVHandle window, RVObjectStorage *object);
    int32_t (*DefaultArgs)(const char16_t *statement, const RVInfoArgument *arguments, int32_t count, int32_t *unused,
                           char16_t **text);
    int32_t (*DefaultArgsFree)(void *unused, char16_t *text); /* rvStgFree */
    int32_t (*OleGetControlInfo)(RVHandle window, RVOleState **state);
    int32_t (*OleIPActivate)(RVHandle window, int32_t shows); /* rvOleIPactivate */
    int32_t (*OleDeactivate)(RVHandle window, int32_t once, RVHandle toClose, int32_t *answer);
    int32_t (*OleIPResize)(RVHandle window);
    int32_t (*GetNotifyArgs)(RVHandle window, RVHandle control, const intptr_t **words);
    int32_t (*GetColumnNumber)(RVHandle control, const char16_t *name, int32_t *answer);
    int32_t (*GetDBErrorLength)(RVHandle control, int32_t *answer);
    int32_t (*GetColumnFormatLength)(RVHandle control, int32_t column, int32_t *answer);
    int32_t (*GetColumnType)(RVHandle control, int32_t column, int32_t *answer);
    int32_t (*GetItemLength)(RV_ITEM, int32_t original, int32_t *answer);
    int32_t (*GetItemLengthByWindow)(RV_ITEM, int32_t original, int32_t *answer);
    /* Unlike the other members, returns 0, or the error that `answer` also receives. */
    int32_t (*GetItemTextLength)(RV_ITEM, int32_t original, int32_t *answer);
    int32_t (*GetItemTextLengthByWindow)(RV_ITEM, int32_t original, int32_t *answer);
    int32_t (*GetItemOrComputeTextLength)(RV_ITEM, int32_t original, int32_t *answer);
    int32_t (*GetItemFormattedLength)(RV_ITEM, const char16_t *format, int32_t *answer);
    int32_t (*GetCurrentTextLength)(RVHandle control, int32_t *answer);
    int32_t (*GetDBvendorLength)(RVHandle control, int32_t *answer);
    int32_t (*GetDBlogidLength)(RVHandle control, int32_t *answer);
    int32_t (*GetDBlogpassLength)(RVHandle control, int32_t *answer);
    int32_t (*GetDBserverLength)(RVHandle control, int32_t *answer);
    int32_t (*GetDBdatabaseLength)(RVHandle control, int32_t *answer);
    int32_t (*GetDBuseridLength)(RVHandle control, int32_t *answer);
    int32_t (*GetDBdatabasepassLength)(RVHandle control, int32_t *answer);
    int32_t (*GetDBparmLength)(RVHandle control, int32_t *answer);
    int32_t (*GetColumnValidationLength)(RVHandle control, int32_t column, int32_t *answer);
    int32_t (*GetColumnValueLength)(RVHandle control, int32_t column, int32_t entry, int32_t *answer);
    int32_t (*CreateInstance)(RVHandle control); /* prepares the control to work without a window */
    intptr_t (*SendMessage)(RVHandle control, uint32_t message, uintptr_t wParam,
                            intptr_t lParam); /* returns the result of the message, also for SendMessage2 */
    intptr_t (*SendMessage2)(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam); /* rvSendMessage */
    int32_t (*SetDataStoreHWndBehavior)(int32_t value, int32_t *before);
    /* The reports in a library: its entries with the extension ".rvo" or ".rv". "ReportNames" writes their names with
     * tabs between them, "EntryList" a line for each report with its name, time and comment. A name only includes the
     * extension if it contains another dot. */
    int32_t (*LibraryReportNamesLength)(const char16_t *library, int32_t *length);
    int32_t (*LibraryReportNames)(const char16_t *library, char16_t *text, int32_t length);
    int32_t (*LibraryEntryListLength)(const char16_t *library, int32_t *length);
    int32_t (*LibraryEntryList)(const char16_t *library, char16_t *text, int32_t length);
    /* Gets the window of the editor over the current cell, or null. */
    int32_t (*GetEditWindow)(RVHandle control, RVHandle *window);
    /* Sets the name and adds the styles that a window for this control needs. */
    int32_t (*GetWindowClassInfo)(RVHandle control, RVWindowClass *windowClass);
    int32_t (*LoadDataStorage)(RVHandle control, struct RVStorage *storage, int32_t unused);
    /* `answer` receives 1 for a tabular report, 2 grid, 4 graph, 6 labels, 7 several rows side by side, 8 crosstab,
     * 9 composite, 10 tree, otherwise 0. */
    int32_t (*GetPresentationKind)(RVHandle control, int32_t *answer);
    int32_t (*GetInstanceKind)(RVHandle control,
                               int32_t *answer); /* 1 a drop-down list, 2 a report inside another, 0 others */
    int32_t (*SetObjectsMarked)(RVHandle control, int32_t on,
                                int32_t unused); /* sets "crosstab.repeat" of all columns */
    /* Gets the window style of the control. */
    int32_t (*GetStyleWord)(RVHandle control, uint32_t *style, int32_t unused);
    /* Stores a window style, without changing the window. */
    int32_t (*SetStyleWord)(RVHandle control, uint32_t style, int32_t unused);
    /* `isSet` receives 1 if the graph has been created from the rows, otherwise 0. */
    int32_t (*IsGraphDataSet)(RVHandle control, const char16_t *graph, int32_t *isSet, int32_t *answer);
    int32_t (*TestTableWords)(RVHandle control, int32_t *answer); /* 1 if there are key columns or a table to update */
    int32_t (*DecimalFromText)(const char16_t *text, RVDecimal *decimal, int32_t *isExact);
    int32_t (*DecimalToText)(const RVDecimal *decimal, char16_t *text, int32_t length, int32_t *isDone);
    int32_t (*GetTableByte)(RVHandle control, int32_t *answer); /* the data source, see RVInfoTable.kind */
    /* rvPaintDC, as if the window had the size of `area` */
    int32_t (*PaintToDC)(RVHandle control, const RVPixels *device, const RVRect *area);
    int32_t (*SetPrintOption)(RVHandle control, int32_t value); /* has no effect */
    /* Gets the number of columns in the data source. */
    int32_t (*GetColumnCount)(RVHandle control, int32_t *count, int32_t *answer);
    /* Gets the name of a column. */
    int32_t (*GetColumnName)(RVHandle control, int32_t column, const char16_t **name, int32_t unused);
    int32_t (*ExprDialog)(RVHandle control, RVHandle owner, const char16_t *text, int32_t mayBeEmpty, char16_t **edited,
                          int32_t *answer);
    /* Saves only the rows to a block of memory, which the caller frees with rvFreeBlob. LoadFromStorageBlock loads
     * them. */
    int32_t (*SaveAsStorage)(RVHandle control, void **bytes, int64_t *length, int32_t *answer);
    int32_t (*LoadFromStorageBlock)(RVHandle control, const void *bytes, int64_t length, int32_t *answer);
    /* rvGenJSFile. Bits 0 to 3 of `flags` select the parts to write. `answer` receives 0 or an
     * RVScriptFileResult. */
    int32_t (*GenJSFile)(const char16_t *fileName, int32_t flags, int32_t flags2, int32_t *answer);
    int32_t (*SetInstanceFlag)(RVHandle control, int32_t on); /* has no effect, like the next one */
    int32_t (*SharedLibraryCall)(void);
    int32_t (*PrepareHTMLGraphs)(RVHandle control);            /* has no effect */
    int32_t (*SetRootSwitch)(RVHandle control, int32_t value); /* has no effect */
    /* Gets the control whose rows this one shows, or null (rvShareData). */
    int32_t (*GetSharePrimary)(RVHandle control, RVHandle *primary);
    /* `answer` receives 0 if the control shows the rows of another one, otherwise 1. */
    int32_t (*IsNotShareSecondary)(RVHandle control, int32_t *answer);
    /* Sets RVHostServices.resolveName for the `host` of this control. Returns 0 if it has no services. */
    int32_t (*SetHostCallback)(RVHandle control,
                               int32_t (*callback)(void *host, const char16_t *name, char16_t *text, int32_t length));
    int32_t (*GetFunctionListLength)(int32_t scope, int32_t *length);          /* rvInfoFunctions */
    int32_t (*GetFunctionList)(int32_t scope, char16_t *text, int32_t length); /* rvInfoFunctions */
    /* Checks an expression. `kind` is the type of its result: 0 for a condition, 1 to 3 for a number, 4 to 6 for a
     * string, 9 for a list such as "a, b", 10 for a picture, any other number for any type. */
    int32_t (*CompileExpression)(RVHandle control, const char16_t *expression, int32_t kind, int32_t *isValid,
                                 char16_t *error, int32_t length);
    /* Checks a filter. `error` receives the reason if it is invalid. */
    int32_t (*VerifyFilter)(RVHandle control, const char16_t *filter, int32_t *isValid, char16_t *error,
                            int32_t length);
    /* Converts strings to arguments for rvRetrieve, like rvRetrieveWithTexts. The caller frees them with
     * FreeRetrieveArgs. */
    int32_t (*RetrieveArgsFromText)(RVHandle control, const char16_t *const *texts, int32_t count,
                                    const RVRetrieveArgs **arguments);
    int32_t (*FreeRetrieveArgs)(RVHandle control, const RVRetrieveArgs *arguments);
    /* Gets the nested report that belongs to `row`, and its window or null.
     *
     * All rows share one handle. It refers to the nested report of this row until the function is called for another
     * row, even if this row is moved, hidden by a filter, or deleted. If the row no longer exists after the next
     * retrieve, the handle refers to the nested report of another row.
     *
     * You can add rows to the nested report of a new row. They belong to this row, even if the database generates its
     * key later. If the key has already been entered, they belong to this key, and stay there if it is corrected.
     *
     * After an update that failed or was rolled back, they stay with the new row instead, so that the user can correct
     * a key that is taken. But if the nested report contained rows before you added the first one, all stay with the
     * key. For example, this happens if the user has entered the number of an existing order by mistake.
     *
     * To save the added rows, first save the new row. Then write its key to them, bind the nested report to a
     * connection with rvSetTrans, and call rvUpdate for it.
     *
     * If a retrieve has returned no rows, pass row 1. What you add then belongs to the first row that is inserted. */
    int32_t (*GetNestedReportChild)(RVHandle control, const char16_t *object, int32_t row, RVHandle *child,
                                    RVHandle *window);
    int32_t (*FindChildInstance)(RVHandle control, const char16_t *object, RVHandle *child, RVHandle *window);
    int32_t (*NoOp)(uintptr_t unused1, uintptr_t unused2); /* has no effect */
    /* rvCrosstabNameLists. The caller frees each array, including its strings, with FreeMemory. */
    int32_t (*CrosstabLists)(RVHandle control, const char16_t ***source, int32_t *sourceCount,
                             const char16_t ***columns, int32_t *columnCount, const char16_t ***rows, int32_t *rowCount,
                             const char16_t ***values, int32_t *valueCount, int32_t *answer);
    int32_t (*SetGraphImageCallback)(RVHandle control, RVGraphImageCallback callback); /* null removes it */
    int32_t (*CanChangeQryMode)(RVHandle control, int32_t *answer);
    /* rvCriteriaSyntax, rvCriteriaModifyReport and rvCriteriaDataSave */
    int32_t (*CriteriaSyntax)(RVHandle control, const char16_t *retrieve, const void *unused, char16_t **definition);
    int32_t (*CriteriaCreate)(RVHandle control, RVHandle criteria);
    int32_t (*CriteriaData)(RVHandle control, RVHandle criteria);
    /* `answer` receives 1 if the control shows cells for search criteria, otherwise 0. */
    int32_t (*IsQueryMode)(RVHandle control, int32_t *answer);
    int32_t (*QueryCriteriaValidate)(RVHandle control, int32_t row, int32_t column, const char16_t *criterion,
                                     int32_t *answer); /* `row` begins with 0 */
    /* The drop-down reports of the control. The arrays must have room for as many entries as DropDownChildCount
     * returns. */
    int32_t (*DropDownChildCount)(RVHandle control, int32_t *count);
    int32_t (*DropDownChildren)(RVHandle control, RVHandle *children);
    int32_t (*DropDownChildNames)(RVHandle control, const char16_t **names);
    /* Gets the height of a band in the units of the report. `band` is "header", "detail", "summary", "footer", or for
     * groups "header.1" and "trailer.1". `row` is only used for "detail", and begins with 0. */
    int32_t (*GetBandHeight)(RVHandle control, const char16_t *band, int32_t row, int32_t *height);
    /* Gets the height of the group headers above a row at the top of a page. `row` begins with 0. */
    int32_t (*GetGroupHeadersHeight)(RVHandle control, int32_t row, int32_t *height);
} RVExternalFunctions;

#undef RV_NEW_WINDOW
#undef RV_ITEM

/* Returns the table, which is the same for the whole program. Don't free it. */
RV_API const RVExternalFunctions *CreateExternalFunctions(void);

#ifdef __cplusplus
}
#endif
#endif
