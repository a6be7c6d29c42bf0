#ifndef ROWVANE_ROWS_H
#define ROWVANE_ROWS_H

/* Retrieving rows, moving them and sharing them with other controls. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct RVRetrieveArgument {
    int32_t type;      /* an RVValueType; RV_TEXT, RV_NUMBER, RV_DATETIME, RV_DATE, RV_TIME or RV_DECIMAL */
    int32_t count;     /* -1: a single value, otherwise how many the list has */
    const void *value; /* the value, null for none; of a list an array of such pointers */
} RVRetrieveArgument;
typedef struct RVRetrieveArgs {
    int32_t count;
    const RVRetrieveArgument *arguments;
} RVRetrieveArgs;

/* Fills the control from its data source. Null: the user is asked for the arguments that it declares. With `messages`
 * 1, messages are handled between the rows. Answers the number of rows, -1 when it failed (see rvGetDBError and
 * rvGetMessageText), -9 when the owner refused.
 *
 * A list may be read again while people work in it: `rvSetRow` then leads them back to their record, at the number that
 * it has by now (rvFind), and they go on typing there. Their window stays where it is; rvScroll would fetch those who
 * read elsewhere. All changes go that weren't saved. So does a new row in which nothing stands yet, though
 * rvModifiedCount doesn't count it: rvGetItemStatus(control, row, 0, 0) is 2 or 3 for it. An open list of choices
 * closes, of which RV_EVENT_DROP_DOWN has told, so that the next click hits what lies below. */
RV_API int32_t rvRetrieve(RVHandle control, const RVRetrieveArgs *args, int32_t messages);
/* The same with arguments as people type them, one text for each that the control declares; null for none. The values
 * of a list stand between blanks or commas, but numbers only between blanks where they have a decimal comma. Single
 * quotes keep both in a value, and two of them stand there for one. Under all settings, 12345E-3 is 12.345, and
 * 2024-02-03 the third of February. */
RV_API int32_t rvRetrieveWithTexts(RVHandle control, const char16_t *const *texts, int32_t count, int32_t messages);

/* How many rows are shown, deleted, hidden by the filter, and changed. What an update has written doesn't count, unless
 * it left the marks. */
RV_API int32_t rvRowCount(RVHandle control);
RV_API int32_t rvDeletedCount(RVHandle control);
RV_API int32_t rvFilteredCount(RVHandle control);
RV_API int32_t rvModifiedCount(RVHandle control);

/* Puts an empty row before another, or for 0 behind all. Answers the new row; 0 when the owner has taken it away
 * already, and for a crosstab, whose rows are worked out. */
RV_API int32_t rvInsertRow(RVHandle control, int32_t before);
/* Deletes a row, or for 0 the current one: 1. The next update deletes it in the database. */
RV_API int32_t rvDeleteRow(RVHandle control, int32_t row);
/* Writes all changes to the database: 0, RV_ERR_FAILED, or -9 when the owner refused. What the user is typing is taken
 * over first, unless `leavesText` is 1. The rows then hold what the database made of them: keys, defaults, rounded
 * numbers. On a connection of the program's, the program commits. Whatever undoes this work instead, a rollback or a
 * lost connection, all these rows wait again, with what was changed since. With `keepsMarks` 1 they can still be seen
 * as changed until the program calls rvClearOriginalValues. Until then, other tables and databases get them, too, when
 * the program saves the same rows there; none gets anything twice. */
RV_API int32_t rvUpdate(RVHandle control, int32_t leavesText, int32_t keepsMarks);
/* Reads a row from the database again, but for columns without update=yes and documents that were changed here: 1, or
 * RV_ERR_FAILED. */
RV_API int32_t rvReselectRow(RVHandle control, int32_t row);
/* Takes all rows out of the control; the database keeps them. 1 */
RV_API int32_t rvReset(RVHandle control);

/* A number that a row keeps while others come and go: -1 for no such row. And the row with such a number, 0 when it is
 * gone. -5 for another buffer */
RV_API int32_t rvRowToRowId(RVHandle control, int32_t row, int32_t buffer);
RV_API int32_t rvRowIdToRow(RVHandle control, int32_t id, int32_t buffer);

/* Selects a row, or for 0 all of them, with `select` 0 the other way round. 0, or -1 for no such row */
RV_API int32_t rvSelectRow(RVHandle control, int32_t row, int32_t select);
/* The first selected row behind this one, 0 for none. */
RV_API int32_t rvGetSelectedRow(RVHandle control, int32_t after);
/* 1, 0, or -1 for no such row. */
RV_API int32_t rvIsSelected(RVHandle control, int32_t row);

/* The select of the data source; it belongs to the caller. Null for rows from elsewhere. */
RV_API char16_t *rvGetSelectStatement(RVHandle control);
/* Another with the same columns: 1, or RV_ERR_FAILED. */
RV_API int32_t rvSetSelectStatement(RVHandle control, const char16_t *select);

