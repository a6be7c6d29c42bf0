#include "desktop.h"

#include <dlfcn.h>

#include <stdexcept>

#include "report.h"
#include "rowvane/gtk.h"

struct Desktop::Library {
    Library() {
        void* file = dlopen("librowvane-gtk.so.0", RTLD_NOW);  // never closed, since GTK can't be unloaded
        if (!file)
            throw std::runtime_error(std::string("The library for desktop windows can't be loaded: ") +
                                     dlerror());
        const auto find = [file](auto& function, const char* name) {
            function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(file, name));
            if (!function) throw std::runtime_error(std::string("librowvane-gtk.so.0 lacks ") + name + ".");
        };
        find(open, "rvGtkOpen");
        find(run, "rvGtkRun");
        find(close, "rvGtkClose");
        find(newMessageBox, "gtk_message_dialog_new");
        find(setTitle, "gtk_window_set_title");
        find(runDialog, "gtk_dialog_run");
        find(destroyWidget, "gtk_widget_destroy");
    }

    void showMessage(const std::string& text) const {
        constexpr int isModal = 1, withWarningSign = 1, withCloseButton = 2;  // values of GTK's enums
        void* box = newMessageBox(nullptr, isModal, withWarningSign, withCloseButton, "%s", text.c_str());
        setTitle(box, "Rowvane");
        runDialog(box);
        destroyWidget(box);
    }

    decltype(&rvGtkOpen) open;
    decltype(&rvGtkRun) run;
    decltype(&rvGtkClose) close;
    // Functions of GTK, which librowvane-gtk has loaded. The program itself also runs on computers without
    // GTK.
    void* (*newMessageBox)(void* parent, int flags, int sign, int buttons, const char* format, ...);
    void (*setTitle)(void* window, const char* title);
    int (*runDialog)(void* dialog);
    void (*destroyWidget)(void* widget);
};

Desktop::Desktop() : library_(std::make_unique<Library>()) {
    RVGtkProgram program{};
    program.size = sizeof program;
    program.context = this;
    program.save = [](void* self, RVHandle) { return static_cast<Desktop*>(self)->save() ? 0 : -1; };
    program.hasMenu = 1;
    if (library_->open(&program) != 0)
        throw std::runtime_error("The window can't be opened, because there is no display.");
}

Desktop::~Desktop() {
    library_->close();
}

void Desktop::show(Report& report) {
    report_ = &report;
    report.open([this](const std::string& text) { library_->showMessage(text); });
}

bool Desktop::save() {
    try {
        return report_->save();
    } catch (const std::runtime_error& reason) {
        library_->showMessage(reason.what());
        return false;
    }
}

void Desktop::run() {
    library_->run();
}
