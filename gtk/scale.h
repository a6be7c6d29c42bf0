#pragma once

#include <gtk/gtk.h>

#include "rowvane/rowvane.h"

// Who sets larger texts for the desktop gets larger reports: a pixel of the library then takes more than one
// of GTK's.
double textScale();

// What a window can take of the screen on which it stands, or will.
GdkRectangle screenOf(GtkWidget* window);

int toDesktop(int length);
GdkRectangle toDesktop(const RVRect&);
int toLibrary(double length);
