#pragma once

#include <gtk/gtk.h>

#include "rowvane/rowvane.h"

class Front;

// Creates a menu bar with the actions that a report may have no buttons for: saving, printing, changing rows,
// sorting, the preview. They apply to the control with the focus.
GtkWidget* makeMenu(Front&, GtkWindow* window, RVHandle handle);
// Enables and checks the menu items for the control with the focus.
void updateMenu(GtkWidget* menuBar, const Front&, RVHandle window);
// Runs the menu item with this key. Returns false if there is none.
bool chooseByKey(GtkWindow*, GdkEventKey*);
// Copies the text of the selected cells. Returns false if no cell is selected.
bool copySelectedCells(RVHandle control);
