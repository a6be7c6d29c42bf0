#ifndef ROWVANE_ROWVANE_H
#define ROWVANE_ROWVANE_H

/* Rowvane for programs in C and C++.
 *
 *   A control is made from a definition (rvCompile), bound to a database (rvSetTrans), filled (rvRetrieve),
 * and then read, changed, sorted, printed and saved, until rvFree.
 *
 * - Texts are UTF-16 and end with a zero. Rows and columns count from 1; numbers from 1001 name computed
 * fields.
 * - A handle is checked before every use: that of a control that is gone answers RV_ERR_HANDLE (-5), or null
 *   where the answer is a pointer. Other failures answer one of the negative RVApiResult codes.
 * - Where a call fills a text into `text`, it writes at most `length` characters, and a zero behind the text
 *   when there is room. The call with "Length" in its name tells how long the text is.
 * - A control belongs to the thread that made it.
 */

#include <stdint.h>
#ifndef __cplusplus
#include <uchar.h>
#endif

#include "rowvane/codes.h"
#include "rowvane/input_events.h"

#define RV_API __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

/* A control: what rvCompile and rvCreateWindow return. Every function takes either. */
typedef struct RVControl* RVHandle;
/* A connection to a database, with its transaction. */
typedef struct RVConnection* RVTransactionHandle;

/* A date lacks the time (hour 255), a time lacks the date (year -32767), null lacks both. */
typedef struct RVDateTime {
    uint32_t microsecond;
    int16_t year;  /* less 1900 */
    uint8_t month; /* January is 0 */
    uint8_t day;
    uint8_t hour;
    uint8_t minute;
    uint8_t second;
    uint8_t reserved;
} RVDateTime;

/* A decimal number of 28 digits in its stored form. */
typedef struct RVDecimal {
    uint8_t bytes[16];
} RVDecimal;

/* --- Controls ------------------------------------------------------------------------------------------- */

/* Compiles a definition; null when it is wrong. `error`, of at least 256 characters, gets the reason with
 * line and column; when it is null, the user is told. `host` is handed to the control's callbacks. The last
 * argument isn't used. */
RV_API RVHandle rvCompile(const char16_t* definition, char16_t* error, void* host, void* reserved);

/* Gives a compiled definition a window, which from then on owns it. Null when there is no window: a
 * definition in the data-store style then works without one. `menu` is the number of a child window; the
 * module isn't used, nor the class name, but for "QFGraph": see rowvane/graph.h. */
RV_API RVHandle rvCreateWindow(const char16_t* className, const char16_t* title, uint32_t style, int32_t x,
                               int32_t y, int32_t width, int32_t height, RVHandle parent, uintptr_t menu,
                               void* module, RVHandle control);
RV_API RVHandle rvCreateWindowEx(uint32_t exStyle, const char16_t* className, const char16_t* title,
                                 uint32_t style, int32_t x, int32_t y, int32_t width, int32_t height,
                                 RVHandle parent, uintptr_t menu, void* module, RVHandle control);
/* Whether controls in the data-store style get a window all the same (1, as at first, or 0). Answers the
 * value before. */
RV_API int32_t rvSetDataStoreHWndBehavior(int32_t value);

/* Ends a control with everything that belongs to it: 1, or 0 when it was gone. */
RV_API int32_t rvFree(RVHandle control);
RV_API int32_t DS_Destroy(RVHandle control);

/* Reads properties by name, "rowvane.units t1.text", one answer a line; "!" ends an answer that failed. The
 * text belongs to the caller: see rvStgFree. */
RV_API char16_t* rvDescribe(RVHandle control, const char16_t* request);
/* Changes properties: "t1.text=\"Hi\" destroy t2 create text(…)". Null when all was applied, otherwise a text
 * that tells where it stopped and belongs to the caller; what stands before that place was applied. */
RV_API char16_t* rvModify(RVHandle control, const char16_t* statements);
/* Frees a text that a call handed out. */
RV_API void rvStgFree(RVHandle control, void* text);
RV_API void rvSyntaxFree(RVHandle control, void* text);

