#ifndef ROWVANE_DESKTOP_H
#define ROWVANE_DESKTOP_H

/* For programs that show controls through a toolkit of their own, or through none. Those that use GTK need only
 * rowvane/gtk.h, which does all this for them.
 *
 * The library keeps its windows to itself: it paints them and knows where the keys go. A program shows those at the top
 * level, as an RVDesktop tells it, and says with an RVDesktopInput what people do. Both sides belong to the thread that
 * called rvSetDesktop. Any call may end windows and controls. */

#include <stddef.h>

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

enum RVWindowKind {
    RV_WINDOW_CONTROL = 0, /* also that of a graph */
    RV_WINDOW_DIALOG = 1,
    RV_WINDOW_POPUP = 2 /* opens for a moment beside a part of its owner, without a frame and without taking the keys */
};

typedef struct RVWindowState {
    int32_t kind;      /* an RVWindowKind */
    int32_t isVisible; /* 1 or 0 */
    RVHandle owner;    /* the window at the top level that it belongs to, or null */
    int32_t width, height;
    RVRect anchor; /* of a popup: the part of its owner beside which it opens */
    const char16_t *title;
    int32_t hasKeys; /* 1: people are to work in it now */
} RVWindowState;

/* The shapes of the mouse, as RVDesktop has them. */
enum RVPointerShape {
    RV_POINTER_ARROW = 32512,
    RV_POINTER_TEXT = 32513,
    RV_POINTER_WAIT = 32514,
    RV_POINTER_CROSS = 32515,
    RV_POINTER_UP_ARROW = 32516,
    RV_POINTER_SIZE_FALLING = 32642, /* from the upper left to the lower right */
    RV_POINTER_SIZE_RISING = 32643,
    RV_POINTER_SIZE_ACROSS = 32644,
    RV_POINTER_SIZE_DOWN = 32645,
    RV_POINTER_MOVE = 32646,
    RV_POINTER_NO = 32648,
    RV_POINTER_HAND = 32649,
    RV_POINTER_COLUMN_EDGE = 3,
    RV_POINTER_ROW_EDGE = 5
};

/* The buttons of a message: 0 OK, 1 OK and Cancel, 2 Abort, Retry and Ignore, 3 Yes, No and Cancel, 4 Yes and No, 5 Retry
 * and Cancel. */
typedef struct RVMessageQuestion {
    RVHandle owner; /* or null, also below */
    const char16_t *title, *text;
    int32_t buttons;
    int32_t sign; /* 0 none, 1 error, 2 question, 3 warning, 4 information */
} RVMessageQuestion;
enum RVMessageAnswer {
    RV_ANSWER_OK = 1,
    RV_ANSWER_CANCEL = 2,
    RV_ANSWER_ABORT = 3,
    RV_ANSWER_RETRY = 4,
    RV_ANSWER_IGNORE = 5,
    RV_ANSWER_YES = 6,
    RV_ANSWER_NO = 7
};

typedef struct RVFileEncoding {
    const char16_t *name;
    int32_t code;
} RVFileEncoding;
typedef struct RVFileType {
    const char16_t *name, *pattern; /* "*.txt" */
    /* How its texts can be stored, and the code that is chosen at first; without any there is nothing to choose. */
    const RVFileEncoding *encodings;
    int32_t encodingCount, encoding;
} RVFileType;
typedef struct RVFileQuestion {
    RVHandle owner;
    const char16_t *title, *path, *folder;
    const char16_t *ending; /* that a name without one gets; none: that of the chosen type */
    int32_t saves;          /* 1: a new file, or one that may be written over; 0: one that is there */
    const RVFileType *types;
    int32_t typeCount;
    /* The answer: the path is good until the next question. */
    int32_t type, encoding;
    int32_t headings; /* a box "Headers": 1 checked, 0 not; -1 for no box */
} RVFileQuestion;

typedef struct RVMenuEntry {
    const char16_t *text; /* "&Copy": the letter behind the sign chooses it */
    int32_t isPossible;
} RVMenuEntry;
typedef struct RVMenuQuestion {
    RVHandle owner;
    const RVMenuEntry *entries;
    int32_t count;
} RVMenuQuestion;

