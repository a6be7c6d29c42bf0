#include "shown_window.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "accessible.h"
#include "front.h"
#include "keys.h"
#include "menu.h"
#include "scale.h"
#include "text.h"

ShownWindow::ShownWindow(Front& front, RVHandle handle, const RVWindowState& state)
    : front_(front),
      handle_(handle),
      kind_(state.kind),
      window_(gtk_window_new(kind_ == RV_WINDOW_POPUP ? GTK_WINDOW_POPUP : GTK_WINDOW_TOPLEVEL)),
      picture_(makePicture(front.input(), handle)),
      inputMethod_(gtk_im_multicontext_new()) {
    GtkWidget* content = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    gtk_container_add(GTK_CONTAINER(window_), content);
    if (kind_ == RV_WINDOW_CONTROL && front.hasMenu()) {
        menu_ = makeMenu(front, window(), handle);
        gtk_container_add(GTK_CONTAINER(content), menu_);
    }
    gtk_box_pack_end(GTK_BOX(content), picture_, TRUE, TRUE, 0);
    gtk_widget_show(content);
    gtk_widget_set_can_focus(picture_, TRUE);
    gtk_widget_add_events(picture_, GDK_POINTER_MOTION_MASK | GDK_BUTTON_PRESS_MASK |
                                        GDK_BUTTON_RELEASE_MASK | GDK_SCROLL_MASK | GDK_SMOOTH_SCROLL_MASK |
                                        GDK_LEAVE_NOTIFY_MASK);
    gtk_widget_show(picture_);
    // The input method shows unfinished characters in a window of its own.
    gtk_im_context_set_use_preedit(inputMethod_, FALSE);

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
    // Receive all keys first, because GTK would use Tab and the arrow keys to move the focus.
    connect(window_, "key-press-event", &onEvent<&ShownWindow::key, GtkWidget, GdkEventKey>);
    connect(window_, "key-release-event", &onEvent<&ShownWindow::key, GtkWidget, GdkEventKey>);
    connect(window_, "focus-in-event", &onEvent<&ShownWindow::focus, GtkWidget, GdkEventFocus>);
    connect(window_, "focus-out-event", &onEvent<&ShownWindow::focus, GtkWidget, GdkEventFocus>);
    connect(window_, "configure-event", &onEvent<&ShownWindow::configure, GtkWidget, GdkEventConfigure>);
    connect(window_, "delete-event", &onEvent<&ShownWindow::close, GtkWidget, GdkEvent>);
    if (menu_)
        connect(menu_, "button-press-event", &onEvent<&ShownWindow::openMenu, GtkWidget, GdkEventButton>);
    connect(inputMethod_, "commit", &onEvent<&ShownWindow::typed, GtkIMContext, const char>);

    resolutionSignal_ =
        g_signal_connect_swapped(gdk_screen_get_default(), "notify::resolution",
                                 G_CALLBACK(+[](ShownWindow* self) { self->requestSize(); }), this);

    if (kind_ == RV_WINDOW_POPUP) {
        gtk_window_set_type_hint(window(), GDK_WINDOW_TYPE_HINT_COMBO);
        // Use a separate group, because a dialog blocks the mouse for all other windows of its group.
        GtkWindowGroup* own = gtk_window_group_new();
        gtk_window_group_add_window(own, window());
        g_object_unref(own);
    }
    if (kind_ == RV_WINDOW_DIALOG) {
        gtk_window_set_type_hint(window(), GDK_WINDOW_TYPE_HINT_DIALOG);
        gtk_window_set_position(window(), GTK_WIN_POS_CENTER_ON_PARENT);
    }
    if (kind_ != RV_WINDOW_CONTROL) gtk_window_set_resizable(window(), FALSE);
}

