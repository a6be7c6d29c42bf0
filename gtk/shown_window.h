#pragma once

#include <gtk/gtk.h>

#include <cstdint>
#include <memory>

#include "rowvane/desktop.h"

class Front;

// One of the library's windows on the desktop: shows its picture and tells what people do there.
class ShownWindow : public std::enable_shared_from_this<ShownWindow> {
 public:
    ShownWindow(Front&, RVHandle window, const RVWindowState&);
    ~ShownWindow();
    ShownWindow(const ShownWindow&) = delete;
    ShownWindow& operator=(const ShownWindow&) = delete;

    void update(const RVWindowState&);
    void repaint();
    void setCursor(GdkCursor*);
    // Null for the owner of none.
    RVHandle popupOwner() const { return kind_ == RV_WINDOW_POPUP ? owner_ : nullptr; }
    void placePopup();

    bool isProgramWindow() const { return kind_ == RV_WINDOW_CONTROL; }
    GtkWindow* window() const { return GTK_WINDOW(window_); }
    GtkWidget* picture() const { return picture_; }

 private:
    // Handlers of GTK's signals. The library may end this window inside any call, and the program all of
    // them, so they stay until the handlers return.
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
    // Letters with Alt belong to the report before they belong to the menu.
    bool pressAccessKey(const GdkEventKey&) const;
    // GTK can't lose a window while it finds places in it or paints it.
    void outliveEvent();
    void requestSize() const;
    double scale() const;
    // Where the mouse is, before what it does there.
    template <typename Event>
    void pointAt(const Event&) const;
    void placeInputMethod();

    Front& front_;
    const RVHandle handle_;
    const std::int32_t kind_;
    GtkWidget *window_, *picture_;
    GtkWidget* menu_ = nullptr;  // if it has one
    RVHandle owner_ = nullptr;
    GtkIMContext* inputMethod_;
    cairo_surface_t* surface_ = nullptr;
    GdkRectangle anchor_{};
    int width_ = 0, height_ = 0;  // in pixels of the library
    gulong resolutionSignal_ = 0;
    bool isStale_ = true, isPainting_ = false, isOpening_ = false;
};
