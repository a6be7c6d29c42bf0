#ifndef ROWVANE_ACCESSIBLE_H
#define ROWVANE_ACCESSIBLE_H

/* What a control tells people who don't see it, for screen readers and their like. rowvane/gtk.h passes it on to the
 * desktop by itself.
 *
 * A control has a child for each object that people can perceive, on each row: from 1, in the order foreground,
 * headers, rows with the bands of their groups, summary, footer, background. 0 is the control itself. Lists have
 * entries, also from 1. The numbers hold until rows or objects come or go. */

#include <stddef.h>

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

enum RVAccessibleRole {
    RV_ROLE_WINDOW = 9,
    RV_ROLE_CLIENT = 10,
    RV_ROLE_GROUPING = 20,
    RV_ROLE_LIST_ITEM = 34,
    RV_ROLE_GRAPHIC = 40,
    RV_ROLE_STATIC_TEXT = 41,
    RV_ROLE_TEXT = 42,
    RV_ROLE_PUSH_BUTTON = 43,
    RV_ROLE_CHECK_BUTTON = 44,
    RV_ROLE_RADIO_BUTTON = 45,
    RV_ROLE_COMBO_BOX = 46,
    RV_ROLE_DROP_LIST = 47
};

enum RVAccessibleState {
    RV_STATE_SELECTED = 0x2,
    RV_STATE_CHECKED = 0x10,
    RV_STATE_READ_ONLY = 0x40,
    RV_STATE_INVISIBLE = 0x8000,
    RV_STATE_OFF_SCREEN = 0x10000,
    RV_STATE_SIZEABLE = 0x20000,
    RV_STATE_PROTECTED = 0x20000000 /* its value stays secret */
};

enum RVAccessibleText {
    RV_ACCESSIBLE_NAME = 0,
    RV_ACCESSIBLE_VALUE = 1,
    RV_ACCESSIBLE_DESCRIPTION = 2,
    RV_ACCESSIBLE_SHORTCUT = 3, /* "Alt+A" */
    RV_ACCESSIBLE_ACTION = 4    /* what `act` does: "Press" */
};

enum RVAccessibleWay { RV_WAY_NEXT = 5, RV_WAY_PREVIOUS = 6, RV_WAY_FIRST = 7, RV_WAY_LAST = 8 };

/* Every function answers -5 for a control that is gone and -1 for a child that isn't there; null where it answers a
 * text. */
typedef struct RVAccessible {
    size_t size; /* of this struct */
    /* Of the control, or the entries of a child that is a list. */
    int64_t (*count)(RVHandle control, int64_t child);
    /* An RVAccessibleText, which belongs to the caller: see rvStgFree. Null where there is none. */
    char16_t *(*text)(RVHandle control, int64_t child, int32_t entry, int32_t kind);
    int32_t (*role)(RVHandle control, int64_t child, int32_t entry);
    int32_t (*state)(RVHandle control, int64_t child, int32_t entry); /* a sum of RVAccessibleState */
    /* Where it is, from the upper left corner of the window's inside: 0 */
    int32_t (*place)(RVHandle control, int64_t child, RVRect *place);
    /* Does what a click would: 0 */
    int32_t (*act)(RVHandle control, int64_t child, int32_t entry);
    /* Children; 0 for the control itself. */
    int64_t (*childAt)(RVHandle control, int32_t x, int32_t y);
    int64_t (*childWithFocus)(RVHandle control);
    /* The next column, in an RVAccessibleWay, that the tab key reaches; 0 for none. */
    int64_t (*navigate)(RVHandle control, int32_t way, int64_t from);
} RVAccessible;

/* Null when there is no control in this window. */
RV_API const RVAccessible *QF_CreateRowvaneAccessible(RVHandle window);

#ifdef __cplusplus
}
#endif

#endif