ShownWindow::~ShownWindow() {
    g_signal_handler_disconnect(gdk_screen_get_default(), resolutionSignal_);
    for (gpointer source : {gpointer(window_), gpointer(picture_), gpointer(inputMethod_)})
        g_signal_handlers_disconnect_by_data(source, this);
    gtk_im_context_set_client_window(inputMethod_, nullptr);
    g_object_unref(inputMethod_);
    if (menu_) gtk_menu_shell_deactivate(GTK_MENU_SHELL(menu_));  // it may be open
    gtk_widget_destroy(window_);
    if (surface_) cairo_surface_destroy(surface_);
}

std::shared_ptr<Front> ShownWindow::keepFront() const {
    return front_.shared_from_this();
}

// --- Changes by the library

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
    if (isOtherSize) requestSize();
    anchor_ = toDesktop(state.anchor);
    if (!state.isVisible) return gtk_widget_hide(window_);
    if (gtk_widget_get_visible(window_)) {
        if (state.hasKeys && !gtk_window_is_active(window())) gtk_window_present(window());
        return;
    }
    // GTK resizes the window meanwhile, which calls this function again.
    if (std::exchange(isOpening_, true)) return;
    gtk_widget_realize(window_);
    front_.input().setScale(scale());
    gtk_im_context_set_client_window(inputMethod_, gtk_widget_get_window(window_));
    if (kind_ == RV_WINDOW_POPUP) {
        placePopup();
        gtk_widget_show(window_);
    } else {
        gtk_widget_grab_focus(picture_);
        gtk_window_present(window());
        if (kind_ == RV_WINDOW_CONTROL) gtk_widget_set_size_request(picture_, -1, -1);
    }
    isOpening_ = false;
    setCursor(front_.pointer());
}

void ShownWindow::requestSize() const {
    const int width = std::max(toDesktop(width_), 1), height = std::max(toDesktop(height_), 1);
    if (kind_ != RV_WINDOW_CONTROL) return gtk_widget_set_size_request(picture_, width, height);
    if (!gtk_widget_get_visible(window_)) {  // the initial size, if the screen is large enough
        constexpr int titleAndMenu = 80;
        const GdkRectangle screen = screenOf(window_);
        const int widest = toLibrary(screen.width),
                  highest = std::max(toLibrary(screen.height - titleAndMenu), 1);
        if (width_ > widest || height_ > highest)
            return front_.input().resize(handle_, std::min(width_, widest), std::min(height_, highest));
        return gtk_widget_set_size_request(picture_, width, height);
    }
    int all = 0;
    gtk_window_get_size(window(), nullptr, &all);
    gtk_window_resize(window(), width, height + all - gtk_widget_get_allocated_height(picture_));
}

double ShownWindow::scale() const {
    return gtk_widget_get_scale_factor(picture_) * textScale();
}

// Places the window below its anchor in the owner, or above it if there isn't enough room.
void ShownWindow::placePopup() {
    GtkWidget* owner = front_.pictureOf(owner_);
    if (!owner) return;
    GdkRectangle place = anchor_;
    GtkWidget* around = gtk_widget_get_toplevel(owner);
    gtk_widget_translate_coordinates(owner, around, anchor_.x, anchor_.y, &place.x, &place.y);
    // Limit the size of a list to the room on the screen.
    const GdkRectangle screen = screenOf(owner);
    int top = 0;
    gdk_window_get_origin(gtk_widget_get_window(around), nullptr, &top);
    const int above = top + place.y - screen.y, below = screen.height - above - place.height;
    const int widest = toLibrary(screen.width), highest = std::max(toLibrary(std::max(above, below)), 1);
    if (width_ > widest || height_ > highest)
        front_.input().resize(handle_, std::min(width_, widest), std::min(height_, highest));
    GdkWindow* popup = gtk_widget_get_window(window_);
    gdk_window_resize(popup, toDesktop(width_), toDesktop(height_));  // GTK does this too late
    gdk_window_move_to_rect(popup, &place, GDK_GRAVITY_SOUTH_WEST, GDK_GRAVITY_NORTH_WEST,
                            static_cast<GdkAnchorHints>(GDK_ANCHOR_FLIP_Y | GDK_ANCHOR_SLIDE_X), 0, 0);
}

