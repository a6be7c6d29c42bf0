#ifndef ROWVANE_INPUT_EVENTS_H
#define ROWVANE_INPUT_EVENTS_H

/* What people do with mouse and keyboard: how it reaches the window of a control, and what the owner is told of it. */

/* For rvWinProc. Of the mouse: lParam is x + (y << 16), in pixels from the upper left corner of the window's inside. */
enum RVInputMessage {
    RV_INPUT_KEY_DOWN = 0x100,        /* wParam: an RVKey, or the capital letter or digit */
    RV_INPUT_KEY_UP = 0x101,          /* the same */
    RV_INPUT_CHARACTER = 0x102,       /* wParam: what is typed, as char16_t */
    RV_INPUT_SYSTEM_KEY_DOWN = 0x104, /* as the three above, while the alt key is held */
    RV_INPUT_SYSTEM_KEY_UP = 0x105,
    RV_INPUT_SYSTEM_CHARACTER = 0x106,
    RV_INPUT_MOUSE_MOVE = 0x200,
    RV_INPUT_LEFT_DOWN = 0x201,
    RV_INPUT_LEFT_UP = 0x202,
    RV_INPUT_LEFT_DOUBLE_CLICK = 0x203,
    RV_INPUT_RIGHT_DOWN = 0x204,
    RV_INPUT_RIGHT_UP = 0x205,
    RV_INPUT_RIGHT_DOUBLE_CLICK = 0x206,
    RV_INPUT_MIDDLE_DOWN = 0x207,
    RV_INPUT_MIDDLE_UP = 0x208,
    RV_INPUT_WHEEL = 0x20A            /* wParam: 120 << 16 for each notch away from the user, below 0 towards him */
};

enum RVKey {
    RV_KEY_BACKSPACE = 8,
    RV_KEY_TAB = 9,
    RV_KEY_ENTER = 13,
    RV_KEY_SHIFT = 16,
    RV_KEY_CONTROL = 17,
    RV_KEY_ALT = 18,
    RV_KEY_ESCAPE = 27,
    RV_KEY_SPACE = 32,
    RV_KEY_PAGE_UP = 33,
    RV_KEY_PAGE_DOWN = 34,
    RV_KEY_END = 35,
    RV_KEY_HOME = 36,
    RV_KEY_LEFT = 37,
    RV_KEY_UP = 38,
    RV_KEY_RIGHT = 39,
    RV_KEY_DOWN = 40,
    RV_KEY_INSERT = 45,
    RV_KEY_DELETE = 46,
    RV_KEY_DECIMAL = 110, /* of the number pad: types the user's separator */
    RV_KEY_F4 = 115
};

/* More of what the owner of a control is told, written as RVEvent in codes.h. Mouse events have the words x, y, row (0
 * beside the rows), object. */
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
    RV_EVENT_SYSTEM_CHARACTER = 0x912,     /* with the alt key, when nothing in the control uses it -> 1 swallows it */
    RV_EVENT_KEY_PRESSED = 0x916,          /* 1.18: key, 1 for shift + 2 for control */
    RV_EVENT_DROP_DOWN = 0x917,            /* 1.24: -> 1 keeps the list closed */
    RV_EVENT_MARGINS_CHANGED = 0x919,      /* 1.10: in the preview */
    RV_EVENT_HIT_TEST = 0x920,             /* what lies under the mouse -> a code for it; 0: the control decides */
    RV_EVENT_FRAME_RIGHT_DOWN = 0x921,     /* on the frame of the window -> 1 ends it there */
    RV_EVENT_FRAME_LEFT_DOWN = 0x923,
    RV_EVENT_FRAME_DOUBLE_CLICKED = 0x924,
    RV_EVENT_DOCUMENT_ACTIVE = 0x926,      /* of a document in the control, also the next six */
    RV_EVENT_DOCUMENT_EDITED = 0x927,      /* its server shows its own menus and tools */
    RV_EVENT_DOCUMENT_SHOWN = 0x928,
    RV_EVENT_DOCUMENT_RESIZED = 0x929,
    RV_EVENT_DOCUMENT_ACTIVATING = 0x930,
    RV_EVENT_WINDOW_DEACTIVATED = 0x931,   /* while the document is active */
    RV_EVENT_WINDOW_ACTIVATED = 0x932,
    RV_EVENT_BUTTON_CLICKING = 0x933,      /* row, object (null: a menu), its RV_ACTION_… -> 1 refuses */
    RV_EVENT_BUTTON_CLICKED = 0x934,       /* row, result of its action, object */
    RV_EVENT_OBJECT_PLACED = 0x935,        /* moved or resized by mouse */
    RV_EVENT_COLUMN_RESIZED = 0x936
};

/* More of RVControlMessage: where people are in the window. */
enum RVWindowMessage {
    RV_MSG_HIDE_LIST = 1346,        /* closes the list of the current cell, unless it always shows -> 0 */
    RV_MSG_SYSTEM_CHARACTER = 1347, /* -> the character while the owner hears of RV_EVENT_SYSTEM_CHARACTER, or 0 */
    RV_MSG_ACCESS_KEY = 1349,       /* letter: as if pressed with the alt key -> 1 when something has it, or 0 */
    RV_MSG_EDITOR = 1353,           /* -> the window of the field in which people type, 0 for none */
    /* 1, 2 or 3: does what the file "hlqarvi.ini" asks for and writes the answer into a file -> 0 */
    RV_MSG_TEST_AUTOMATION = 1362,
    /* room, char16_t * that gets the name of the button that was pressed last -> its row, 0 for none */
    RV_MSG_LAST_BUTTON = 1364
};

/* More of RVControlMessage: what people do in the library's own dialogs. */
enum RVDialogMessage {
    /* As RV_MSG_PRINT, 1 to show how far the job is. People choose pages and copies, also the page that a preview shows, or
     * a file -> 0, also when they cancelled, or -1 when the job failed */
    RV_MSG_PRINT_DIALOG = 1366
};

#endif