/* Moves rows from a buffer before a row of the target's, or copies them with flag 2. What lies behind the end stands
 * for the end. 0 or -5, or -1 when the database can't give their documents now. Copies, and all rows that come to
 * another control, are new ones: where the database numbers the table by itself, an update gives them new numbers, and
 * rows that refer to the old ones don't follow. They keep their numbers when the target's column doesn't count as
 * numbered: rvModify(target, u"id.identity=no"). In SQLite only AUTOINCREMENT counts. Who copies rows where there is a
 * plain INTEGER PRIMARY KEY sets `id.identity=yes`. PostgreSQL doesn't notice numbers that rows bring along, and would
 * begin with 1 for the next new one. After the update follows SELECT setval(pg_get_serial_sequence('orders', 'id'),
 * max(id)) FROM orders. */
RV_API int32_t rvRowsMove(RVHandle control, int32_t first, int32_t last, int32_t buffer, RVHandle target,
                          int32_t before, int32_t targetBuffer, int32_t flags);
/* Takes rows away without deleting them from the database. 0 or -5 */
RV_API int32_t rvRowsDiscard(RVHandle control, int32_t first, int32_t last, int32_t buffer);
/* Takes the rows as they are for what the database holds, also those that no update has written. 0 */
RV_API int32_t rvClearOriginalValues(RVHandle control);
/* 0, -1 no such rows, -5 when the rows find their height themselves. */
RV_API int32_t rvSetDetailHeight(RVHandle control, int32_t first, int32_t last, int32_t height);

/* Lets another control with the same columns show these rows instead of its own. 0 or -5 */
RV_API int32_t rvShareData(RVHandle primary, RVHandle secondary);
/* Ends the sharing, of a primary with all others: these stand without rows. 0 */
RV_API int32_t rvShareDataOff(RVHandle control);

/* Hands out the changed rows of all buffers for a control with the same columns, say between a data store on a server
 * and the control before the user. The length of the bytes, which rvFreeBlob frees; -1 when there is nothing to say, -8
 * without the memory. `rows`, or null, gets the number of rows.
 *
 * Both may change the same rows and go on before they hear each other: each change counts, and where both change one
 * item, both end with the same value. Bytes may get lost: the next ones say again what the other hasn't heard, but
 * there are none while nobody changes anything. Who doesn't know whether the last ones arrived sends them again, at any
 * time. What waits to be saved is said each time: two programs that exchange until both have nothing to say never end
 * while nobody saves.
 *
 * A control exchanges changes with one that was made of its snapshot (rvSnapshotSaveToBlob), or that had no rows when
 * it first heard of some. */
RV_API int64_t rvWriteChangeBlob(RVHandle control, void **bytes, int32_t *rows);
/* Takes over what another control handed out. 0, also for bytes that were applied before or come after later ones, and
 * change nothing; -1 for bytes that are no such rows, -3 for other columns, -5 for null. -2 when this control has
 * changes of its own to hand out first; if it has none, the bytes come from one more partner than it can have, and will
 * never be taken: retrieve again, and hand out a new snapshot. Only 0 changes any row. */
RV_API int32_t rvApplyChangeBlob(RVHandle control, const void *bytes, int64_t length);
/* Frees the bytes, also when the control is gone: 0, or then -5. */
RV_API int32_t rvFreeBlob(RVHandle control, void *bytes);

/* Rows from outside. Rows and columns count from 1; 0 stands for the first, or for no end. */
typedef struct RVImportDescriptor {
    const char16_t *source; /* the name of a file, or the text itself */
    int32_t flags;          /* of RVImportFlag: a source, and for all but RV_IMPORT_NAMED_FILE a format */
    int32_t startRow, endRow, startColumn, endColumn;
    /* Takes the first field, and those behind it the next ones. Where startColumn and this are 1 and endColumn 0,
     * fields with names go to the columns that are called like them, by their own names or those in the database.
     * What no column is called like is left out: a message names it when a column lacks its field. The first line of
     * a text holds names when at least half of them are known, or every column has its field. XML and dBase files go
     * by their order where that contradicts no known name, or at most half of the names are known. */
    int32_t targetColumn;
} RVImportDescriptor;
/* Adds them: how many came, or below 0 why they didn't. Null: the user is asked for a file. They get new numbers from a
 * database that numbers the table by itself, unless the program sets `id.identity=no` before: see rvRowsMove. When a
 * file is refused in the middle, the rows before and half of the refused one stay, and the next update writes them:
 * rvRowsDiscard takes them away. */
RV_API int32_t rvImportFile(RVHandle control, const RVImportDescriptor *source);

/* Rows of typed values. */
typedef struct RVPostedRows {
    int32_t columnCount; /* as the data source has them */
    int32_t rowCount;
    /* What the values of each column are: an RVValueType from RV_TEXT to RV_TIME, 6 int16_t, 7 or 8 int32_t. Texts are
     * converted. Months of dates count from 1. */
    const int32_t *kinds;
    const void *const *const *rows; /* for each row a pointer to each value, null for none */
    int32_t arrange;                /* 1: the new rows are sorted, filtered and grouped with the others */
} RVPostedRows;
/* Adds all of them or none: 0, -10 a value can't be converted, -11 other columns. */
RV_API int32_t rvAppendRows(RVHandle control, const RVPostedRows *rows);

#ifdef __cplusplus
}
#endif
#endif