typedef struct RVDateQuestion {
    RVHandle owner;
    RVRect field; /* in the owner; the calendar opens below it */
    int32_t alignRight;
    uint32_t textColor, titleTextColor, otherMonthColor, color, titleColor; /* 0x00bbggrr */
    RVDateTime day;                                                         /* also the answer */
} RVDateQuestion;

/* A paper as it lies in the tray, and the border on which the printer can't draw; 0.01 mm. */
typedef struct RVPaper {
    int32_t width, height;
    int32_t left, top, right, bottom;
} RVPaper;

/* What people may change before a report is printed. Codes are those of the properties rowvane.print.*. */
typedef struct RVPrintQuestion {
    RVHandle owner;
    const char16_t *printer; /* the answer is good until the next question */
    int32_t range;           /* 0 as it was, 1 all pages, 2 those of the next text */
    const char16_t *pages;   /* "2,5,8-10"; the answer is good until the next question */
    int32_t pageCount;       /* 0 when nobody knows */
    int32_t copies, collate;
    int32_t orientation, color, duplex, paperSize, paperSource, scale, quality;
    int32_t currentPage; /* the one that people look at; 0 when they see rows instead */
    RVPaper paper;       /* on which the report stands as things are, also when paperSize is 0 */
} RVPrintQuestion;

typedef struct RVAccessibleEvent {
    uint32_t event; /* 0x8000 made, 0x8001 gone, 0x8005 has the keys, 0x800A another state */
    RVHandle window;
    int32_t object, child;
} RVAccessibleEvent;

/* What the library asks of a desktop. Functions may be missing: then the library does without, and questions are answered
 * so that nothing changes. Controls may be changed and ended in all of them but one: the pointer changes in the middle of
 * work, and until pointerChanged returns controls can be asked and ended, but not changed. What needs no answer is told
 * when the library's work is done, or before people are let in or asked. */
typedef struct RVDesktop {
    size_t size; /* sizeof(RVDesktop) */
    void *context; /* handed to every function */

    /* A window appeared or changed; the state is null when it is gone. */
    void (*windowChanged)(void *context, RVHandle window, const RVWindowState *state);
    /* It looks different now. */
    void (*painted)(void *context, RVHandle window);
    /* There is work: call `work` soon, though not in here. */
    void (*workWaits)(void *context);
    /* In the middle of long work, such as a retrieve: tell what people have done meanwhile. */
    void (*letPeopleIn)(void *context);
    /* An RVPointerShape, or a file with a picture. */
    void (*pointerChanged)(void *context, int32_t shape, const char16_t *file);
    /* One of the two was copied. */
    void (*copied)(void *context, const char16_t *text, const RVPixels *picture);
    void (*beep)(void *context);
    void (*accessible)(void *context, const RVAccessibleEvent *event);

    /* Returns when `isOpen` answers 0 for the dialog, which is a window like others. */
    void (*runDialog)(void *context, RVHandle dialog);
    /* An RVMessageAnswer. */
    int32_t (*showMessage)(void *context, const RVMessageQuestion *question);
    /* These fill the answer in: 1, or 0 when people cancelled. */
    int32_t (*chooseFile)(void *context, RVFileQuestion *question);
    int32_t (*chooseDate)(void *context, RVDateQuestion *question);
    int32_t (*setUpPrint)(void *context, RVPrintQuestion *question);
    /* The name of another printer, good until the next question, or null. */
    const char16_t *(*choosePrinter)(void *context, RVHandle owner, const char16_t *current);
    /* Printers of the desktop, beside those of the settings: 1 when there is one of this name, and 1 when it took a PDF.
     * Each job asks anew: a printer may have been off. */
    int32_t (*hasPrinter)(void *context, const char16_t *name);
    int32_t (*printFile)(void *context, const char16_t *printer, const char *path, const char16_t *title);
    /* Opens a file of help; the topic may be null. */
    void (*help)(void *context, const char16_t *file, const char16_t *topic);
    /* A menu where the mouse is: the number of the entry that people chose, from 1, or 0. */
    int32_t (*chooseFromMenu)(void *context, const RVMenuQuestion *question);
    /* People press a button that retrieves the rows of a control again: 0 when they keep what they changed in them. Without
     * this function it is lost. */
    int32_t (*mayReload)(void *context, RVHandle control);
    /* Fills in the border of a paper that a printer of the desktop takes: 1, or 0 when nobody knows it. */
    int32_t (*paperBorder)(void *context, const char16_t *printer, RVPaper *paper);
    /* In place of printFile for programs that tell the printer its paper: 1 when it has the job. */
    int32_t (*printOnPaper)(void *context, const char16_t *printer, const char *path, const char16_t *title,
                            const RVPaper *paper);
} RVDesktop;

