#ifndef ROWVANE_OLD_CALLERS_H
#define ROWVANE_OLD_CALLERS_H

/* Only kept for programs that have always called them: new ones need nothing of this. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Programs call it when they unload the library: there is nothing to do. */
RV_API void WEP(int32_t code);

/* For dialog editors, which ask for the settings of a control: it has none. They answer 0, the last one 1. */
RV_API int32_t rvControlInfo(void);
RV_API int32_t rvControlStyle(void *dialog, void *style, void *toText, void *toId);
RV_API int32_t rvControlFlags(uint32_t flags, char16_t *text, uint32_t length);
RV_API int32_t rvControlStyleDlgProc(void *dialog, uint32_t message, uintptr_t wParam, intptr_t lParam);

/* Pictures and fonts are always kept as long as they help, and memory is reported by the tools of the system. 0 or
 * -5 */
RV_API int32_t rvGDICacheControl(RVHandle control, int32_t on);
RV_API int32_t rvStorageDump(RVHandle control, uintptr_t value);

/* Reports that ask a program before they load pages from the web: there are none. -5 */
RV_API int32_t rvSetWebLoadCallback(RVHandle control, void (*callback)(void));

#ifdef __cplusplus
}
#endif
#endif
