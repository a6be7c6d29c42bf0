#ifndef ROWVANE_INPUT_EVENTS_H
#define ROWVANE_INPUT_EVENTS_H

/* Messages and events of mouse, keyboard and window. */

/* Messages that tell a window what the user does. Send them with rvWinProc.
 *
 * For mouse messages, `lParam` is x + (y << 16), in pixels from the upper left corner of the window's content. */
enum RVInputMessage {
    RV_INPUT_KEY_DOWN = 0x100,        /* wParam is an RVKey, or the code of a capital letter or digit */
    RV_INPUT_KEY_UP = 0x101,          /* same wParam as RV_INPUT_KEY_DOWN */
    RV_INPUT_CHARACTER = 0x102,       /* wParam is the entered character as char16_t */
    RV_INPUT_SYSTEM_KEY_DOWN = 0x104, /* RV_INPUT_KEY_DOWN while the Alt key is held down */
    RV_INPUT_SYSTEM_KEY_UP = 0x105,
    RV_INPUT_SYSTEM_CHARACTER = 0x106,
    RV_INPUT_MOUSE_MOVE = 0x200,
    RV_INPUT_LEFT_DOWN = 0x201,
    RV_INPUT_LEFT_UP = 0x202,
    RV_INPUT_LEFT_DOUBLE_CLICK = 0x203, /* replaces the second RV_INPUT_LEFT_DOWN */
    RV_INPUT_RIGHT_DOWN = 0x204,
    RV_INPUT_RIGHT_UP = 0x205,
    RV_INPUT_RIGHT_DOUBLE_CLICK = 0x206,
    RV_INPUT_MIDDLE_DOWN = 0x207,
    RV_INPUT_MIDDLE_UP = 0x208,
    RV_INPUT_WHEEL = 0x20A /* wParam is the distance << 16: 120 for each notch upwards, -120 for each notch downwards */
};

/* Keys that don't enter a character. */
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
    RV_KEY_DECIMAL = 110, /* on the numeric keypad: enters the decimal separator of the settings */
    RV_KEY_F4 = 115
};

/* Events that a control sends to the host program when the user does something. RVEvent in rowvane/codes.h explains the
 * notation of the comments.
 *
 * Mouse events have the arguments x, y, row and object. The position is in pixels from the upper left corner of the
 * window's content. The row is 0 if the mouse isn't over a row. */
enum RVInputEvent {
    /* --- Mouse */
    RV_EVENT_DOUBLE_CLICKED = 0x500,       /* 1.15: -> 1 prevents what the double click would do */
    RV_EVENT_CLICKED = 0x501,              /* 1.16: -> 1 prevents what the click would do, such as a new current cell */
    RV_EVENT_RIGHT_DOUBLE_CLICKED = 0x502, /* 1.6 */
    RV_EVENT_MOUSE_MOVED = 0x907,          /* 1.12 */
    RV_EVENT_LEFT_BUTTON_UP = 0x909,       /* 1.14: -> 1 cancels dragging an object */
    RV_EVENT_RIGHT_BUTTON_DOWN = 0x90A,    /* 1.5 */
    RV_EVENT_RIGHT_BUTTON_UP = 0x90B,      /* 1.4 */

    /* --- Keyboard */
    RV_EVENT_KEY_PRESSED = 0x916,  /* 1.18: RVKey, sum of 1 for Shift and 2 for Control */
    RV_EVENT_ENTER = 0x904,        /* 1.7: the Enter key -> 1 ignores the key */
    RV_EVENT_EDIT_CHANGED = 0x90C, /* 1.30: row, object, text in the editor, column */
    /* Alt with a letter that the control doesn't use. RV_MSG_SYSTEM_CHARACTER returns the letter. -> 1 if the host
     * program has used it */
    RV_EVENT_SYSTEM_CHARACTER = 0x912,
    RV_EVENT_TAB_OUT = 0x900,      /* 2.27: Tab in the last cell */
    RV_EVENT_BACK_TAB_OUT = 0x901, /* 1.31: Shift+Tab in the first cell */
    RV_EVENT_UP_OUT = 0x902,       /* 2.26: the Up key in the first row */
    RV_EVENT_DOWN_OUT = 0x903,     /* 2.28: the Down key in the last row */

