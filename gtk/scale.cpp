#include "scale.h"

#include <algorithm>
#include <climits>
#include <cmath>

double textScale() {
    constexpr double usual = 96;
    const double resolution = gdk_screen_get_resolution(gdk_screen_get_default());
    return resolution > 0 ? resolution / usual : 1;
}

GdkRectangle screenOf(GtkWidget* window) {
    GdkDisplay* display = gtk_widget_get_display(window);
    GdkWindow* shown = gtk_widget_get_window(window);
    GdkMonitor* monitor =
        shown ? gdk_display_get_monitor_at_window(display, shown) : gdk_display_get_primary_monitor(display);
    GdkRectangle screen{0, 0, INT_MAX, INT_MAX};
    if (!monitor) monitor = gdk_display_get_monitor(display, 0);
    if (monitor) gdk_monitor_get_workarea(monitor, &screen);
    return screen;
}

int toDesktop(int length) {
    return static_cast<int>(std::ceil(length * textScale()));
}

GdkRectangle toDesktop(const RVRect& place) {
    return {toDesktop(place.left), toDesktop(place.top), std::max(toDesktop(place.right - place.left), 1),
            std::max(toDesktop(place.bottom - place.top), 1)};
}

int toLibrary(double length) {
    return static_cast<int>(std::floor(length / textScale()));
}
