#ifndef ROWVANE_INPUT_EVENTS_H
#define ROWVANE_INPUT_EVENTS_H

/* More of what the owner of a control is told, as RVEvent in codes.h: what people do with mouse and keyboard. Mouse
 * events have the words x, y, row (0 beside the rows), object. */
enum RVInputEvent {
    RV_EVENT_DOUBLE_CLICKED = 0x500,       /* 1.15: -> 1 ends it there */
    RV_EVENT_CLICKED = 0x501,              /* 1.16: -> 1 keeps the current cell */
    RV_EVENT_RIGHT_DOUBLE_CLICKED = 0x502, /* 1.6 */
    RV_EVENT_ROW_REACHED = 0x801,          /* in a list: the user has gone to another row */
    RV_EVENT_TAB_OUT = 0x900,              /* 2.27: there is no next cell */
    RV_EVENT_BACK_TAB_OUT = 0x901,         /* 1.31: none before */
    RV_EVENT_UP_OUT = 0x902,               /* 2.26: no row above */
    RV_EVENT_DOWN_OUT = 0x903,             /* 2.28: none below */
    RV_EVENT_ENTER = 0x904,                /* 1.7: -> 1 swallows the key */
    RV_EVENT_MOUSE_MOVED = 0x907,          /* 1.12 */
    RV_EVENT_LEFT_BUTTON_UP = 0x909,       /* 1.14 */
    RV_EVENT_RIGHT_BUTTON_DOWN = 0x90A,    /* 1.5 */
    RV_EVENT_RIGHT_BUTTON_UP = 0x90B,      /* 1.4 */
    RV_EVENT_EDIT_CHANGED = 0x90C,         /* 1.30: row, object, typed text so far, column */
    RV_EVENT_SCROLLED_ACROSS = 0x90D,      /* 1.22: place, 1 for the left pane or 2 */
    RV_EVENT_SCROLLED_DOWN = 0x90E,        /* 2.23: place */
    RV_EVENT_KEY_PRESSED = 0x916,          /* 1.18: key, 1 for shift + 2 for control */
    RV_EVENT_DROP_DOWN = 0x917,            /* 1.24: -> 1 keeps the list closed */
    RV_EVENT_BUTTON_CLICKING = 0x933,      /* row, object -> 1 refuses */
    RV_EVENT_BUTTON_CLICKED = 0x934,       /* row, result of its action, object */
    RV_EVENT_OBJECT_PLACED = 0x935,        /* moved or resized by mouse */
    RV_EVENT_COLUMN_RESIZED = 0x936
};

/* More of RVControlMessage: what people do in the library's own dialogs. */
enum RVDialogMessage {
    /* As RV_MSG_PRINT, 1 to show how far the job is. People choose pages and copies, also the page that a preview shows, or
     * a file -> 0, also when they cancelled, or -1 when the job failed */
    RV_MSG_PRINT_DIALOG = 1366
};

#endif
