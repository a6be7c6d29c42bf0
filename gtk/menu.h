#pragma once

#include <gtk/gtk.h>

#include "rowvane/rowvane.h"

class Front;

// What people can do with a report that has no buttons for it: saving, printing, rows, sorting, the preview.
GtkWidget* makeMenu(Front&, GtkWindow* window, RVHandle control);
// The text of the selected cells to the clipboard; false when none are selected.
bool copySelectedCells(RVHandle control);
