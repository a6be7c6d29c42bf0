#include "shown_window.h"

#include <algorithm>
#include <cmath>

#include "accessible.h"
#include "front.h"
#include "keys.h"
#include "menu.h"
#include "text.h"

ShownWindow::ShownWindow(Front& front, RVHandle handle, const RVWindowState& state)
    : front_(front),
      handle_(handle),
      kind_(state.kind),
      window_(gtk_window_new(kind_ == RV_WINDOW_POPUP ? GTK_WINDOW_POPUP : GTK_WINDOW_TOPLEVEL)),
      picture_(makePicture(handle)),
      inputMethod_(gtk_im_multicontext_new()) {
    GtkWidget* content = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    gtk_container_add(GTK_CONTAINER(window_), content);
    if (kind_ == RV_WINDOW_CONTROL && front.hasMenu())
        gtk_container_add(GTK_CONTAINER(content), makeMenu(front, window(), handle));
    gtk_box_pack_end(GTK_BOX(content), picture_, TRUE, TRUE, 0);
    gtk_widget_show(content);
    gtk_widget_set_can_focus(picture_, TRUE);
    gtk_widget_add_events(picture_, GDK_POINTER_MOTION_MASK | GDK_BUTTON_PRESS_MASK |
                                        GDK_BUTTON_RELEASE_MASK | GDK_SCROLL_MASK | GDK_SMOOTH_SCROLL_MASK |
                                        GDK_LEAVE_NOTIFY_MASK);
    gtk_widget_show(picture_);
    gtk_im_context_set_use_preedit(inputMethod_,
                                   FALSE);  // it shows in a window of its own what isn't ready yet

    const auto connect = [this](gpointer source, const char* signal, auto* handler) {
        g_signal_connect(source, signal, G_CALLBACK(handler), this);
    };
    connect(picture_, "draw", &onEvent<&ShownWindow::draw, GtkWidget, cairo_t>);
    connect(picture_, "size-allocate", &onEvent<&ShownWindow::allocate, GtkWidget, GdkRectangle>);
    connect(picture_, "motion-notify-event", &onEvent<&ShownWindow::move, GtkWidget, GdkEventMotion>);
    connect(picture_, "button-press-event", &onEvent<&ShownWindow::button, GtkWidget, GdkEventButton>);
    connect(picture_, "button-release-event", &onEvent<&ShownWindow::button, GtkWidget, GdkEventButton>);
    connect(picture_, "scroll-event", &onEvent<&ShownWindow::scroll, GtkWidget, GdkEventScroll>);
    connect(picture_, "leave-notify-event", &onEvent<&ShownWindow::leave, GtkWidget, GdkEventCrossing>);
    // GTK has no use of its own for Tab and the arrows here.
    connect(window_, "key-press-event", &onEvent<&ShownWindow::key, GtkWidget, GdkEventKey>);
    connect(window_, "key-release-event", &onEvent<&ShownWindow::key, GtkWidget, GdkEventKey>);
    connect(window_, "focus-in-event", &onEvent<&ShownWindow::focus, GtkWidget, GdkEventFocus>);
    connect(window_, "focus-out-event", &onEvent<&ShownWindow::focus, GtkWidget, GdkEventFocus>);
    connect(window_, "delete-event", &onEvent<&ShownWindow::close, GtkWidget, GdkEvent>);
    connect(inputMethod_, "commit", &onEvent<&ShownWindow::typed, GtkIMContext, const char>);

    if (kind_ == RV_WINDOW_POPUP) gtk_window_set_type_hint(window(), GDK_WINDOW_TYPE_HINT_COMBO);
    if (kind_ == RV_WINDOW_DIALOG) {
        gtk_window_set_type_hint(window(), GDK_WINDOW_TYPE_HINT_DIALOG);
        gtk_window_set_position(window(), GTK_WIN_POS_CENTER_ON_PARENT);
    }
    if (kind_ != RV_WINDOW_CONTROL) gtk_window_set_resizable(window(), FALSE);
}

ShownWindow::~ShownWindow() {
    for (gpointer source : {gpointer(window_), gpointer(picture_), gpointer(inputMethod_)})
        g_signal_handlers_disconnect_by_data(source, this);
    gtk_im_context_set_client_window(inputMethod_, nullptr);
    g_object_unref(inputMethod_);
    gtk_widget_destroy(window_);
    if (surface_) cairo_surface_destroy(surface_);
}

// --- What the library tells