    /* --- Lists and buttons */
    /* The user has selected another row of a drop-down report. The report in the list sends this event, see
     * rvFindChildInstance. */
    RV_EVENT_ROW_REACHED = 0x801,
    RV_EVENT_DROP_DOWN = 0x917,       /* 1.24: a drop-down list is about to open -> 1 keeps it closed */
    RV_EVENT_BUTTON_CLICKING = 0x933, /* row, object (null for a menu entry), RVAction -> 1 refuses the action */
    RV_EVENT_BUTTON_CLICKED = 0x934,  /* row, result of rvRunAction, object */

    /* --- Window */
    RV_EVENT_SCROLLED_ACROSS = 0x90D, /* 1.22: position in the units of the definition, pane: 1 for the left one or the
                                         only one, 2 for the right one */
    RV_EVENT_SCROLLED_DOWN = 0x90E,   /* 2.23: position in the units of the definition */
    RV_EVENT_MARGINS_CHANGED = 0x919, /* 1.10: the user has moved a margin in the print preview */
    RV_EVENT_OBJECT_PLACED = 0x935,   /* the user has moved or resized an object */
    RV_EVENT_COLUMN_RESIZED = 0x936,  /* the user has changed the width of a column */
    RV_EVENT_HIT_TEST = 0x920, /* asks for the part of the window under the mouse -> its code, or 0 for the default */
    /* The right or left mouse button was pressed on the frame of the window, or the frame was double-clicked. -> 1
     * prevents what this would do */
    RV_EVENT_FRAME_RIGHT_DOWN = 0x921,
    RV_EVENT_FRAME_LEFT_DOWN = 0x923,
    RV_EVENT_FRAME_DOUBLE_CLICKED = 0x924,

    /* --- Documents in the control, see rowvane/documents.h */
    RV_EVENT_DOCUMENT_ACTIVATING = 0x930, /* a document is about to be opened for editing */
    RV_EVENT_DOCUMENT_ACTIVE = 0x926,     /* the document is open */
    RV_EVENT_DOCUMENT_EDITED = 0x927,     /* its server shows its own menus and toolbars */
    RV_EVENT_DOCUMENT_SHOWN = 0x928,
    RV_EVENT_DOCUMENT_RESIZED = 0x929,
    RV_EVENT_WINDOW_DEACTIVATED = 0x931, /* the window was deactivated while a document is open */
    RV_EVENT_WINDOW_ACTIVATED = 0x932
};

/* Messages for rvSendMessage that need a window. RVControlMessage explains the notation of the comments. */
enum RVWindowMessage {
    RV_MSG_HIDE_LIST = 1346,        /* closes the drop-down list of the current cell -> 0 */
    RV_MSG_SYSTEM_CHARACTER = 1347, /* -> the letter of the current RV_EVENT_SYSTEM_CHARACTER, or 0 */
    RV_MSG_ACCESS_KEY = 1349,       /* letter: does the same as Alt with this letter -> 1 if an object uses it, or 0 */
    RV_MSG_EDITOR = 1353,           /* -> the window of the editor over the current cell, or 0 */
    /* command -> 0 or a negative number. For test tools: executes the command that the file "hlqarvi.ini" describes,
     * and writes the result to the file that it names. */
    RV_MSG_TEST_AUTOMATION = 1362,
    /* length, char16_t *name -> the row of the button that was pressed last, or 0. `name` receives the name of the
     * button. */
    RV_MSG_LAST_BUTTON = 1364
};

/* Messages for rvSendMessage that show a dialog. */
enum RVDialogMessage {
    /* showProgress -> rvPrint. The user chooses pages, copies, and a printer or file first. The result is also 0 if the
     * user cancels. */
    RV_MSG_PRINT_DIALOG = 1366
};

#endif
