#ifndef ROWVANE_DATABASE_H
#define ROWVANE_DATABASE_H

/* Connecting to databases, and binding controls to a connection. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Null stands for an empty text. For SQLite, `database` is the file. Servers are reached through ODBC: `vendor` is how
 * the name of a driver begins ("PostgreSQL", "MariaDB"), `server` may end in ":port", and `parm` holds further settings
 * of ODBC. With the vendor "ODBC" it says everything: "DSN=sales". `userid` and `databasepass` stand in for an empty
 * `logid` and `logpass`. Where somebody else has locked an SQLite file, statements wait two seconds before they fail,
 * or as long as the settings file says (ROWVANE_SETTINGS): `Patience` under `[SQLite]`, in milliseconds. */
typedef struct RVLogin {
    const char16_t *vendor, *logid, *logpass, *server, *database, *userid, *databasepass, *parm;
} RVLogin;

/* Connects; null when that fails. Here and below `error`, of at least 256 characters or null, gets the reason. */
RV_API RVTransactionHandle rvTransactionConnect(const RVLogin *login, char16_t *error);
/* 0, -1 when the database refuses, -5 for a connection that is gone. What controls have written, and a rollback undoes,
 * waits there to be written again. A commit that failed has to be rolled back, or others may not get at the database.
 * Both are refused in the events of an update on this connection. */
RV_API int32_t rvTransactionCommit(RVTransactionHandle transaction, char16_t *error);
RV_API int32_t rvTransactionRollback(RVTransactionHandle transaction, char16_t *error);
/* Executes a statement of the program's own in the same transaction as what controls save there. Rows that it selects
 * are left. Answers like the two above. What controls have written since "SAVEPOINT a" waits again when "ROLLBACK TO a"
 * undoes it. When a lost connection is replaced, the new one first hears again what began with SET or USE. Temporary
 * tables, and what functions have set, are gone. */
RV_API int32_t rvTransactionExecute(RVTransactionHandle transaction, const char16_t *statement, char16_t *error);
/* Ends the statement that runs on the connection, which then fails. Alone among these functions, it may be called from
 * any thread. 0 or -5 */
RV_API int32_t rvTransactionCancel(RVTransactionHandle transaction);
/* Gives the connection back; it ends, without a commit, when no control is bound to it any more. 0 or -5 */
RV_API int32_t rvTransactionFree(RVTransactionHandle transaction);

/* Binds a control to a connection, or to none for null. 0 */
RV_API int32_t rvSetTrans(RVHandle control, RVTransactionHandle transaction);
/* Ends a running retrieve and the binding. 0 */
RV_API int32_t rvResetTrans(RVHandle control);
/* Ends a running retrieve: RV_DONE, -3 when none runs, RV_ERR_BUSY when the database is still busy. A server that
 * doesn't answer is left after three seconds. Whoever used its connection goes on with a new one; what was written on it
 * and not committed is lost, and the next commit says so. */
RV_API int32_t rvDBCancel(RVHandle control);

/* Fills in the text of the last database error and answers its code. rvGetDBErrorLength answers how long the text is:
 * with that and one more character there is room for the zero. */
RV_API int32_t rvGetDBError(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBErrorLength(RVHandle control);

/* While the owner is told of RV_EVENT_SQL_PREVIEW: the statement that is about to be sent, and another in its place.
 * Null, or -5, at any other time. */
RV_API const char16_t *rvSQLGetSyntax(RVHandle control);
RV_API int32_t rvSQLSetSyntax(RVHandle control, const char16_t *statement);
/* The row that an update writes at this moment, and the buffer in which it stands; -5 at any other time. */
RV_API int32_t rvUpdateSQLGetRow(RVHandle control);
RV_API int32_t rvUpdateSQLGetQ(RVHandle control);

/* The connection texts of a control that makes a connection of its own. A "Get" fills one in: 0. Its "Length" answers
 * how long it is; with that and one more character there is room for the zero. All answer -5 when the rows don't come
 * from a database. */
RV_API int32_t rvGetDBvendor(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBvendorLength(RVHandle control);
RV_API int32_t rvSetDBvendor(RVHandle control, const char16_t *text);
RV_API int32_t rvGetDBlogid(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBlogidLength(RVHandle control);
RV_API int32_t rvSetDBlogid(RVHandle control, const char16_t *text);
RV_API int32_t rvGetDBlogpass(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBlogpassLength(RVHandle control);
RV_API int32_t rvSetDBlogpass(RVHandle control, const char16_t *text);
RV_API int32_t rvGetDBserver(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBserverLength(RVHandle control);
RV_API int32_t rvSetDBserver(RVHandle control, const char16_t *text);
RV_API int32_t rvGetDBdatabase(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBdatabaseLength(RVHandle control);
RV_API int32_t rvSetDBdatabase(RVHandle control, const char16_t *text);
RV_API int32_t rvGetDBuserid(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBuseridLength(RVHandle control);
RV_API int32_t rvSetDBuserid(RVHandle control, const char16_t *text);
RV_API int32_t rvGetDBdatabasepass(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBdatabasepassLength(RVHandle control);
RV_API int32_t rvSetDBdatabasepass(RVHandle control, const char16_t *text);
RV_API int32_t rvGetDBparm(RVHandle control, char16_t *text, int32_t length);
RV_API int32_t rvGetDBparmLength(RVHandle control);
RV_API int32_t rvSetDBparm(RVHandle control, const char16_t *text);

#ifdef __cplusplus
}
#endif
#endif
