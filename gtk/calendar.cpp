#include <algorithm>

#include "front.h"
#include "questions.h"

namespace {

std::string cssColor(std::uint32_t color) {
    char text[8];
    g_snprintf(text, sizeof text, "#%02x%02x%02x", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
    return text;
}

// A calendar below a date field, until a day is chosen or people click elsewhere.
class Calendar {
 public:
    explicit Calendar(const RVDateQuestion& question)
        : window_(gtk_window_new(GTK_WINDOW_POPUP)), calendar_(gtk_calendar_new()) {
        gtk_window_set_type_hint(GTK_WINDOW(window_), GDK_WINDOW_TYPE_HINT_COMBO);
        gtk_container_add(GTK_CONTAINER(window_), calendar_);
        const RVDateTime& day = question.day;
        gtk_calendar_select_month(GTK_CALENDAR(calendar_), day.month, static_cast<guint>(day.year + 1900));
        gtk_calendar_select_day(GTK_CALENDAR(calendar_), day.day);
        paint(question);
        gtk_widget_show(calendar_);
        g_signal_connect(calendar_, "month-changed", G_CALLBACK(monthChanged), this);
        g_signal_connect(calendar_, "day-selected", G_CALLBACK(daySelected), this);
        g_signal_connect_after(calendar_, "button-release-event", G_CALLBACK(released), this);
        g_signal_connect(window_, "button-press-event", G_CALLBACK(pressed), this);
        g_signal_connect(window_, "key-press-event", G_CALLBACK(key), this);
    }
    ~Calendar() { gtk_widget_destroy(window_); }
    Calendar(const Calendar&) = delete;
    Calendar& operator=(const Calendar&) = delete;

    bool ask(GtkWindow* owner, GdkRectangle field, bool alignRight) {
        if (owner) gtk_window_set_transient_for(GTK_WINDOW(window_), owner);
        gtk_widget_realize(window_);
        GdkWindow* shown = gtk_widget_get_window(window_);
        gdk_window_move_to_rect(shown, &field, alignRight ? GDK_GRAVITY_SOUTH_EAST : GDK_GRAVITY_SOUTH_WEST,
                                alignRight ? GDK_GRAVITY_NORTH_EAST : GDK_GRAVITY_NORTH_WEST,
                                static_cast<GdkAnchorHints>(GDK_ANCHOR_FLIP_Y | GDK_ANCHOR_SLIDE_X), 0, 0);
        gtk_widget_show(window_);
        gtk_grab_add(window_);
        GdkSeat* seat = gdk_display_get_default_seat(gtk_widget_get_display(window_));
        gdk_seat_grab(seat, shown, GDK_SEAT_CAPABILITY_ALL, TRUE, nullptr, nullptr, nullptr, nullptr);
        while (!isDone_) gtk_main_iteration();
        gdk_seat_ungrab(seat);
        gtk_grab_remove(window_);
        return isChosen_;
    }
    RVDateTime day(RVDateTime day) const {
        guint year, month, number;
        gtk_calendar_get_date(GTK_CALENDAR(calendar_), &year, &month, &number);
        day.year = static_cast<std::int16_t>(static_cast<int>(year) - 1900);
        day.month = static_cast<std::uint8_t>(month);
        day.day = static_cast<std::uint8_t>(number);
        return day;
    }

 private:
    void paint(const RVDateQuestion& question) const {
        const std::string style =
            "calendar { color: " + cssColor(question.textColor) +
            "; background: " + cssColor(question.color) +
            "; } calendar.header, calendar.button { color: " + cssColor(question.titleTextColor) +
            "; background: " + cssColor(question.titleColor) +
            "; } calendar:indeterminate { color: " + cssColor(question.otherMonthColor) + "; }";
        GtkCssProvider* provider = gtk_css_provider_new();
        gtk_css_provider_load_from_data(provider, style.c_str(), -1, nullptr);
        gtk_style_context_add_provider(gtk_widget_get_style_context(calendar_), GTK_STYLE_PROVIDER(provider),
                                       GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
        g_object_unref(provider);
    }
    void end(bool isChosen) {
        isChosen_ = isChosen;
        isDone_ = true;
    }

    static void monthChanged(GtkCalendar*, Calendar* self) { self->isOnDay_ = false; }
    static void daySelected(GtkCalendar*, Calendar* self) { self->isOnDay_ = true; }
    // A click on a day chooses it, one on the arrows goes to another month.
    static gboolean released(GtkWidget*, GdkEvent*, Calendar* self) {
        if (self->isOnDay_) self->end(true);
        return FALSE;
    }
    static gboolean pressed(GtkWidget* window, GdkEventButton* event, Calendar* self) {
        int x, y;
        gdk_window_get_origin(gtk_widget_get_window(window), &x, &y);
        const GdkRectangle place{x, y, gtk_widget_get_allocated_width(window),
                                 gtk_widget_get_allocated_height(window)};
        const bool isInside = event->x_root >= place.x && event->x_root < place.x + place.width &&
                              event->y_root >= place.y && event->y_root < place.y + place.height;
        self->isOnDay_ = false;
        if (!isInside) self->end(false);
        return FALSE;
    }
    static gboolean key(GtkWidget*, GdkEventKey* event, Calendar* self) {
        if (event->keyval == GDK_KEY_Escape) return self->end(false), TRUE;
        if (event->keyval == GDK_KEY_Return || event->keyval == GDK_KEY_KP_Enter)
            return self->end(true), TRUE;
        return FALSE;
    }

    GtkWidget *window_, *calendar_;
    bool isOnDay_ = false, isDone_ = false, isChosen_ = false;
};

}  // namespace

std::int32_t chooseDate(const Front& front, RVDateQuestion& question) {
    GtkWindow* owner = front.windowOf(question.owner);
    const RVRect& field = question.field;
    GdkRectangle place{field.left, field.top, std::max(field.right - field.left, 1),
                       std::max(field.bottom - field.top, 1)};
    if (owner)
        gtk_widget_translate_coordinates(front.pictureOf(question.owner), GTK_WIDGET(owner), field.left,
                                         field.top, &place.x, &place.y);
    Calendar calendar(question);
    if (!calendar.ask(owner, place, question.alignRight)) return 0;
    question.day = calendar.day(question.day);
    return 1;
}