enum RVMouseButton { RV_BUTTON_LEFT = 0, RV_BUTTON_RIGHT = 1, RV_BUTTON_MIDDLE = 2 };
enum RVHeldKeys { RV_HELD_SHIFT = 1, RV_HELD_CONTROL = 2, RV_HELD_ALT = 4 };

/* A control in a window. */
typedef struct RVShownControl {
    RVHandle window;      /* its own */
    RVHandle rowsOwner;   /* that of the control whose rows it shows, usually the same; null when it has none */
    int32_t isCurrent;    /* 1: people work in it, or did last while a menu or another window has the keys */
    int32_t isRetrieving; /* 1: rows are on their way to it */
    int32_t isTyping;     /* 1: people are typing a text that isn't in its row yet */
    RVRect place;         /* of its inside in the window */
} RVShownControl;

/* What a desktop tells the library. Places count from the upper left corner of a window, in the library's pixels. */
typedef struct RVDesktopInput {
    size_t size;
    /* Does what waits. Answers after how many milliseconds there is more, -1 when something else has to happen first. */
    int32_t (*work)(void);
    /* How many pixels of the desktop one of the library's takes on each side: 2 on fine screens. */
    void (*setScale)(double scale);
    /* Fills pixels, width times scale by height times scale, with what a window shows: 1, or 0 when it is gone. */
    int32_t (*paint)(RVHandle window, const RVPixels *pixels);

    void (*resize)(RVHandle window, int32_t width, int32_t height);
    /* Where a popup opened, from the corner of its owner. */
    void (*movePopup)(RVHandle window, int32_t x, int32_t y);
    /* People work in this window now (1), or in another program or window (0). */
    void (*activate)(RVHandle window, int32_t active);
    /* They want to close it. 1 when that is up to the program, as with a control that doesn't print; 0 when the library has
     * answered: a dialog is cancelled. */
    int32_t (*close)(RVHandle window);
    int32_t (*isOpen)(RVHandle dialog);

    /* Before each of the following: an RVHeldKeys sum. */
    void (*holdKeys)(int32_t keys);
    void (*moveMouse)(RVHandle window, int32_t x, int32_t y);
    void (*pressMouse)(int32_t button, int32_t down);
    /* 120 for each notch upwards. */
    void (*turnWheel)(int32_t distance);
    /* Keys that type nothing, as RVKey, and letters with control or alt. */
    void (*pressKey)(int32_t key, int32_t down);
    /* What was typed, also by an input method. 0 for a letter with alt that is no access key: it is for menus. */
    int32_t (*type)(const char16_t *text);
    /* Where the next character goes in a window: 1, or 0 when nobody types there. */
    int32_t (*caret)(RVHandle window, RVRect *place);

    /* Another program copied a text or a picture; none of both: it can't be pasted. */
    void (*setClipboard)(const char16_t *text, const RVPixels *picture);

    /* Fills in the controls that a window holds, the outermost first, as many as there is room for, and answers how many
     * there are. One of them is the current one. */
    int32_t (*controls)(RVHandle window, RVShownControl *controls, int32_t room);
    /* 120 for each notch to the right, also of a touchpad. */
    void (*turnWheelAcross)(int32_t distance);
    /* People choose in a menu what buttons do, too: 1 when the program lets them, which hears RV_EVENT_BUTTON_CLICKING.
     * Who would delete a record that is out of sight only sees it, and the answer is 0. */
    int32_t (*mayRunAction)(RVHandle control, int32_t action);
    /* Before what people do with mouse and keys, like holdKeys: when they did it, in milliseconds from any start. It may
     * have waited for the program. Without this it counts as done when the library hears of it. */
    void (*setTime)(uint32_t time);
} RVDesktopInput;

/* The windows of this thread are shown there from now on; null ends that. The functions are copied. */
RV_API const RVDesktopInput *rvSetDesktop(const RVDesktop *desktop);

#ifdef __cplusplus
}
#endif

#endif