void ShownWindow::update(const RVWindowState& state) {
    gtk_window_set_title(window(), toUtf8(state.title).c_str());
    owner_ = state.owner;
    if (GtkWindow* owner = front_.windowOf(owner_)) {
        gtk_window_set_transient_for(window(), owner);
        gtk_window_set_modal(window(), kind_ == RV_WINDOW_DIALOG);
    }
    const bool isOtherSize = state.width != width_ || state.height != height_;
    width_ = state.width;
    height_ = state.height;
    if (isOtherSize) {
        if (kind_ != RV_WINDOW_CONTROL)
            gtk_widget_set_size_request(picture_, width_, height_);
        else if (gtk_widget_get_visible(window_))
            gtk_window_resize(window(), std::max(width_, 1), std::max(height_, 1));
        else
            gtk_widget_set_size_request(picture_, std::max(width_, 1),
                                        std::max(height_, 1));  // until it is shown
    }
    const RVRect& anchor = state.anchor;
    anchor_ = {anchor.left, anchor.top, std::max(anchor.right - anchor.left, 1),
               std::max(anchor.bottom - anchor.top, 1)};
    if (!state.isVisible) return gtk_widget_hide(window_);
    if (gtk_widget_get_visible(window_)) return;
    gtk_widget_realize(window_);
    front_.input().setScale(gtk_widget_get_scale_factor(picture_));
    gtk_im_context_set_client_window(inputMethod_, gtk_widget_get_window(window_));
    if (kind_ == RV_WINDOW_POPUP) {
        placePopup();
        gtk_widget_show(window_);
    } else {
        gtk_widget_grab_focus(picture_);
        gtk_window_present(window());
        if (kind_ == RV_WINDOW_CONTROL) gtk_widget_set_size_request(picture_, -1, -1);
    }
    setCursor(front_.pointer());
}

// Below the part of the owner that it belongs to, or above it where the screen ends.
void ShownWindow::placePopup() {
    GtkWidget* owner = front_.pictureOf(owner_);
    if (!owner) return;
    GdkRectangle place = anchor_;
    gtk_widget_translate_coordinates(owner, gtk_widget_get_toplevel(owner), anchor_.x, anchor_.y, &place.x,
                                     &place.y);
    gdk_window_move_to_rect(gtk_widget_get_window(window_), &place, GDK_GRAVITY_SOUTH_WEST,
                            GDK_GRAVITY_NORTH_WEST,
                            static_cast<GdkAnchorHints>(GDK_ANCHOR_FLIP_Y | GDK_ANCHOR_SLIDE_X), 0, 0);
}

void ShownWindow::repaint() {
    isStale_ = true;
    if (!isPainting_) gtk_widget_queue_draw(picture_);
}

void ShownWindow::setCursor(GdkCursor* cursor) {
    if (GdkWindow* window = gtk_widget_get_window(picture_)) gdk_window_set_cursor(window, cursor);
}

// --- The picture

gboolean ShownWindow::draw(cairo_t* target) {
    const int scale = gtk_widget_get_scale_factor(picture_);
    const int width = std::max(width_ * scale, 1), height = std::max(height_ * scale, 1);
    const bool fits = surface_ && cairo_image_surface_get_width(surface_) == width &&
                      cairo_image_surface_get_height(surface_) == height;
    if (!fits) {
        if (surface_) cairo_surface_destroy(surface_);
        surface_ = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
        cairo_surface_set_device_scale(surface_, scale, scale);
    }
    if (!fits || isStale_) {
        front_.input().setScale(scale);
        const RVPixels pixels{reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(surface_)), width,
                              height, cairo_image_surface_get_stride(surface_) / 4};
        isPainting_ = true;
        isStale_ = false;
        front_.input().paint(handle_, &pixels);
        isPainting_ = false;
        if (!surface_) return TRUE;
        cairo_surface_mark_dirty(surface_);
    }
    cairo_set_source_surface(target, surface_, 0, 0);
    cairo_paint(target);
    return TRUE;
}

gboolean ShownWindow::allocate(GdkRectangle* place) {
    if (kind_ != RV_WINDOW_CONTROL || (place->width == width_ && place->height == height_)) return FALSE;
    width_ = place->width;
    height_ = place->height;
    isStale_ = true;
    front_.input().resize(handle_, width_, height_);
    return FALSE;
}

// --- Mouse