// Moves open popups with their window.
gboolean ShownWindow::configure(GdkEventConfigure*) {
    front_.placePopups(handle_);
    return FALSE;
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
    const int factor = gtk_widget_get_scale_factor(picture_);
    const auto fine = [this](int length) {
        return std::max(static_cast<int>(std::ceil(length * scale())), 1);
    };
    const int width = fine(width_), height = fine(height_);
    const bool fits = surface_ && cairo_image_surface_get_width(surface_) == width &&
                      cairo_image_surface_get_height(surface_) == height;
    if (!fits) {
        if (surface_) cairo_surface_destroy(surface_);
        surface_ = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
        cairo_surface_set_device_scale(surface_, factor, factor);
    }
    if (!fits || isStale_) {
        front_.input().setScale(scale());
        const RVPixels pixels{reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(surface_)), width,
                              height, cairo_image_surface_get_stride(surface_) / 4};
        isPainting_ = true;
        isStale_ = false;
        front_.input().paint(handle_, &pixels);
        isPainting_ = false;
        outliveEvent();
        if (!surface_) return TRUE;
        cairo_surface_mark_dirty(surface_);
    }
    cairo_set_source_surface(target, surface_, 0, 0);
    // Covers the last fraction of a pixel.
    cairo_pattern_set_extend(cairo_get_source(target), CAIRO_EXTEND_PAD);
    cairo_paint(target);
    return TRUE;
}

gboolean ShownWindow::allocate(GdkRectangle* place) {
    const int width = toLibrary(place->width), height = toLibrary(place->height);
    if (kind_ != RV_WINDOW_CONTROL || (width == width_ && height == height_)) return FALSE;
    width_ = width;
    height_ = height;
    isStale_ = true;
    front_.input().resize(handle_, width_, height_);
    outliveEvent();
    return FALSE;
}

void ShownWindow::outliveEvent() {
    if (front_.windowOf(handle_)) return;
    using Kept = std::shared_ptr<ShownWindow>;
    const auto release = +[](gpointer kept) { delete static_cast<Kept*>(kept); };
    const auto wait = +[](gpointer) -> gboolean { return G_SOURCE_REMOVE; };
    g_idle_add_full(G_PRIORITY_HIGH_IDLE, wait, new Kept(shared_from_this()), release);
}

// --- Mouse

template <typename Event>
void ShownWindow::pointAt(const Event& event) const {
    front_.input().setTime(event.time);
    front_.input().holdKeys(heldKeys(static_cast<GdkModifierType>(event.state)));
    front_.input().moveMouse(handle_, toLibrary(event.x), toLibrary(event.y));
}

gboolean ShownWindow::move(GdkEventMotion* event) {
    pointAt(*event);
    return TRUE;
}

gboolean ShownWindow::button(GdkEventButton* event) {
    // GTK reports a double click as an extra event. The library detects double clicks itself.
    if (event->type != GDK_BUTTON_PRESS && event->type != GDK_BUTTON_RELEASE) return TRUE;
    const std::int32_t button = event->button == GDK_BUTTON_SECONDARY ? RV_BUTTON_RIGHT
                                : event->button == GDK_BUTTON_MIDDLE  ? RV_BUTTON_MIDDLE
                                                                      : RV_BUTTON_LEFT;
    if (event->button > 3) return FALSE;
    pointAt(*event);
    // Discard an unfinished character, such as an accent: it must not be combined with a letter in another
    // cell.
    if (event->type == GDK_BUTTON_PRESS) gtk_im_context_reset(inputMethod_);
    front_.input().pressMouse(button, event->type == GDK_BUTTON_PRESS);
    return TRUE;
}

gboolean ShownWindow::scroll(GdkEventScroll* event) {
    constexpr int notch = 120;
    double up = event->direction == GDK_SCROLL_UP ? 1 : event->direction == GDK_SCROLL_DOWN ? -1 : 0;
    double right = event->direction == GDK_SCROLL_RIGHT ? 1 : event->direction == GDK_SCROLL_LEFT ? -1 : 0;
    if (event->direction == GDK_SCROLL_SMOOTH) {
        up = -event->delta_y;
        right = event->delta_x;
    }
    pointAt(*event);
    if (const int distance = static_cast<int>(std::lround(up * notch))) front_.input().turnWheel(distance);
    if (const int distance = static_cast<int>(std::lround(right * notch)))
        front_.input().turnWheelAcross(distance);
    return TRUE;
}