/* The control in a window; null when there is none. */
RV_API RVHandle rvGetProgram(RVHandle window);
/* Gives the window of a control another style, say with scroll bars. 0, -5 without a window */
RV_API int32_t rvStyleChange(RVHandle control, uint32_t style);
/* The presentation style, as "rowvane.processing" has it; 0 without a control. */
RV_API int32_t rvInfoProcessType(RVHandle control);
/* How many pixels the report is wide, or -5. */
RV_API int32_t rvInfoGetRVWidth(RVHandle control);
/* Tells that page header and footer leave no room for rows on the printer's paper; null when they do. The
 * text belongs to the caller. */
RV_API char16_t* rvGetExceedPageMessage(RVHandle control);
/* Reports that ask a program before they load pages from the web: there are none. -5 */
RV_API int32_t rvSetWebLoadCallback(RVHandle control, void (*callback)(void));
/* Programs call it when they unload the library: there is nothing to do. */
RV_API void WEP(int32_t code);

/* The files in which the control finds the reports that its definition names. 0 or -5 */
RV_API int32_t rvSetLibrary(RVHandle control, const char16_t* const* names, int32_t count);

/* Sends one of the RVControlMessage requests. A control without a window answers -5 to any other message. */
RV_API intptr_t rvSendMessage(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam);
/* What the window of a control answers to any message. */
RV_API intptr_t rvWinProc(RVHandle window, uint32_t message, uintptr_t wParam, intptr_t lParam);

/* Pixels in the memory of the program, 0xAARRGGBB, row by row from the top. */
typedef struct RVPixels {
    uint32_t* pixels;
    int32_t width, height;
    int32_t stride; /* pixels from one row to the next */
} RVPixels;
/* Right and bottom lie outside. */
typedef struct RVRect {
    int32_t left, top, right, bottom;
} RVRect;
/* Paints what the window of a control shows; its upper left corner is that of the pixels. Without an area
 * only what changed since it was painted last. 0 */
RV_API intptr_t rvPaintDC(RVHandle window, const RVPixels* device, const RVRect* area);

/* A picture of all rows as one page, for the clipboard and other programs. */
typedef struct RVMetafilePicture {
    int32_t mappingMode;   /* 8: it takes any size */
    int32_t width, height; /* in hundredths of a millimetre */
    uint32_t size;         /* of the Windows metafile */
    const void *bytes;
} RVMetafilePicture;
/* Width and height in pixels take the place of the report's own when both are given. rvStgFree frees it. Null for a
 * picture of 32768 pixels or more; rvGetMessageText tells why. */
RV_API RVMetafilePicture *rvMetaFile(RVHandle control, int32_t unused, int32_t width, int32_t height);

/* Writes the pages on which a graph stands, with nothing else on them: as PDF or, for a name that ends in .png, as
 * pictures. 0 done, -1 when there is no such graph or the file can't be written. */
RV_API intptr_t rvGraphSaveAsPdf(RVHandle control, const char16_t *graph, const char16_t *file);
/* In which order two rows come to a graph, by series and category: -1, 0 when they fall on one point, or 1. */
RV_API int32_t rvGraphSortCmp(RVHandle control, const char16_t *graph, int32_t first, int32_t second);

/* Prints as RV_MSG_PRINT does: 0, or -1. `device` isn't used. */
RV_API int32_t rvPrintObject(RVHandle control, int32_t showProgress, void* device);
/* Saves the report as it is laid out as text in the ANSI code page, a line for each of its lines. Each text
 * stands between two qualifiers and before a separator; null writes nothing. Line breaks inside become blanks
 * unless they are kept. 1, or -1 */
RV_API int32_t rvSaveAsAscii(RVHandle control, const char16_t* fileName, const char16_t* separator,
                             const char16_t* qualifier, const char16_t* lineEnd, int32_t keepLineBreaks);
/* Whether criteria can be typed in place of the rows, "rowvane.querymode=yes": 1, 0, or -5 without a control.
 */
RV_API int32_t rvCanChangeQryMode(RVHandle window, RVHandle control);

/* For dialog editors, which ask for the settings of a control: it has none. They answer 0, the last one 1. */
RV_API int32_t rvControlInfo(void);
RV_API int32_t rvControlStyle(void* dialog, void* style, void* toText, void* toId);
RV_API int32_t rvControlFlags(uint32_t flags, char16_t* text, uint32_t length);
RV_API int32_t rvControlStyleDlgProc(void* dialog, uint32_t message, uintptr_t wParam, intptr_t lParam);

