#include "menu.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdlib>

#include "front.h"
#include "keys.h"
#include "scale.h"
#include "text.h"

namespace {

std::string property(RVHandle control, const char16_t* name) {
    char16_t* answer = rvDescribe(control, name);
    const std::string text = toUtf8(answer);
    rvStgFree(control, answer);
    return text;
}

void modify(RVHandle control, const std::string& statement) {
    rvStgFree(control, rvModify(control, toUtf16(statement.c_str()).c_str()));
}

// Changes the zoom, in percent. The preview has its own zoom.
void zoom(RVHandle control, int change) {
    const bool isPreview = property(control, u"rowvane.print.preview") == "yes";
    const char16_t* name = isPreview ? u"rowvane.print.preview.zoom" : u"rowvane.zoom";
    constexpr int least = 10, most = 400;
    const int now = std::atoi(property(control, name).c_str());
    const int wanted = change == 0 ? 100 : CLAMP(now + change, least, most);
    modify(control, toUtf8(name) + "=" + std::to_string(wanted));
}

// The control that a menu item applies to.
struct Place {
    Front& front;
    RVHandle window;
    RVShownControl control;
};

template <int change>
void zoomBy(const Place& at) {
    zoom(at.control.window, change);
}
void print(const Place& at) {
    constexpr std::uintptr_t showsProgress = 1, asks = 0x10;
    if (rvSendMessage(at.control.window, RV_MSG_ACCEPT_TEXT, 0, 0) != RV_DONE) return;
    rvSendMessage(at.control.window, RV_MSG_PRINT, showsProgress | asks, 0);
}
void save(const Place& at) {
    at.front.save(at.window);
}
void reload(const Place& at) {
    if (at.front.mayReload(at.control.window)) rvReload(at.control.window);
}
void cancel(const Place& at) {
    rvDBCancel(at.control.window);
}
void fit(const Place& at) {
    modify(at.control.window, "rowvane.print.preview.zoom=-1");
}
// Turns the preview on or off. Widens the window to show the full width of the page. If this isn't possible,
// reduces the page.
void preview(const Place& at) {
    constexpr int scrollBar = 16, besidePage = 8;
    const RVHandle control = at.control.window;
    rvRunAction(control, RV_ACTION_PREVIEW);
    constexpr double unitsInPixel[] = {110 / 24.0, 1, 1000 / 96.0, 2540 / 96.0};
    const int units = std::clamp(std::atoi(property(control, u"rowvane.units").c_str()), 0, 3);
    const auto hidden = [&] {
        const double length = std::atoi(property(control, u"rowvane.horizontalscrollmaximum").c_str());
        return static_cast<int>(std::ceil(length / unitsInPixel[units]));
    };
    if (property(control, u"rowvane.print.preview") != "yes" || hidden() <= 0) return;
    const RVRect& place = at.control.place;
    const int width = place.right - place.left + hidden() + scrollBar + besidePage;
    GtkWidget* picture = at.front.pictureOf(at.window);
    if (control == at.window && picture && width <= toLibrary(screenOf(picture).width))
        rvMoveWindow(control, 0, 0, width, place.bottom - place.top + scrollBar);
    if (hidden() > 0) fit(at);
}
void changeCrosstab(const Place& at) {
    rvCrosstabDLG(at.control.window);
}
void close(const Place& at) {
    at.front.close(at.window);
}

bool isCrosstab(const RVShownControl& control) {
    return property(control.window, u"rowvane.processing") == "4";
}
bool isPreview(const RVShownControl& control) {
    return property(control.window, u"rowvane.print.preview") == "yes";
}
bool hasRows(const RVShownControl& control) {
    constexpr const char* labels = "2";  // labels and reports with nested reports are always shown as pages
    return property(control.window, u"rowvane.processing") != labels &&
           property(control.window, u"rowvane.nested") != "yes";
}
bool hasRulers(const RVShownControl& control) {
    return property(control.window, u"rowvane.print.preview.rulers") == "yes";
}
bool isRetrieving(const RVShownControl& control) {
    return control.isRetrieving;
}

struct Entry {
    const char* menu;
    const char* text;
    const char* keys;
    std::int32_t action;                                  // of a button with the same effect, or 0
    void (*work)(const Place&) = nullptr;                 // null: only run the action
    bool (*isPossible)(const RVShownControl&) = nullptr;  // null: always enabled
    bool (*isOn)(const RVShownControl&) = nullptr;        // for items that are turned on and off
    const char* keysOfNumberPad = nullptr;
};
constexpr Entry entries[] = {
    {"_Report", "_Save", "<Control>s", RV_ACTION_UPDATE, save},
    {"_Report", "_Reload", "F5", RV_ACTION_RETRIEVE, reload},
    {"_Report", "_Cancel Reload", "<Control>period", RV_ACTION_CANCEL_RETRIEVE, cancel, isRetrieving},
    {"_Report", "Save Rows _As…", "<Control><Shift>s", RV_ACTION_SAVE_ROWS_AS},
    {"_Report", "_Print…", "<Control>p", RV_ACTION_PRINT, print},
    {"_Report", "C_lose", "<Control>w", 0, close},
    {"R_ows", "_New Row", "<Control>n", RV_ACTION_APPEND_ROW},
    {"R_ows", "_Insert Row", "<Control><Shift>n", RV_ACTION_INSERT_ROW},
    {"R_ows", "_Delete Row", "<Control>d", RV_ACTION_DELETE_ROW},
    {"R_ows", "_Sort…", nullptr, RV_ACTION_SORT},
    {"R_ows", "_Filter…", "<Control>f", RV_ACTION_FILTER},
    {"R_ows", "_Crosstab…", nullptr, 0, changeCrosstab, isCrosstab},
    {"_View", "Print _Preview", "<Control><Shift>p", RV_ACTION_PREVIEW, preview, hasRows, isPreview},
    {"_View", "_Rulers", nullptr, RV_ACTION_PREVIEW_RULERS, nullptr, isPreview, hasRulers},
    {"_View", "_Whole Page", nullptr, 0, fit, isPreview},
    {"_View", "_Larger", "<Control>plus", 0, zoomBy<10>, nullptr, nullptr, "<Control>KP_Add"},
    {"_View", "_Smaller", "<Control>minus", 0, zoomBy<-10>, nullptr, nullptr, "<Control>KP_Subtract"},
    {"_View", "_Normal Size", "<Control>0", 0, zoomBy<0>, nullptr, nullptr, "<Control>KP_0"},
};

struct Command {
    Front& front;
    RVHandle window;
    const Entry& entry;
};
constexpr const char* commandKey = "rowvane-command";

void choose(GtkMenuItem*, gpointer command) {
    // A copy, because the menu may be destroyed with its window.
    const Command chosen = *static_cast<Command*>(command);
    const auto front = chosen.front.shared_from_this();
    const Place at{chosen.front, chosen.window, chosen.front.currentControl(chosen.window)};
    const std::int32_t action = chosen.entry.action;
    if (action != 0 && front->input().mayRunAction(at.control.window, action) != 1) return;
    if (chosen.entry.work)
        chosen.entry.work(at);
    else
        rvRunAction(at.control.window, action);
}

void updateItem(GtkWidget* item, gpointer current) {
    if (GtkWidget* menu = gtk_menu_item_get_submenu(GTK_MENU_ITEM(item)))
        return gtk_container_foreach(GTK_CONTAINER(menu), updateItem, current);
    const auto& control = *static_cast<const RVShownControl*>(current);
    gpointer command = g_object_get_data(G_OBJECT(item), commandKey);
    const Entry& entry = static_cast<Command*>(command)->entry;
    const bool isPossible = !entry.isPossible || entry.isPossible(control);
    gtk_widget_set_sensitive(item, isPossible);
    if (entry.work == changeCrosstab) gtk_widget_set_visible(item, isPossible);
    if (!entry.isOn) return;
    g_signal_handlers_block_by_func(item, reinterpret_cast<gpointer>(choose), command);
    gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(item), entry.isOn(control));
    g_signal_handlers_unblock_by_func(item, reinterpret_cast<gpointer>(choose), command);
}

