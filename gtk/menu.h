#pragma once

#include <gtk/gtk.h>

#include "rowvane/rowvane.h"

class Front;

// What people can do with a report that has no buttons for it: saving, printing, rows, sorting, the preview.
// It is about the control in which people work.
GtkWidget* makeMenu(Front&, GtkWindow* window, RVHandle handle);
// Shows what can be chosen there now, and what is on.
void followCurrentControl(GtkWidget* menuBar, const Front&, RVHandle window);
// False for keys that aren't the menu's.
bool chooseByKey(GtkWindow*, GdkEventKey*);
// The text of the selected cells to the clipboard; false when none are selected.
bool copySelectedCells(RVHandle control);
