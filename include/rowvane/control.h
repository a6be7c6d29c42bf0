#ifndef ROWVANE_CONTROL_H
#define ROWVANE_CONTROL_H

/* Making a control out of a definition, asking and changing its properties, ending it. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Compiles a definition; null when it is wrong. `error`, of at least 256 characters, gets the reason with line and
 * column; when it is null, the user is told. `host` is handed to the control's callbacks. The last argument isn't
 * used. */
RV_API RVHandle rvCompile(const char16_t *definition, char16_t *error, void *host, void *reserved);
/* Ends a control with everything that belongs to it: 1, or 0 when it was gone. */
RV_API int32_t rvFree(RVHandle control);
RV_API int32_t DS_Destroy(RVHandle control);

/* Reads properties by name, "rowvane.units t1.text", one answer a line; "!" ends an answer that failed. The text
 * belongs to the caller: see rvStgFree. */
RV_API char16_t *rvDescribe(RVHandle control, const char16_t *request);
/* Changes properties: "t1.text=\"Hi\" destroy t2 create text(…)". Null when all was applied, otherwise a text that
 * tells where it stopped and belongs to the caller; what stands before that place was applied. Of a wrong expression,
 * rvGetMessageText tells more. */
RV_API char16_t *rvModify(RVHandle control, const char16_t *statements);
/* As rvStgFree. */
RV_API void rvSyntaxFree(RVHandle control, void *text);

/* The last message that the control showed or would have shown; good until the next one. Without a control: why the
 * last call without one failed in this thread, as rvLoadLibrary and rvSaveDataCopy tell. */
RV_API const char16_t *rvGetMessageText(RVHandle control);

/* The library files, and folders with definitions, in which the control finds the reports that its definition names.
 * Without any, none is looked for. 0 or -5 */
RV_API int32_t rvSetLibrary(RVHandle control, const char16_t *const *names, int32_t count);

/* The report with the name of an object: that from whose rows the values of a column are chosen, to give it rows, or
 * one inside a composite. It ends with the object, and needs a connection of its own (rvSetTrans) before rvRetrieve.
 * Null for any other name */
RV_API RVHandle rvFindChildInstance(RVHandle control, const char16_t *object);
/* The presentation style, as "rowvane.processing" has it; 0 without a control. */
RV_API int32_t rvInfoProcessType(RVHandle control);
/* How many pixels the report is wide, or -5. */
RV_API int32_t rvInfoGetRVWidth(RVHandle control);

/* Sends one of the RVControlMessage requests, for which there are functions, too. A control without a window answers
 * -5 to any other message. */
RV_API intptr_t rvSendMessage(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam);

#ifdef __cplusplus
}
#endif
#endif
