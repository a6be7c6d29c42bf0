#ifndef ROWVANE_LIBRARIES_H
#define ROWVANE_LIBRARIES_H

/* Library files, which keep compiled reports under their names.
 *
 * Reports find those that they name themselves in the libraries from which they come, or in those that
 * rvSetLibrary gives them. A folder with definitions is a library as well.
 *
 * Treat the library of a stranger like his program: compiled reports are no safer than definitions as text, which may
 * read settings files and change the database.
 */

#include <stddef.h>

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Puts the definition of a report into a library file, which is made if there is none, in the place of an
 * entry of the same name. Names without an ending get ".rvo". Rows that it retrieved stay behind. 1, or 0 when it
 * can't be written: see rvGetMessageText. */
RV_API int32_t rvSaveLibrary(RVHandle control, const char16_t *library, const char16_t *entry);
/* The report of this name from the first library that has one, ready for rvCreateWindow or rvRetrieve like
 * one that was just compiled; null when there is none, or when a library before it can't be read: rvGetMessageText
 * without a control tells why. `host` is handed to the control's callbacks. */
RV_API RVHandle rvLoadLibrary(const char16_t *const *libraries, int32_t count, const char16_t *entry, void *host);
/* The same for the content of an entry. */
RV_API RVHandle rvLoadMemory(const void *content, size_t length);

#ifdef __cplusplus
}
#endif

#endif