gboolean ShownWindow::leave(GdkEventCrossing* event) {
    constexpr int outside = -1;
    if (event->mode == GDK_CROSSING_NORMAL) front_.input().moveMouse(handle_, outside, outside);
    return FALSE;
}

// --- Keys

gboolean ShownWindow::openMenu(GdkEventButton*) {
    updateMenu(menu_, front_, handle_);
    return FALSE;
}

bool ShownWindow::pressAccessKey(const GdkEventKey& event) const {
    const auto held = event.state & gtk_accelerator_get_default_mod_mask();
    if (event.type != GDK_KEY_PRESS || (held & ~GDK_SHIFT_MASK) != GDK_MOD1_MASK) return false;
    // Try the letter on the key, then the one in a Latin keyboard layout.
    const gunichar printed = gdk_keyval_to_unicode(event.keyval);
    const auto latin = static_cast<gunichar>(keyNumber(event));
    for (const gunichar letter : {printed, latin}) {
        if (letter == 0 || letter > 0xFFFF || !g_unichar_isalnum(letter)) continue;
        const char16_t text[] = {static_cast<char16_t>(letter), 0};
        if (front_.input().type(text)) return true;
        // Another control in the window may have the button, such as a toolbar.
        for (const RVShownControl& control : front_.controlsIn(handle_))
            if (!control.isCurrent && rvSendMessage(control.window, RV_MSG_ACCESS_KEY, letter, 0) == 1)
                return true;
    }
    return false;
}

gboolean ShownWindow::key(GdkEventKey* event) {
    const RVDesktopInput& input = front_.input();
    input.setTime(event->time);
    input.holdKeys(heldKeys(static_cast<GdkModifierType>(event->state)));
    if (pressAccessKey(*event)) return TRUE;
    // While the user types in a text, keys that edit or move belong to the text. The menu gets all other keys
    // first.
    RVRect caret;
    const bool isForText = editsText(event->keyval) && input.caret(handle_, &caret);
    if (event->type == GDK_KEY_PRESS && !isForText && menu_) {
        openMenu(nullptr);
        if (chooseByKey(window(), event)) return TRUE;
    }
    if (event->keyval == GDK_KEY_F10) return FALSE;
    const std::int32_t number = keyNumber(*event);
    const auto held = event->state & gtk_accelerator_get_default_mod_mask();
    const bool isCopy = held == GDK_CONTROL_MASK && number == 'C';
    if (isCopy && event->type == GDK_KEY_PRESS && isProgramWindow() &&
        copySelectedCells(front_.currentControl(handle_).window))
        return TRUE;
    const bool isSeparator = event->keyval == GDK_KEY_KP_Decimal || event->keyval == GDK_KEY_KP_Separator;
    if (!isSeparator && gtk_im_context_filter_keypress(inputMethod_, event)) return TRUE;
    if (number) input.pressKey(number, event->type == GDK_KEY_PRESS);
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
    GdkRectangle place = toDesktop(caret);
    gtk_widget_translate_coordinates(picture_, window_, place.x, place.y, &place.x, &place.y);
    gtk_im_context_set_cursor_location(inputMethod_, &place);
}

gboolean ShownWindow::focus(GdkEventFocus* event) {
    if (event->in)
        gtk_im_context_focus_in(inputMethod_);
    else
        gtk_im_context_focus_out(inputMethod_);
    notifyScreenReaders(picture_);  // they read the field again when the user returns to the window
    front_.input().activate(handle_, event->in);
    return FALSE;
}

gboolean ShownWindow::close(GdkEvent*) {
    front_.close(handle_);
    return TRUE;  // the library destroys the window
}