// Closes an open drop-down list when a menu opens, by simulating a click outside the windows.
void closeOpenLists(GtkWidget*, gpointer front) {
    const RVDesktopInput& input = static_cast<Front*>(front)->input();
    input.moveMouse(nullptr, -1, -1);
    input.pressMouse(RV_BUTTON_LEFT, 1);
    input.pressMouse(RV_BUTTON_LEFT, 0);
}

void addKeys(GtkWidget* item, GtkAccelGroup* group, const char* keys, GtkAccelFlags flags) {
    guint key;
    GdkModifierType held;
    gtk_accelerator_parse(keys, &key, &held);
    assert(!editsText(key) && "the menu would take it from a text");
    gtk_widget_add_accelerator(item, "activate", group, key, held, flags);
}

}  // namespace

GtkWidget* makeMenu(Front& front, GtkWindow* window, RVHandle handle) {
    GtkAccelGroup* group = gtk_accel_group_new();
    gtk_window_add_accel_group(window, group);
    GtkWidget *bar = gtk_menu_bar_new(), *menu = nullptr;
    std::string name;
    for (const Entry& entry : entries) {
        if (name != entry.menu) {
            name = entry.menu;
            GtkWidget* title = gtk_menu_item_new_with_mnemonic(entry.menu);
            menu = gtk_menu_new();
            g_signal_connect(menu, "show", G_CALLBACK(closeOpenLists), &front);
            gtk_menu_item_set_submenu(GTK_MENU_ITEM(title), menu);
            gtk_menu_shell_append(GTK_MENU_SHELL(bar), title);
        }
        GtkWidget* item = entry.isOn ? gtk_check_menu_item_new_with_mnemonic(entry.text)
                                     : gtk_menu_item_new_with_mnemonic(entry.text);
        auto* command = new Command{front, handle, entry};
        g_object_set_data_full(G_OBJECT(item), commandKey, command,
                               [](gpointer held) { delete static_cast<Command*>(held); });
        g_signal_connect(item, "activate", G_CALLBACK(choose), command);
        if (entry.keys) addKeys(item, group, entry.keys, GTK_ACCEL_VISIBLE);
        if (entry.keysOfNumberPad) addKeys(item, group, entry.keysOfNumberPad, GtkAccelFlags{});
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
    }
    g_object_unref(group);
    gtk_widget_show_all(bar);
    return bar;
}

void updateMenu(GtkWidget* bar, const Front& front, RVHandle window) {
    for (RVShownControl& control : front.controlsIn(window))
        if (control.isCurrent) gtk_container_foreach(GTK_CONTAINER(bar), updateItem, &control);
}

bool chooseByKey(GtkWindow* window, GdkEventKey* event) {
    if (!gtk_window_activate_key(window, event)) return false;
    // If another program has grabbed the mouse, the menu can't open. Cancel it: GTK would send it all keys
    // and clicks from now on.
    GtkWidget* menu = gtk_grab_get_current();
    if (menu && GTK_IS_MENU(menu) && !gtk_widget_get_mapped(menu))
        gtk_menu_shell_cancel(GTK_MENU_SHELL(menu));
    return true;
}

bool copySelectedCells(RVHandle control) {
    const std::string text = property(control, u"rowvane.selected.data");
    if (text.empty() || text == "!") return false;
    gtk_clipboard_set_text(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), text.c_str(), -1);
    return true;
}
