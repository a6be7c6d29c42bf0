#pragma once

#include <gtk/gtk.h>

#include "rowvane/rowvane.h"

// Returns the number of GTK pixels in a pixel of the library. It is larger than 1 if the user has chosen
// larger text for the desktop.
double textScale();

// Returns the usable area of the screen on which the window is or will be shown.
GdkRectangle screenOf(GtkWidget* window);

int toDesktop(int length);
GdkRectangle toDesktop(const RVRect&);
int toLibrary(double length);