typedef struct RVSaveAsRequest {
    const char16_t* fileName; /* null or empty: the user is asked */
    int32_t code;             /* an RVSaveAsType */
    int32_t encoding;         /* an RVEncoding, for formats that are text */
} RVSaveAsRequest;

/* Rows from outside, for RV_MSG_IMPORT. Rows and columns count from 1; 0 stands for the first, or for no end.
 */
typedef struct RVImportDescriptor {
    const char16_t* source; /* the name of a file, or the text itself */
    /* Where from: 1 the clipboard, 2 the text, 4 a file whose ending tells its format, 8 a file. For all but
     * 4 also the format: 0x100 separated by tabs, 0x200 dBase, 0x800 CSV. */
    int32_t flags;
    int32_t startRow, endRow, startColumn, endColumn;
    int32_t targetColumn; /* takes the first imported field; the others follow */
} RVImportDescriptor;

/* --- What the owner of a control is told ---------------------------------------------------------------- */

/* Called with message 0x111 and an RVEvent in the upper half of wParam; the lower is the `menu` of the
 * control's window. rvSetRC answers it. */
typedef int32_t (*RVOwnerCallback)(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam,
                                   void* host);
/* 0 */
RV_API int32_t DS_SetNotifyFunc(RVHandle control, RVOwnerCallback callback);
/* The six words that go with an event, good while it is being handled. Texts are pointers. */
RV_API const intptr_t* rvGetNotifyArgs(RVHandle window, RVHandle control);
/* Which events are wanted, a bit for each. 0 */
RV_API int32_t rvSetEventFlags(RVHandle window, uint32_t word1, uint32_t word2, RVHandle control);
/* The answer to the event that is being handled. 0 */
RV_API int32_t rvSetRC(RVHandle window, int32_t code, RVHandle control);

/* --- What a program does for its reports ---------------------------------------------------------------- */

/* An argument or the result of a function. */
typedef struct RVFunctionValue {
    int32_t type;         /* an RVValueType, which tells the member; 0 for null */
    double number;        /* RV_NUMBER, and RV_BOOLEAN as 1 or 0 */
    RVDecimal decimal;    /* RV_DECIMAL */
    RVDateTime moment;    /* RV_DATETIME, RV_TIME */
    const char16_t* text; /* RV_TEXT; that of a result is good until the next call */
} RVFunctionValue;

/* Everything may be 0.
 *
 * While one of these functions runs, the control that called it can be asked, but not changed: neither its rows nor
 * its definition, nor those of controls that share its rows, stand inside it or around it. Such calls fail, rvModify
 * with a text. Ending a control is allowed. */
typedef struct RVHostServices {
    int32_t isSilent;      /* 1: no questions and no messages */
    int32_t showsErrors;   /* 1: the program shows the errors of updates itself */
    const char16_t* title; /* of messages, for reports without one */
    /* Functions for expressions, as in "discount(price, 'gold')". The type of the result for arguments of
     * these types, 0 when there is no such function, -1 when it takes others. Names are in lower case. */
    int32_t (*findFunction)(void* host, const char16_t* name, const int32_t* types, int32_t count);
    /* The result is null until it is filled in. */
    void (*callFunction)(void* host, const char16_t* name, const RVFunctionValue* arguments, int32_t count,
                         RVFunctionValue* result);
    /* Where the program keeps a file that a report names: 1 with another name in `text`, of `length`
     * characters, or 0. */
    int32_t (*resolveName)(void* host, const char16_t* name, char16_t* text, int32_t length);
    /* Where reports are looked for that other reports name, unless rvSetLibrary tells a control: as there. */
    const char16_t* const* libraries;
    int32_t libraryCount;
} RVHostServices;

/* For the definitions that are compiled with this `host` from now on. New ones hold for all of them; after
 * null, the functions in their expressions answer null. 0 or -5 */
RV_API int32_t rvSetHostServices(void* host, const RVHostServices* services);

/* --- Writing definitions -------------------------------------------------------------------------------- */

/* All statements with their attributes, and all functions of expressions, as a page for people. The text
 * belongs to the caller: see rvStgFree. */
RV_API char16_t* rvReference(void);

