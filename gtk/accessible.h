#pragma once

#include <gtk/gtk.h>

#include "rowvane/desktop.h"

// A widget to draw a control on, which tells screen readers what it shows. For other windows it is plain.
GtkWidget* makePicture(const RVDesktopInput&, RVHandle control);
// People may have gone to another cell, or changed one.
void tellScreenReaders(GtkWidget* picture);
