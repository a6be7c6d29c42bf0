#ifndef ROWVANE_LIBRARIES_H
#define ROWVANE_LIBRARIES_H

/* Library files, which contain compiled reports. Each report is an entry with a name.
 *
 * A report can contain other reports by name. They are loaded from the libraries that rvSetLibrary specifies, or
 * otherwise from those that contain the outer report. Instead of a library file, you can use a folder with report
 * definitions.
 *
 * Only open libraries from people you trust. A report can change the database, and read and write files. */

#include <stddef.h>

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Saves the report definition of a control in a library file, without its rows.
 *
 * The file is created if it doesn't exist. An entry with the same name is replaced. If `entry` has no extension, ".rvo"
 * is added.
 *
 * Returns 1, or 0 if it failed. rvGetMessageText returns the reason. */
RV_API int32_t rvSaveLibrary(RVHandle control, const char16_t *library, const char16_t *entry);

/* Creates a control from an entry of a library, like rvCompile from a definition. Destroy it with rvFree.
 *
 * `libraries` contains `count` names of library files and folders. The first one that contains the entry is used.
 * `host` has the same meaning as in rvCompile.
 *
 * Returns null if there is no such entry, or if a library that is searched before can't be read. rvGetMessageText(NULL)
 * returns the reason. */
RV_API RVHandle rvLoadLibrary(const char16_t *const *libraries, int32_t count, const char16_t *entry, void *host);

/* Creates a control from the content of a library entry in memory. It can't use functions of the host program (see
 * rvSetHostServices). Destroy it with rvFree.
 *
 * Returns null if the content is damaged. */
RV_API RVHandle rvLoadMemory(const void *content, size_t length);

#ifdef __cplusplus
}
#endif

#endif