/* A column of a statement's result, for which a definition needs a name. */
typedef struct RVColumnDescription {
    const char16_t* name;  /* null for none; may hold the table's: "emp.id" */
    const char16_t* table; /* or null */
    int32_t computed;
    int32_t keepsName; /* though it is computed */
} RVColumnDescription;

/* The name of a column in a generated definition: lower case, of letters, digits, "_" and "$". With several
 * tables it holds the table's; `number` stands in for a missing one. `forText` 1 is for the text beside the
 * column, `copy` (from 0, or -1) for one of several `copies` in a band. The text belongs to the caller: see
 * rvStgFree. */
RV_API char16_t* rvGenTableName(int32_t forText, int32_t copy, int32_t copies,
                                const RVColumnDescription* column, int32_t tables, int32_t number);
/* The same for a column of a crosstab. */
RV_API char16_t* rvGenXTableName(int32_t forText, int32_t copy, int32_t copies, const char16_t* name,
                                 int32_t number);

/* Makes another control, in a hidden window, out of a report that has rows: a crosstab, or one in another
 * style with a crosstab object in its foreground. rvCrosstabDef keeps the columns that there are, whatever it
 * retrieves; those of rvCrosstabDefDynamic follow its rows. `made` gets the control. Answers the window; null
 * without rows. */
RV_API RVHandle rvCrosstabDef(RVHandle report, RVHandle* made);
RV_API RVHandle rvCrosstabDefDynamic(RVHandle report, RVHandle* made);

/* --- Databases ------------------------------------------------------------------------------------------ */

/* Null stands for an empty text. For SQLite, `database` is the file. */
typedef struct RVLogin {
    const char16_t *vendor, *logid, *logpass, *server, *database, *userid, *databasepass, *parm;
} RVLogin;

/* Connects; null when that fails. Here and below `error`, of at least 256 characters or null, gets the
 * reason. */
RV_API RVTransactionHandle rvTransactionConnect(const RVLogin* login, char16_t* error);
/* 0, -1 when the database refuses, -5 for a connection that is gone. */
RV_API int32_t rvTransactionCommit(RVTransactionHandle transaction, char16_t* error);
RV_API int32_t rvTransactionRollback(RVTransactionHandle transaction, char16_t* error);
/* Gives the connection back; it ends, without a commit, when no control is bound to it any more. 0 or -5 */
RV_API int32_t rvTransactionFree(RVTransactionHandle transaction);

/* What a statement refers to as ":name". */
typedef struct RVDeclaredArgument {
    const char16_t* name;
    int32_t type; /* as in RVRetrieveArgument */
    int32_t list; /* 1 for a list of values */
} RVDeclaredArgument;

/* Writes a definition that shows what a select returns, ready for rvCompile. `style` tells how it looks, as
 * in "style(type=grid) column(font.height=-9)"; null gives a table. Where it makes no sense, `error` says so and the
 * definition follows what stands before that. A null select is for programs that say later where the rows come from.
 * The text belongs to the caller: see rvStgFree. Null when that fails. */
RV_API char16_t* rvSyntaxFromSQL(RVTransactionHandle transaction, const char16_t* select,
                                 const RVDeclaredArgument* arguments, int32_t count, const char16_t* style,
                                 char16_t* error);

/* Binds a control to a connection, or to none for null. 0 */
RV_API int32_t rvSetTrans(RVHandle control, RVTransactionHandle transaction);
/* Ends a running retrieve and the binding. 0 */
RV_API int32_t rvResetTrans(RVHandle control);
/* Ends a running retrieve: 1, -3 when none runs, -7 when the database is still busy. */
RV_API int32_t rvDBCancel(RVHandle control);
/* The text and, as the result, the code of the last database error. */
RV_API int32_t rvGetDBError(RVHandle control, char16_t* text, int32_t length);
RV_API int32_t rvGetDBErrorLength(RVHandle control);
/* While the owner is told of RV_EVENT_SQL_PREVIEW: the statement that is about to be sent, and another in its
 * place. Null, or -5, at any other time. */
RV_API const char16_t* rvSQLGetSyntax(RVHandle control);
RV_API int32_t rvSQLSetSyntax(RVHandle control, const char16_t* statement);
/* The row that an update writes at this moment, and the buffer in which it stands; -5 at any other time. */
RV_API int32_t rvUpdateSQLGetRow(RVHandle control);
RV_API int32_t rvUpdateSQLGetQ(RVHandle control);
/* The last message that the control showed or would have shown; good until the next one. */
RV_API const char16_t* rvGetMessageText(RVHandle control);

