#ifndef ROWVANE_OWNER_H
#define ROWVANE_OWNER_H

/* What the program that owns controls is told of them, and what it does for them. */

#include "rowvane/input_events.h"
#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Called with message 0x111 and an RVEvent or RVInputEvent in the upper half of wParam; the lower is the `menu` of the
 * control's window. rvSetRC answers it. */
typedef int32_t (*RVOwnerCallback)(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam, void *host);
/* 0 */
RV_API int32_t DS_SetNotifyFunc(RVHandle control, RVOwnerCallback callback);
/* The six words that go with an event, good while it is being handled. Texts are pointers. */
RV_API const intptr_t *rvGetNotifyArgs(RVHandle window, RVHandle control);
/* Which events are wanted, a bit for each. 0 */
RV_API int32_t rvSetEventFlags(RVHandle window, uint32_t word1, uint32_t word2, RVHandle control);
/* The answer to the event that is being handled. 0 */
RV_API int32_t rvSetRC(RVHandle window, int32_t code, RVHandle control);

/* Types of values beside RVValueType: see rowvane/chains.h. */
enum RVCompoundType {
    RV_LIST = 0x2000,
    RV_STRUCTURE = 0x4000, /* a value for each of its fields, in their order */
    RV_OBJECT = 0x4098     /* a part of a report */
};

/* An argument or the result of a function. */
typedef struct RVFunctionValue {
    int32_t type;                        /* an RVValueType, which tells the member; 0 for null */
    int32_t count;                       /* of RV_LIST and RV_STRUCTURE */
    double number;                       /* all numbers, and RV_BOOLEAN as 1 or 0 */
    RVDecimal decimal;                   /* RV_DECIMAL */
    RVDateTime moment;                   /* RV_DATETIME, RV_DATE, RV_TIME */
    const char16_t *text;                /* RV_TEXT; that of a result is good until the next call */
    const struct RVFunctionValue *items; /* as many as `count` */
    struct RVObjectStorage *object;      /* RV_OBJECT */
    void *memory;                        /* of what rvFreeValue frees */
} RVFunctionValue;

/* All but the size may be 0.
 *
 * While one of these functions runs, the control that called it can be asked, but not changed: neither its rows nor
 * its definition, nor those of controls that share its rows, stand inside it or around it. Such calls fail, rvModify
 * with a text. Ending a control is allowed. */
typedef struct RVHostServices {
    size_t size;           /* sizeof(RVHostServices): what later versions add is 0 for this program */
    int32_t isSilent;      /* 1: no questions and no messages */
    int32_t showsErrors;   /* 1: the program shows the errors of updates itself */
    const char16_t *title; /* of messages, for reports without one */
    /* Functions for expressions, as in "discount(price, 'gold')". The type of the result for arguments of these types,
     * 0 when there is no such function, -1 when it takes others. Names are in lower case. */
    int32_t (*findFunction)(void *host, const char16_t *name, const int32_t *types, int32_t count);
    /* The result is null until it is filled in. */
    void (*callFunction)(void *host, const char16_t *name, const RVFunctionValue *arguments, int32_t count,
                         RVFunctionValue *result);
    /* Where the program keeps a file that a report names: 1 with another name in `text`, of `length` characters, or
     * 0. Web pages show the answer for a picture as it is, so it has to lead there from the page. */
    int32_t (*resolveName)(void *host, const char16_t *name, char16_t *text, int32_t length);
    /* Where reports are looked for that other reports name, unless rvSetLibrary tells a control: as there. */
    const char16_t *const *libraries;
    int32_t libraryCount;
    /* A function of rowvane/chains.h fails: -> 0 it answers the number, 1 it does as if all was well and a value null,
     * 3 the same with `value`, which is null where none is wanted. */
    int32_t (*chainFailed)(void *host, RVHandle control, int32_t number, const char16_t *name, RVFunctionValue *value);
    /* The program's own dialog for display formats, above a window of the library, for texts (0x50), numbers (0x51),
     * dates (0x52), times (0x53) or both (0x54): 1 with another format in `text`, of `length` characters, or 0. */
    int32_t (*chooseFormat)(void *host, RVHandle owner, const char16_t *format, int32_t kind, char16_t *text,
                            int32_t length);
} RVHostServices;

/* For the definitions that are compiled with this `host` from now on. New ones hold for all of them; after null, the
 * functions in their expressions answer null. 0, or -5 without a host or a size */
RV_API int32_t rvSetHostServices(void *host, const RVHostServices *services);

#ifdef __cplusplus
}
#endif
#endif
