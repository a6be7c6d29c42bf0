#ifndef ROWVANE_OLD_CALLERS_H
#define ROWVANE_OLD_CALLERS_H

/* Functions that do nothing. They only exist because old programs call them. Don't use them in new programs. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Was called before the library is unloaded. */
RV_API void WEP(int32_t code);

/* Were called by dialog editors. They return 0, except for rvControlStyleDlgProc, which returns 1. */
RV_API int32_t rvControlInfo(void);
RV_API int32_t rvControlStyle(void *dialog, void *style, void *toText, void *toId);
RV_API int32_t rvControlFlags(uint32_t flags, char16_t *text, uint32_t length);
RV_API int32_t rvControlStyleDlgProc(void *dialog, uint32_t message, uintptr_t wParam, intptr_t lParam);

/* Were called to keep pictures and fonts in memory, and to report the use of memory. They return 0. */
RV_API int32_t rvGDICacheControl(RVHandle control, int32_t on);
RV_API int32_t rvStorageDump(RVHandle control, uintptr_t value);

/* Was called to allow reports to load pages from the web. Reports never do this. Returns RV_ERR_HANDLE. */
RV_API int32_t rvSetWebLoadCallback(RVHandle control, void (*callback)(void));

#ifdef __cplusplus
}
#endif
#endif