/* The connection texts of a control that makes a connection of its own: 0, or the length; -5 when its rows
 * don't come from a database. */
#define RV_CONNECTION_TEXT(name)                                                    \
    RV_API int32_t rvGetDB##name(RVHandle control, char16_t* text, int32_t length); \
    RV_API int32_t rvGetDB##name##Length(RVHandle control);                         \
    RV_API int32_t rvSetDB##name(RVHandle control, const char16_t* text);
RV_CONNECTION_TEXT(vendor)
RV_CONNECTION_TEXT(logid)
RV_CONNECTION_TEXT(logpass)
RV_CONNECTION_TEXT(server)
RV_CONNECTION_TEXT(database)
RV_CONNECTION_TEXT(userid)
RV_CONNECTION_TEXT(databasepass)
RV_CONNECTION_TEXT(parm)
#undef RV_CONNECTION_TEXT

/* --- Rows ----------------------------------------------------------------------------------------------- */

typedef struct RVRetrieveArgument {
    int32_t type;      /* an RVValueType; RV_TEXT, RV_NUMBER, RV_DATETIME, RV_DATE, RV_TIME or RV_DECIMAL */
    int32_t count;     /* -1: a single value, otherwise how many the list has */
    const void* value; /* the value, null for none; of a list an array of such pointers */
} RVRetrieveArgument;
typedef struct RVRetrieveArgs {
    int32_t count;
    const RVRetrieveArgument* arguments;
} RVRetrieveArgs;

/* Fills the control from its data source. Null: the user is asked for the arguments that it declares. With
 * `messages` 1, messages are handled between the rows. Answers the number of rows, -1 when it failed (see
 * rvGetDBError and rvGetMessageText), -9 when the owner refused. */
RV_API int32_t rvRetrieve(RVHandle control, const RVRetrieveArgs* args, int32_t messages);
/* The same with arguments as people type them, one text for each that the control declares. The values of a
 * list stand between blanks or commas. */
RV_API int32_t rvRetrieveWithTexts(RVHandle control, const char16_t* const* texts, int32_t count,
                                   int32_t messages);

/* Moves rows from a buffer before a row of the target's, or copies them with flag 2. What lies behind the end
 * stands for the end. 0 or -5 */
RV_API int32_t rvRowsMove(RVHandle control, int32_t first, int32_t last, int32_t buffer, RVHandle target,
                          int32_t before, int32_t targetBuffer, int32_t flags);
/* Takes rows away without deleting them from the database. 0 or -5 */
RV_API int32_t rvRowsDiscard(RVHandle control, int32_t first, int32_t last, int32_t buffer);
/* Takes the rows as they are for what the database holds. 0 */
RV_API int32_t rvClearOriginalValues(RVHandle control);
/* 0, -1 no such rows, -5 when the rows find their height themselves. */
RV_API int32_t rvSetDetailHeight(RVHandle control, int32_t first, int32_t last, int32_t height);
/* Lets another control with the same columns show these rows instead of its own. 0 or -5 */
RV_API int32_t rvShareData(RVHandle primary, RVHandle secondary);
/* Ends the sharing, of a primary with all others: these stand without rows. 0 */
RV_API int32_t rvShareDataOff(RVHandle control);

/* Hands out the changed rows of all buffers for a control with the same columns, say between a data store on
 * a server and the control before the user. The length of the bytes, which rvFreeBlob frees; -1 when nothing
 * was changed, -8 without the memory. `rows`, or null, gets the number of rows. */
RV_API int64_t rvWriteChangeBlob(RVHandle control, void** bytes, int32_t* rows);
/* Takes over what another control handed out. 0, -1 for bytes that are no such rows, -2 when this control has
 * changes of its own to hand out first, -3 for other columns, -5 for null. Only 0 changes any row. */
RV_API int32_t rvApplyChangeBlob(RVHandle control, const void* bytes, int64_t length);
/* Frees the bytes, also when the control is gone: 0, or then -5. */
RV_API int32_t rvFreeBlob(RVHandle control, void* bytes);

