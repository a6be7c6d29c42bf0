#ifndef ROWVANE_ENGINE_FUNCTIONS_H
#define ROWVANE_ENGINE_FUNCTIONS_H

/* The functions of the library as a table, for other modules of a program that find them by their place: making and
 * ending controls, the lengths of texts before they are fetched, libraries of reports, checks. It is called like that
 * of control_functions.h: 1, or 0 when a call couldn't start; the function of the same name with "rv" before it tells
 * what goes into `answer`, which may be null. */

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

/* How a window for a report is made. */
typedef struct RVWindowClass {
    const char16_t *name;
    uint32_t style, exStyle;
    RVHandle control;
    uintptr_t unused[2];
} RVWindowClass;

/* Keeps the picture of a graph on a web page, a PNG file, and writes the address from which browsers get it; `length`
 * is 1024. 1, or 0 for a picture that is to stand in the page itself. Rows count from 0. The control can be asked
 * meanwhile, but not changed. */
typedef int32_t (*RVGraphImageCallback)(RVHandle control, const void *picture, size_t size, const char16_t *graph,
                                        int32_t row, char16_t *address, int32_t length);

typedef struct RVExternalFunctions {
    int32_t (*Release)(const struct RVExternalFunctions *functions);
    int32_t (*DeletingDestructor)(const struct RVExternalFunctions *functions, int32_t flags);
    int32_t (*CreateWindowEx)(uint32_t exStyle, RV_NEW_WINDOW);
    int32_t (*CreateWindow)(RV_NEW_WINDOW);
    int32_t (*CreateObjectStorage)(RVHandle control, RVObjectStorage **object);
    int32_t (*LoadDataFromStorage)(RVHandle control, struct RVStorage *storage);
    int32_t (*SetNotifyFunc)(RVHandle control, RVOwnerCallback callback);
    int32_t (*LoadLibrary)(const char16_t *const *libraries, int32_t count, const char16_t *entry, void *host,
                           RVHandle *control);
    int32_t (*LoadFile)(const char16_t *fileName, void *host, RVHandle *control);
    int32_t (*Compile)(const char16_t *definition, char16_t *error, void *host, void *reserved, RVHandle *control);
    int32_t (*IsValidInstance)(RVHandle control, RVHandle window, int32_t *answer);
    int32_t (*SetRC)(RVHandle window, RVHandle control, int32_t code);
    int32_t (*DestroyInstance)(RVHandle control);
    int32_t (*SetEventFlags)(RVHandle window, RVHandle control, uint32_t word1, uint32_t word2);
    int32_t (*SetLibrary)(RVHandle control, const char16_t *const *names, int32_t count);
    int32_t (*Free)(RVHandle control);
    int32_t (*SaveLibrary)(RVHandle control, const char16_t *library, const char16_t *entry);
    int32_t (*Alloc)(RVHandle control, size_t size, void **block);
    int32_t (*AllocByWindow)(RVHandle control, size_t size, void **block);
    int32_t (*FreeMemory)(RVHandle control, void *block); /* also texts that a call handed out, as the next two */
    int32_t (*FreeMemoryByWindow)(RVHandle control, void *block);
    int32_t (*HeapFree)(void *unused, void *block);
    int32_t (*SyntaxFromDesc)(const RVSyntaxGenDesc *description, const char16_t *retrieve,
                              const RVDeclaredArgument *arguments, int32_t count, const char16_t *style,
                              char16_t *error, char16_t **definition);
    int32_t (*SyntaxFromSQLTrans)(RVTransactionHandle transaction, const char16_t *select,
                                  const RVDeclaredArgument *arguments, int32_t count, const char16_t *style,
                                  char16_t **error, char16_t **definition); /* the error belongs to the caller */
    int32_t (*SyntaxFromSQL)(RVTransactionHandle transaction, const char16_t *select,
                             const RVDeclaredArgument *arguments, int32_t count, const char16_t *style, char16_t *error,
                             char16_t **definition);
    int32_t (*StyleChange)(RVHandle control, uint32_t style);
    int32_t (*InfoResourceNames)(const char16_t *library, const char16_t *entry, char16_t **names);
    int32_t (*DragObjectCreate)(RVHandle window, int32_t x, int32_t y, RVObjectStorage **object, int32_t *row);
    int32_t (*DragObjectDestroy)(RVHandle window, RVObjectStorage *object);
    int32_t (*DefaultArgs)(const char16_t *statement, const RVInfoArgument *arguments, int32_t count, int32_t *unused,
                           char16_t **text);
    int32_t (*DefaultArgsFree)(void *unused, char16_t *text);
    int32_t (*OleGetControlInfo)(RVHandle window, RVOleState **state);
    int32_t (*OleIPActivate)(RVHandle window, int32_t shows);
    int32_t (*OleDeactivate)(RVHandle window, int32_t once, RVHandle toClose, int32_t *answer);
    int32_t (*OleIPResize)(RVHandle window);
    int32_t (*GetNotifyArgs)(RVHandle window, RVHandle control, const intptr_t **words);
    int32_t (*GetColumnNumber)(RVHandle control, const char16_t *name, int32_t *answer);
    int32_t (*GetDBErrorLength)(RVHandle control, int32_t *answer);
    int32_t (*GetColumnFormatLength)(RVHandle control, int32_t column, int32_t *answer);
    int32_t (*GetColumnType)(RVHandle control, int32_t column, int32_t *answer);
    int32_t (*GetItemLength)(RV_ITEM, int32_t original, int32_t *answer);
    int32_t (*GetItemLengthByWindow)(RV_ITEM, int32_t original, int32_t *answer);
    int32_t (*GetItemTextLength)(RV_ITEM, int32_t original, int32_t *answer); /* a bad item answers its code, too */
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
    int32_t (*CreateInstance)(RVHandle control); /* from now on it works without a window */
    intptr_t (*SendMessage)(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam); /* its answer */
    intptr_t (*SendMessage2)(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam);
    int32_t (*SetDataStoreHWndBehavior)(int32_t value, int32_t *before);
    /* The reports in a library: their names with tabs between them, and lines of name, time and comment. */
    int32_t (*LibraryReportNamesLength)(const char16_t *library, int32_t *length);
    int32_t (*LibraryReportNames)(const char16_t *library, char16_t *text, int32_t length);
    int32_t (*LibraryEntryListLength)(const char16_t *library, int32_t *length);
    int32_t (*LibraryEntryList)(const char16_t *library, char16_t *text, int32_t length);
    int32_t (*GetEditWindow)(RVHandle control, RVHandle *window);
    int32_t (*GetWindowClassInfo)(RVHandle control, RVWindowClass *windowClass);
    int32_t (*LoadDataStorage)(RVHandle control, struct RVStorage *storage, int32_t unused);
    /* 1 tabular, 2 grid, 4 graph, 6 labels, 7 several rows side by side, 8 crosstab, 9 composite, 10 tree, otherwise 0
     */
    int32_t (*GetPresentationKind)(RVHandle control, int32_t *answer);
    int32_t (*GetInstanceKind)(RVHandle control, int32_t *answer); /* 1 a list of a column, 2 inside a report, 0 */
    int32_t (*SetObjectsMarked)(RVHandle control, int32_t on, int32_t unused); /* crosstab.repeat of all columns */
    int32_t (*GetStyleWord)(RVHandle control, uint32_t *style, int32_t unused);
    int32_t (*SetStyleWord)(RVHandle control, uint32_t style, int32_t unused);
    int32_t (*IsGraphDataSet)(RVHandle control, const char16_t *graph, int32_t *isSet, int32_t *answer);
    int32_t (*TestTableWords)(RVHandle control, int32_t *answer); /* 1 with key columns or an update table */
    int32_t (*DecimalFromText)(const char16_t *text, RVDecimal *decimal, int32_t *isExact);
    int32_t (*DecimalToText)(const RVDecimal *decimal, char16_t *text, int32_t length, int32_t *isDone);
    int32_t (*GetTableByte)(RVHandle control, int32_t *answer); /* 2 rows from a statement, 3 from a procedure */
    /* rvPaintDC as if the window were as large as the area. */
    int32_t (*PaintToDC)(RVHandle control, const RVPixels *device, const RVRect *area);
    int32_t (*SetPrintOption)(RVHandle control, int32_t value); /* no effect */
    int32_t (*GetColumnCount)(RVHandle control, int32_t *count, int32_t *answer);
    int32_t (*GetColumnName)(RVHandle control, int32_t column, const char16_t **name, int32_t unused);
    int32_t (*ExprDialog)(RVHandle control, RVHandle owner, const char16_t *text, int32_t mayBeEmpty, char16_t **edited,
                          int32_t *answer);
    /* The rows alone, for the next slot. */
    int32_t (*SaveAsStorage)(RVHandle control, void **bytes, int64_t *length, int32_t *answer);
    int32_t (*LoadFromStorageBlock)(RVHandle control, const void *bytes, int64_t length, int32_t *answer);
    int32_t (*GenJSFile)(const char16_t *fileName, int32_t flags, int32_t flags2, int32_t *answer);
    int32_t (*SetInstanceFlag)(RVHandle control, int32_t on); /* no effect, as the next one */
    int32_t (*SharedLibraryCall)(void);
    int32_t (*PrepareHTMLGraphs)(RVHandle control);            /* pages make their graphs themselves */
    int32_t (*SetRootSwitch)(RVHandle control, int32_t value); /* no effect */
    int32_t (*GetSharePrimary)(RVHandle control, RVHandle *primary);
    int32_t (*IsNotShareSecondary)(RVHandle control, int32_t *answer);
    /* RVHostServices.resolveName for the program of this control; 0 when it has none. */
    int32_t (*SetHostCallback)(RVHandle control,
                               int32_t (*callback)(void *host, const char16_t *name, char16_t *text, int32_t length));
    int32_t (*GetFunctionListLength)(int32_t scope, int32_t *length); /* rvInfoFunctions */
    int32_t (*GetFunctionList)(int32_t scope, char16_t *text, int32_t length);
    /* An expression of the kind 0 true or false, 1 to 3 a number, 4 to 6 a text, 9 a list "a, b", 10 a picture,
     * otherwise any. */
    int32_t (*CompileExpression)(RVHandle control, const char16_t *expression, int32_t kind, int32_t *isValid,
                                 char16_t *error, int32_t length);
    int32_t (*VerifyFilter)(RVHandle control, const char16_t *filter, int32_t *isValid, char16_t *error,
                            int32_t length);
    int32_t (*RetrieveArgsFromText)(RVHandle control, const char16_t *const *texts, int32_t count,
                                    const RVRetrieveArgs **arguments);
    int32_t (*FreeRetrieveArgs)(RVHandle control, const RVRetrieveArgs *arguments);
    int32_t (*GetNestedReportChild)(RVHandle control, const char16_t *object, int32_t row, RVHandle *child,
                                    RVHandle *window);
    int32_t (*FindChildInstance)(RVHandle control, const char16_t *object, RVHandle *child, RVHandle *window);
    int32_t (*NoOp)(uintptr_t unused1, uintptr_t unused2);
    /* The columns of the data source and the lists of the crosstab, as rvCrosstabNameLists. Each array is a block for
     * FreeMemory, its texts with it. */
    int32_t (*CrosstabLists)(RVHandle control, const char16_t ***source, int32_t *sourceCount,
                             const char16_t ***columns, int32_t *columnCount, const char16_t ***rows, int32_t *rowCount,
                             const char16_t ***values, int32_t *valueCount, int32_t *answer);
    int32_t (*SetGraphImageCallback)(RVHandle control, RVGraphImageCallback callback); /* null: none */
    int32_t (*CanChangeQryMode)(RVHandle control, int32_t *answer);
    /* The grid in which people type criteria; the next two show those of a control in it and take them over. */
    int32_t (*CriteriaSyntax)(RVHandle control, const char16_t *retrieve, const void *unused, char16_t **definition);
    int32_t (*CriteriaCreate)(RVHandle control, RVHandle criteria);
    int32_t (*CriteriaData)(RVHandle control, RVHandle criteria);
    int32_t (*IsQueryMode)(RVHandle control, int32_t *answer);
    int32_t (*QueryCriteriaValidate)(RVHandle control, int32_t row, int32_t column, const char16_t *criterion,
                                     int32_t *answer); /* the row counts from 0 */
    /* The reports from whose rows the values of columns are chosen; arrays have room for as many as there are. */
    int32_t (*DropDownChildCount)(RVHandle control, int32_t *count);
    int32_t (*DropDownChildren)(RVHandle control, RVHandle *children);
    int32_t (*DropDownChildNames)(RVHandle control, const char16_t **names);
    /* "header", "detail", "summary", "footer", "header.1", "trailer.1" for a row, in the units of the report; the row
     * of a detail counts from 0. */
    int32_t (*GetBandHeight)(RVHandle control, const char16_t *band, int32_t row, int32_t *height);
    int32_t (*GetGroupHeadersHeight)(RVHandle control, int32_t row, int32_t *height);
} RVExternalFunctions;

#undef RV_NEW_WINDOW
#undef RV_ITEM

/* One table for the whole program; there is nothing to free. */
RV_API const RVExternalFunctions *CreateExternalFunctions(void);

#ifdef __cplusplus
}
#endif
#endif
