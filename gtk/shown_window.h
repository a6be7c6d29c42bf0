#pragma once

#include <gtk/gtk.h>

#include <cstdint>
#include <memory>

#include "rowvane/desktop.h"

class Front;

// A window of the library on the desktop. It shows the picture of the window, and passes on the input of the
// user.
class ShownWindow : public std::enable_shared_from_this<ShownWindow> {
 public:
    ShownWindow(Front&, RVHandle window, const RVWindowState&);
    ~ShownWindow();
    ShownWindow(const ShownWindow&) = delete;
    ShownWindow& operator=(const ShownWindow&) = delete;

    void update(const RVWindowState&);
    void repaint();
    void setCursor(GdkCursor*);
    // Returns null if the window isn't a popup.
    RVHandle popupOwner() const { return kind_ == RV_WINDOW_POPUP ? owner_ : nullptr; }
    void placePopup();

    bool isProgramWindow() const { return kind_ == RV_WINDOW_CONTROL; }
    GtkWindow* window() const { return GTK_WINDOW(window_); }
    GtkWidget* picture() const { return picture_; }

 private:
    // Handles a signal of GTK. Each call into the library can destroy this window, and event handlers can
    // close all of them. So the objects are kept until the handler returns.
    template <auto handler, typename Widget, typename Event>
    static gboolean onEvent(Widget*, Event* event, gpointer self) {
        const auto front = static_cast<ShownWindow*>(self)->keepFront();
        const auto window = static_cast<ShownWindow*>(self)->shared_from_this();
        return (window.get()->*handler)(event);
    }

    std::shared_ptr<Front> keepFront() const;

    gboolean draw(cairo_t*);
    gboolean allocate(GdkRectangle*);
    gboolean move(GdkEventMotion*);
    gboolean button(GdkEventButton*);
    gboolean scroll(GdkEventScroll*);
    gboolean leave(GdkEventCrossing*);
    gboolean key(GdkEventKey*);
    gboolean focus(GdkEventFocus*);
    gboolean configure(GdkEventConfigure*);
    gboolean close(GdkEvent*);
    gboolean openMenu(GdkEventButton*);
    gboolean typed(const char* text);
    // Sends a letter with Alt to the report. Returns false if the report doesn't use it; then the menu gets
    // it.
    bool pressAccessKey(const GdkEventKey&) const;
    // Keeps a destroyed window until the main loop continues. GTK can't lose a widget while it lays it out or
    // paints it.
    void outliveEvent();
    void requestSize() const;
    double scale() const;
    // Sends the mouse position, which must precede all other mouse events.
    template <typename Event>
    void pointAt(const Event&) const;
    void placeInputMethod();

    Front& front_;
    const RVHandle handle_;
    const std::int32_t kind_;
    GtkWidget *window_, *picture_;
    GtkWidget* menu_ = nullptr;  // null if the window has no menu
    RVHandle owner_ = nullptr;
    GtkIMContext* inputMethod_;
    cairo_surface_t* surface_ = nullptr;
    GdkRectangle anchor_{};
    int width_ = 0, height_ = 0;  // in pixels of the library
    gulong resolutionSignal_ = 0;
    bool isStale_ = true, isPainting_ = false, isOpening_ = false;
};