/* The first row, from `start` to `end` upwards or downwards, for which the expression is true; 0 for none. */
RV_API int32_t rvFind(RVHandle control, const char16_t* expression, int32_t start, int32_t end);
/* The first row from `start` on at which a group of this level or one around it begins; 0 for none. */
RV_API int32_t rvFindGroupChange(RVHandle control, int32_t start, int32_t level);
/* Finds the next cell, from a place on, that must not be null but is: 0, with its place and the name of its
 * object in `name`, of at least 256 characters; row 0 when there is none. */
RV_API int32_t rvFindRequired(RVHandle control, int32_t buffer, int32_t* row, int32_t* column, char16_t* name,
                              int32_t onlyModified);
/* The first row behind `start` that the next update writes; 0 for none. */
RV_API int32_t rvGetNextModifiedRow(RVHandle control, int32_t start, int32_t buffer);
/* Finds the groups again and computes what is summed over them. 0 */
RV_API int32_t rvGroupCalc(RVHandle control);

/* --- Items ---------------------------------------------------------------------------------------------- */

/* 0, -1 no such row, -2 no such column, -4 the column has other values, -5 no such buffer, -6 null.
 * `original` asks for the value as it was retrieved. */
RV_API int32_t rvGetItemDouble(RVHandle control, int32_t row, int32_t column, double* value, int32_t buffer,
                               int32_t original);
RV_API int32_t rvGetItemDecimal(RVHandle control, int32_t row, int32_t column, RVDecimal* value,
                                int32_t buffer, int32_t original);
RV_API int32_t rvGetItemDateTime(RVHandle control, int32_t row, int32_t column, RVDateTime* value,
                                 int32_t buffer, int32_t original);
/* Any value as text. */
RV_API int32_t rvGetItemString(RVHandle control, int32_t row, int32_t column, char16_t* text, int32_t length,
                               int32_t buffer, int32_t original);
RV_API int32_t rvGetItemStringLong(RVHandle control, int32_t row, int32_t column, char16_t* text,
                                   int32_t length, int32_t buffer, int32_t original);
/* Characters of a text, 0 for null; bytes of any other value. */
RV_API int32_t rvGetItemLength(RVHandle control, int32_t row, int32_t column, int32_t buffer,
                               int32_t original);
RV_API int32_t rvGetItemLengthLong(RVHandle control, int32_t row, int32_t column, int32_t buffer,
                                   int32_t original);
/* An RVValueType, 6 for a timestamp, 7 for a blob, or a negative code. */
RV_API int32_t rvGetItemType(RVHandle control, int32_t column);
/* Of an item: 1 when it was changed, or 0. For column 0 of the row: 0, 1 changed, 2 new, 3 both. */
RV_API int32_t rvGetItemStatus(RVHandle control, int32_t row, int32_t column, int32_t buffer);
RV_API int32_t rvSetItemStatus(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t status);

/* Change an item of the primary buffer; a null pointer makes it null. 0, or one of the codes above. */
RV_API int32_t rvSetItemString(RVHandle control, int32_t row, int32_t column, const char16_t* value);
RV_API int32_t rvSetItemDouble(RVHandle control, int32_t row, int32_t column, const double* value);
RV_API int32_t rvSetItemDateTime(RVHandle control, int32_t row, int32_t column, const RVDateTime* value);
RV_API int32_t rvSetItemDecimal(RVHandle control, int32_t row, int32_t column, const RVDecimal* value);
RV_API int32_t rvSetItemReal(RVHandle control, int32_t row, int32_t column, const float* value);
RV_API int32_t rvSetItemLong(RVHandle control, int32_t row, int32_t column, const int32_t* value);
RV_API int32_t rvSetItemULong(RVHandle control, int32_t row, int32_t column, const uint32_t* value);

/* --- Columns -------------------------------------------------------------------------------------------- */

/* The number of a column by its name or that of the object that shows it; from 1001 for a computed field, 0
 * for any other name. */
RV_API int32_t rvGetColumnNumber(RVHandle control, const char16_t* name);
/* An RVValueType, which is RV_TEXT for a timestamp, or a negative code: -5 for a blob. */
RV_API int32_t rvGetColumnType(RVHandle control, int32_t column);
/* The rule that typed values have to fulfil: 0, or the length; -2 no such column. */
RV_API int32_t rvGetColumnValidation(RVHandle control, int32_t column, char16_t* text, int32_t length);
RV_API int32_t rvGetColumnValidationLength(RVHandle control, int32_t column);
/* An empty text takes the rule away. -7 for a wrong expression; the old rule then stays. */
RV_API int32_t rvSetColumnValidation(RVHandle control, int32_t column, const char16_t* rule);

