#include "menu.h"

#include <cstdlib>

#include "front.h"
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

// Both zooms count in per cent; a preview has its own.
void zoom(RVHandle control, int change) {
    const bool isPreview = property(control, u"rowvane.print.preview") == "yes";
    const char16_t* name = isPreview ? u"rowvane.print.preview.zoom" : u"rowvane.zoom";
    constexpr int least = 10, most = 400;
    const int now = std::atoi(property(control, name).c_str());
    const int wanted = change == 0 ? 100 : CLAMP(now + change, least, most);
    modify(control, toUtf8(name) + "=" + std::to_string(wanted));
}

template <int action>
void run(Front&, RVHandle control) {
    rvRunAction(control, action);
}
template <int change>
void zoomBy(Front&, RVHandle control) {
    zoom(control, change);
}
void print(Front&, RVHandle control) {
    constexpr std::uintptr_t showsProgress = 1, asks = 0x10;
    if (rvSendMessage(control, RV_MSG_ACCEPT_TEXT, 0, 0) != RV_DONE) return;
    rvSendMessage(control, RV_MSG_PRINT, showsProgress | asks, 0);
}
void reload(Front& front, RVHandle control) {
    if (front.mayLoseChanges(control, "Save the changes in “%s” before reloading?", "Reload _without Saving"))
        rvRunAction(control, RV_ACTION_RETRIEVE_MEANWHILE);
}
void cancel(Front&, RVHandle control) {
    rvDBCancel(control);
}
void fit(Front&, RVHandle control) {
    modify(control, "rowvane.print.preview.zoom=-1");
}
void changeCrosstab(Front&, RVHandle control) {
    rvCrosstabDLG(control);
}
void close(Front& front, RVHandle control) {
    front.close(control);
}

struct Entry {
    const char* menu;
    const char* text;
    const char* keys;
    void (*work)(Front&, RVHandle);
    bool isForCrosstabs = false;
};
constexpr Entry entries[] = {
    {"Report", "Save", "<Control>s", run<RV_ACTION_UPDATE>},
    {"Report", "Reload", "F5", reload},
    {"Report", "Cancel Reload", "<Control>period", cancel},
    {"Report", "Save Rows As…", "<Control><Shift>s", run<RV_ACTION_SAVE_ROWS_AS>},
    {"Report", "Print…", "<Control>p", print},
    {"Report", "Close", "<Control>w", close},
    {"Rows", "New Row", "<Control>n", run<RV_ACTION_APPEND_ROW>},
    {"Rows", "Insert Row", "<Control>Insert", run<RV_ACTION_INSERT_ROW>},
    {"Rows", "Delete Row", "<Control>Delete", run<RV_ACTION_DELETE_ROW>},
    {"Rows", "Sort…", nullptr, run<RV_ACTION_SORT>},
    {"Rows", "Filter…", "<Control>f", run<RV_ACTION_FILTER>},
    {"Rows", "Crosstab…", nullptr, changeCrosstab, true},
    {"View", "Print Preview", "<Control><Shift>p", run<RV_ACTION_PREVIEW>},
    {"View", "Rulers", nullptr, run<RV_ACTION_PREVIEW_RULERS>},
    {"View", "Whole Page", nullptr, fit},
    {"View", "Larger", "<Control>plus", zoomBy<10>},
    {"View", "Smaller", "<Control>minus", zoomBy<-10>},
    {"View", "Usual Size", "<Control>0", zoomBy<0>},
};

struct Command {
    Front& front;
    RVHandle control;
    const Entry& entry;
};

void run(GtkMenuItem*, gpointer command) {
    const Command chosen = *static_cast<Command*>(command);  // the menu may go with its window
    chosen.entry.work(chosen.front, chosen.control);
}

void forget(gpointer command, GClosure*) {
    delete static_cast<Command*>(command);
}

}  // namespace

GtkWidget* makeMenu(Front& front, GtkWindow* window, RVHandle control) {
    GtkAccelGroup* group = gtk_accel_group_new();
    gtk_window_add_accel_group(window, group);
    GtkWidget *bar = gtk_menu_bar_new(), *menu = nullptr;
    std::string name;
    const bool isCrosstab = property(control, u"rowvane.processing") == "4";
    for (const Entry& entry : entries) {
        if (entry.isForCrosstabs && !isCrosstab) continue;
        if (name != entry.menu) {
            name = entry.menu;
            GtkWidget* title = gtk_menu_item_new_with_label(entry.menu);
            menu = gtk_menu_new();
            gtk_menu_item_set_submenu(GTK_MENU_ITEM(title), menu);
            gtk_menu_shell_append(GTK_MENU_SHELL(bar), title);
        }
        GtkWidget* item = gtk_menu_item_new_with_label(entry.text);
        g_signal_connect_data(item, "activate",
                              G_CALLBACK(static_cast<void (*)(GtkMenuItem*, gpointer)>(run)),
                              new Command{front, control, entry}, forget, GConnectFlags{});
        if (entry.keys) {
            guint key;
            GdkModifierType held;
            gtk_accelerator_parse(entry.keys, &key, &held);
            gtk_widget_add_accelerator(item, "activate", group, key, held, GTK_ACCEL_VISIBLE);
        }
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
    }
    g_object_unref(group);
    gtk_widget_show_all(bar);
    return bar;
}

bool copySelectedCells(RVHandle control) {
    const std::string text = property(control, u"rowvane.selected.data");
    if (text.empty() || text == "!") return false;
    gtk_clipboard_set_text(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), text.c_str(), -1);
    return true;
}
