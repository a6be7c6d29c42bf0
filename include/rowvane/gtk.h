#ifndef ROWVANE_GTK_H
#define ROWVANE_GTK_H

/* Shows the controls of a program on the desktop, under X11 and Wayland. These functions are in a library of their own,
 * librowvane-gtk.so, which brings GTK 3 along.
 *
 *   rvGtkOpen, then make controls and give them windows with rvCreateWindow, then rvGtkRun.
 *
 * All of it belongs to one thread. Programs that use GTK themselves may run their own main loop in place of rvGtkRun. */

#include <stddef.h>

#include "rowvane/rowvane.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct RVGtkProgram {
    size_t size; /* sizeof(RVGtkProgram) */
    void *context; /* handed to the functions */
    /* People choose "Save", or close a window and want to keep the changes in it: writes those of a control back, of which
     * it gets the window. It is called for each control of the window that has changes by then. 0, or any other code to
     * leave the window open. Without this function "Save" writes the control in which people are, nobody asks them when they
     * close a window, and unsaved changes are lost. */
    int32_t (*save)(void *context, RVHandle window);
    /* 1: windows of controls have a menu with what the buttons of reports do. */
    int32_t hasMenu;
    /* People have closed a window, or the one around it. It is gone: the handle only tells which one it was. */
    void (*closed)(void *context, RVHandle window);
} RVGtkProgram;

/* From now on windows at the top level appear on the desktop, and people answer dialogs. 0, or -1 without a display.
 * `program` may be null. */
RV_API int32_t rvGtkOpen(const RVGtkProgram *program);
/* Lets people work until no control has a window any more, or rvGtkQuit was called. */
RV_API void rvGtkRun(void);
RV_API void rvGtkQuit(void);
/* Takes the windows off the desktop. The controls stay. */
RV_API void rvGtkClose(void);

#ifdef __cplusplus
}
#endif

#endif