/* The display format of the object that shows a column: 0, or the length; -2 no such column, -4 nothing shows
 * it. When it is set, both are -2, and -7 is a wrong format. */
RV_API int32_t rvGetColumnFormat(RVHandle control, int32_t column, char16_t* text, int32_t length);
RV_API int32_t rvGetColumnFormatLength(RVHandle control, int32_t column);
RV_API int32_t rvSetColumnFormat(RVHandle control, int32_t column, const char16_t* format);

/* The values that a column offers, each the text that is shown, a tab and the text that is stored: 0, or the
 * length; -2 no such column, -4 it has none, -15 no such entry. */
RV_API int32_t rvGetColumnValue(RVHandle control, int32_t column, char16_t* text, int32_t length,
                                int32_t entry);
RV_API int32_t rvGetColumnValueLength(RVHandle control, int32_t column, int32_t entry);
/* Changes an entry; one behind the last adds another. */
RV_API int32_t rvSetColumnValue(RVHandle control, int32_t column, const char16_t* text, int32_t entry);
RV_API int32_t rvResetColumnValues(RVHandle control, int32_t column);

/* Activates the document in a cell of a table blob. The programs that would show it are not there: -1, or
 * before that -2 or -5 for a column without such cells. */
RV_API int32_t rvOleActivateItem(RVHandle control, int32_t row, int32_t column, int32_t action);

/* --- Expressions ---------------------------------------------------------------------------------------- */

/* Let the user write an expression, or a condition for typed values. `text` points to what he starts with, or
 * to null, and when he accepts to his own text, which belongs to the caller; null for an empty one, where it
 * may be that. 0, or -9 when he cancelled. The third argument isn't used. */
RV_API int32_t rvExprDialog(RVHandle control, RVHandle owner, void* reserved, char16_t** text,
                            int32_t mayBeEmpty);
RV_API int32_t rvValidationExprDialog(RVHandle control, RVHandle owner, void* reserved, char16_t** text,
                                      int32_t mayBeEmpty);
/* 0, or -7 for a wrong expression: rvGetMessageText tells why. */
RV_API int32_t rvExprValidate(RVHandle control, const char16_t* expression);

/* --- Places in the window ------------------------------------------------------------------------------- */

typedef struct RVPoint {
    int32_t x, y; /* pixels from the upper left corner of the window's inside */
} RVPoint;

/* What lies under the mouse, with a tab and the row: "detail\t3", "header.1\t3", "tree.level.1\t3"; or the
 * name of an object, and an empty text where there is none. 1, -5 without a window */
RV_API int32_t rvGetBandUnderMouse(RVHandle control, char16_t* text, int32_t length);
RV_API int32_t rvGetObjectUnderMouse(RVHandle control, char16_t* text, int32_t length);
/* 1 for a point on a row, whose number it fills in; the column is 0 where no cell is. Otherwise 0. */
RV_API int32_t rvGetRowColUnderPoint(RVHandle control, int32_t x, int32_t y, int32_t* row, int32_t* column);
/* 1 where no cell is that the user can go into. */
RV_API int32_t rvIsPointOutsideEditCol(RVHandle control, int32_t x, int32_t y);
/* Counts a point from the corner of an object, for the band of a row. 0, -6 no such object */
RV_API int32_t rvClientToObject(RVHandle control, const char16_t* object, RVPoint* point, int32_t row);

/* Puts an object into another band, or for null into its own, before or behind all that stands there. 0 or -5
 */
RV_API int32_t rvPosition(RVHandle control, const char16_t* object, const char16_t* band, int32_t inFront);
/* Whether an object comes before (-1) or behind (1) another in a grid: from the left, hidden ones last; for
 * rvSelectNormalizeComp from the left alone. */
