#include "desktop.h"

#include <dlfcn.h>

#include <stdexcept>

#include "report.h"
#include "rowvane/gtk.h"

struct Desktop::Library {
    Library() {
        void* file = dlopen("librowvane-gtk.so.0", RTLD_NOW);  // stays: GTK can't be unloaded
        if (!file)
            throw std::runtime_error(std::string("There is nothing to show windows with: ") + dlerror());
        const auto find = [file](auto& function, const char* name) {
            function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(file, name));
            if (!function) throw std::runtime_error(std::string("librowvane-gtk.so.0 lacks ") + name + ".");
        };
        find(open, "rvGtkOpen");
        find(run, "rvGtkRun");
        find(close, "rvGtkClose");
    }

    decltype(&rvGtkOpen) open;
    decltype(&rvGtkRun) run;
    decltype(&rvGtkClose) close;
};

Desktop::Desktop() : library_(std::make_unique<Library>()) {
    RVGtkProgram program{};
    program.size = sizeof program;
    program.context = this;
    program.save = [](void* self, RVHandle) { return static_cast<Desktop*>(self)->report_->save() ? 0 : -1; };
    program.hasMenu = 1;
    if (library_->open(&program) != 0) throw std::runtime_error("There is no display to open a window on.");
}

Desktop::~Desktop() {
    library_->close();
}

void Desktop::show(Report& report) {
    report_ = &report;
    report.open();
}

void Desktop::run() {
    library_->run();
}