gboolean ShownWindow::move(GdkEventMotion* event) {
    const RVDesktopInput& input = front_.input();
    input.holdKeys(heldKeys(static_cast<GdkModifierType>(event->state)));
    input.moveMouse(handle_, static_cast<int>(std::floor(event->x)), static_cast<int>(std::floor(event->y)));
    return TRUE;
}

gboolean ShownWindow::button(GdkEventButton* event) {
    // A second press comes as one and again as a double click, which the library finds by itself.
    if (event->type != GDK_BUTTON_PRESS && event->type != GDK_BUTTON_RELEASE) return TRUE;
    const std::int32_t button = event->button == GDK_BUTTON_SECONDARY ? RV_BUTTON_RIGHT
                                : event->button == GDK_BUTTON_MIDDLE  ? RV_BUTTON_MIDDLE
                                                                      : RV_BUTTON_LEFT;
    if (event->button > 3) return FALSE;
    const RVDesktopInput& input = front_.input();
    input.holdKeys(heldKeys(static_cast<GdkModifierType>(event->state)));
    input.moveMouse(handle_, static_cast<int>(std::floor(event->x)), static_cast<int>(std::floor(event->y)));
    input.pressMouse(button, event->type == GDK_BUTTON_PRESS);
    return TRUE;
}

gboolean ShownWindow::scroll(GdkEventScroll* event) {
    constexpr int notch = 120;
    double lines = event->direction == GDK_SCROLL_UP ? 1 : event->direction == GDK_SCROLL_DOWN ? -1 : 0;
    if (event->direction == GDK_SCROLL_SMOOTH) lines = -event->delta_y;
    const RVDesktopInput& input = front_.input();
    input.holdKeys(heldKeys(static_cast<GdkModifierType>(event->state)));
    input.moveMouse(handle_, static_cast<int>(std::floor(event->x)), static_cast<int>(std::floor(event->y)));
    if (const int distance = static_cast<int>(std::lround(lines * notch))) input.turnWheel(distance);
    return TRUE;
}

gboolean ShownWindow::leave(GdkEventCrossing* event) {
    constexpr int outside = -1;
    if (event->mode == GDK_CROSSING_NORMAL) front_.input().moveMouse(handle_, outside, outside);
    return FALSE;
}

// --- Keys

gboolean ShownWindow::key(GdkEventKey* event) {
    const RVDesktopInput& input = front_.input();
    input.holdKeys(heldKeys(static_cast<GdkModifierType>(event->state)));
    // The keys of the menu come first, and F10 opens it.
    const auto held = static_cast<GdkModifierType>(event->state & gtk_accelerator_get_default_mod_mask());
    if (event->type == GDK_KEY_PRESS && gtk_accel_groups_activate(G_OBJECT(window_), event->keyval, held))
        return TRUE;
    if (event->keyval == GDK_KEY_F10) return FALSE;
    const bool isCopy = held == GDK_CONTROL_MASK && gdk_keyval_to_lower(event->keyval) == GDK_KEY_c;
    if (isCopy && event->type == GDK_KEY_PRESS && isProgramWindow() && copySelectedCells(handle_))
        return TRUE;
    const bool isSeparator = event->keyval == GDK_KEY_KP_Decimal || event->keyval == GDK_KEY_KP_Separator;
    if (!isSeparator && gtk_im_context_filter_keypress(inputMethod_, event)) return TRUE;
    if (const std::int32_t key = keyNumber(*event)) input.pressKey(key, event->type == GDK_KEY_PRESS);
    placeInputMethod();
    return TRUE;
}

gboolean ShownWindow::typed(const char* text) {
    front_.input().type(toUtf16(text).c_str());
    placeInputMethod();
    return TRUE;
}

void ShownWindow::placeInputMethod() {
    RVRect caret;
    if (!front_.input().caret(handle_, &caret)) return;
    GdkRectangle place{0, 0, caret.right - caret.left, caret.bottom - caret.top};
    gtk_widget_translate_coordinates(picture_, window_, caret.left, caret.top, &place.x, &place.y);
    gtk_im_context_set_cursor_location(inputMethod_, &place);
}

gboolean ShownWindow::focus(GdkEventFocus* event) {
    if (event->in)
        gtk_im_context_focus_in(inputMethod_);
    else
        gtk_im_context_focus_out(inputMethod_);
    front_.input().activate(handle_, event->in);
    return FALSE;
}

gboolean ShownWindow::close(GdkEvent*) {
    front_.close(handle_);
    return TRUE;  // the library takes it away
}