RV_API int32_t rvSpreadSheetInitSort(RVHandle control, const char16_t* object, const char16_t* other);
RV_API int32_t rvSpreadSheetModifyXSort(RVHandle control, const char16_t* object, const char16_t* other);
RV_API int32_t rvSelectNormalizeComp(RVHandle control, const char16_t* object, const char16_t* other);
/* Makes a column as wide as its cells in the first rows need, and a text beside them. 0, -2 no such column */
RV_API int32_t rvFitColumn(RVHandle control, int32_t column, int32_t rows, int32_t forPrinter,
                           const char16_t* extraText);

/* --- The current cell ----------------------------------------------------------------------------------- */

/* 0, or -3 when there is none: no rows, or no column into which the user can go. */
RV_API int32_t rvGetCurrentRowCol(RVHandle control, int32_t* row, int32_t* column);
/* Column 0 changes the row alone. -1, -2 no such place, -4 the user can't go there. */
RV_API int32_t rvSetCurrentRowCol(RVHandle control, int32_t row, int32_t column);
/* The number of the current column. With `asName` its name, as a const char16_t *: that of the object which
 * shows it, where that has one. 0 for none. */
RV_API intptr_t rvGetCurrentCol(RVHandle control, int32_t asName);
/* What the cell shows, also while the user is typing: 0, or the length; -6 null. */
RV_API int32_t rvGetCurrentText(RVHandle control, char16_t* text, int32_t length);
RV_API int32_t rvGetCurrentTextLength(RVHandle control);
/* As if the user had typed it; RV_MSG_ACCEPT_TEXT takes it into the item. */
RV_API int32_t rvSetCurrentText(RVHandle control, const char16_t* text);

/* --- Web pages ------------------------------------------------------------------------------------------ */

/* rvDescribe of "rowvane.data.html" answers the content of a page in which people edit, for definitions with
 * "htmlrv=yes". The page sends two texts back, in the fields NAME_action and NAME_context; NAME is that of
 * "htmlgen(objectname=…)", or "htmlrv". */

/* Takes over what was changed on a page, and performs an action: "PageNext", "Update"; an empty one only takes over.
 * 0 and above is success; -1 the row is gone or the work failed, -2 the control can't do this, -4 its owner refused, -5
 * no such action, another text than pages send, or a value that was refused: see rvGetMessageText.
 *
 * The text comes from outside. What people type is checked like in a window, and only cells that are open to them may
 * change. But pages also carry the changes that the control had before, so that any process can go on with them, and
 * these aren't checked: a forged text can change any column. Whoever keeps the control between two requests sets
 * "rowvane.htmlgen.disabledatacontext=yes": then pages carry none, and none are taken. "clientscriptable" lets pages
 * change all columns, too. */
RV_API int32_t rvSetHTMLAction(RVHandle control, const char16_t *action, const char16_t *context);
/* Rows as inputs for a form of the program, from 1; with an `action` also the form, which is sent there. A number below
 * 1 stands for the first or the last; columns are those of the data source, and count where the objects stand in a
 * table. The texts belong to the caller; that for a style sheet of its own is blank. The last argument isn't used. 0, or
 * -5 for a report without such objects. */
RV_API int32_t rvGenerateHTMLForm(RVHandle control, char16_t **html, char16_t **style, const char16_t *action,
                                  int32_t firstRow, int32_t lastRow, int32_t firstColumn, int32_t lastColumn,
                                  int32_t reserved);
/* Writes the script of such pages into a file, to which "htmlgen(commonjsfile=…)" and the others may lead: 1 for each
 * part that it gets, the common one, dates, numbers, texts. Three more options aren't used. 0, 0x80004005 without a name
 * or when the file can't be written, 0x80000000 when it can't be opened. */
RV_API int32_t rvGenJSFile(const char16_t *fileName, const int32_t *options);

/* Rows of typed values, for RV_MSG_APPEND_ROWS. */
typedef struct RVPostedRows {
    int32_t columnCount; /* as the data source has them */
    int32_t rowCount;
    /* What the values of each column are: an RVValueType from RV_TEXT to RV_TIME, 6 int16_t, 7 or 8 int32_t. Texts are
     * converted. Months of dates count from 1. */
    const int32_t *kinds;
    const void *const *const *rows; /* for each row a pointer to each value, null for none */
    int32_t arrange;                /* 1: the new rows are sorted, filtered and grouped with the others */
} RVPostedRows;

#ifdef __cplusplus
}
#endif
#endif
