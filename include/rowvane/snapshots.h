#ifndef ROWVANE_SNAPSHOTS_H
#define ROWVANE_SNAPSHOTS_H

/* Reports with their rows in one file, which need no database any more. RV_SAVE_SNAPSHOT writes such files;
 * from one, rvLoadFile makes a control and rvLoadData fills it.
 *
 * A file doesn't tell which rows are new or were changed: an update after loading deletes from the database what was
 * deleted, and writes no other change. With rvSnapshotSaveToBlob, all of that travels, but for the changes in the
 * reports inside a composite: update these before.
 *
 * Numbers and days follow the settings of whoever opens a file, and a `bitmap` that names its picture shows what the
 * picture's file has then. An `ole` object that rvSetDocument has filled before saving stays as it was.
 *
 * A file brings its definition. Treat one from a stranger like his program: it is no safer than a definition as text,
 * which may read settings files and change the database. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* A control out of a file, as rvCompile makes one out of a text: without its rows, and with the reports
 * inside it. Null when the file is no snapshot. `host` is that of rvCompile. */
RV_API RVHandle rvLoadFile(const char16_t *fileName, void *host);
/* A report that a loaded one shows inside itself, as a control of its own; null when the file has none of
 * that name. */
RV_API RVHandle rvLoadRV(RVHandle control, const char16_t *name);
/* Lets a control that came from elsewhere find the reports inside it in such a file first. Only the first file
 * counts; the last argument isn't used. */
RV_API void rvInfoSetHLXFileName(RVHandle control, const char16_t *fileName, void *);
/* Fills a control with the rows of a file, in place of those that it has: 0, also when there is no such file, or none
 * with rows in it, and the control keeps its own; -5 without a name. -8 for a damaged file, one that can't be read and
 * rows of other columns: nothing changes then, and rvGetMessageText tells why. Don't update after loading the file of a
 * stranger: the rows that it calls deleted would go from the database. */
RV_API int32_t rvLoadData(const char16_t *fileName, RVHandle control);
RV_API int32_t rvLoadDataProg(const char16_t *fileName, RVHandle control);

/* Writes a new file with a definition alone: 1, -1 when there can't be such a file, -5 without a name, 0 when
 * it can't be written. `compiled` may be null; the last two arguments aren't used. */
RV_API int32_t rvSaveFile(const char16_t *fileName, const char16_t *definition, RVHandle compiled, void *, void *);
/* Writes the rows of a control into a file that is there, or for null an empty place for rows: 0, -5, or -8, and
 * rvGetMessageText tells why. */
RV_API int32_t rvSaveData(const char16_t *fileName, RVHandle control);
/* The same for the reports inside it. */
RV_API int32_t rvSaveObjects(const char16_t *fileName, RVHandle control);
/* The same for the documents that stand in its definition; and back. */
RV_API int32_t rvSaveOle(const char16_t *fileName, RVHandle control);
RV_API void rvLoadDataOle(const char16_t *fileName, RVHandle control);
/* Copies the rows from one file to another: 0, -5, -8. */
RV_API int32_t rvSaveDataCopy(const char16_t *target, const char16_t *source);
/* In which version a file has its rows, 105 for new ones; -1 without any. */
RV_API int32_t rvGetHlxDataVersion(const char16_t *fileName);

/* Hands out a whole report as a block of memory: its definition, all rows and what the next update has to do
 * with them. What is made of it elsewhere exchanges changes with this control by rvWriteChangeBlob, and can
 * write them to the database itself. The length of the bytes, which rvFreeBlob frees; -1 when it fails.
 * `rows`, or null, gets the number of rows. */
RV_API int64_t rvSnapshotSaveToBlob(RVHandle control, void **bytes, int32_t *rows);
/* Makes a control of such bytes. `before`, or null, is the one in whose place it comes: 1 when both have the
 * same columns and style, and the new one then works for the same owner; 2 for other columns or another
 * style; 3 for one that has to be set up from the start. -1 for bytes that are no report. */
RV_API int32_t rvSnapshotLoadFromBlob(RVHandle before, const void *bytes, int64_t length, void *host,
                                      RVHandle *control);

/* The same functions for storages, which programs in C++ find in rowvane/storage.h. */
struct RVStorage;
RV_API RVHandle rvLoadStorage(struct RVStorage *storage, void *host);
RV_API int32_t rvLoadDataStorage(struct RVStorage *storage, RVHandle control, int32_t unused);
RV_API int32_t rvSaveStorage(struct RVStorage *storage, const char16_t *definition, RVHandle compiled, void *, void *);
RV_API int32_t rvSaveDataStorage(struct RVStorage *storage, RVHandle control);
RV_API int32_t rvSaveDataCopyStorage(struct RVStorage *target, struct RVStorage *source);

#ifdef __cplusplus
}
#endif
#endif
