#pragma once

#include <gtk/gtk.h>

#include "rowvane/desktop.h"

// Creates the widget on which a control is drawn. It also tells screen readers what the control shows.
// `control` can be any window of the library.
GtkWidget* makePicture(const RVDesktopInput&, RVHandle control);
// Notifies screen readers if the focus has moved to another cell, or if the state of the cell has changed.
void notifyScreenReaders(GtkWidget* picture);
// Makes screen readers read a message that isn't in the current cell.
void announce(GtkWidget* picture, const char16_t* text);
