#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "rowvane/desktop.h"
#include "rowvane/gtk.h"
#include "shown_window.h"

// The library's windows on the desktop of this thread, and the work that they wait for.
class Front : public std::enable_shared_from_this<Front> {
 public:
    explicit Front(const RVGtkProgram* program);
    // A program may end it in the middle of something, such as a notice or a question.
    void begin();
    void end();
    Front(const Front&) = delete;
    Front& operator=(const Front&) = delete;

    const RVDesktopInput& input() const { return *input_; }
    // Null for none that is shown.
    GtkWindow* windowOf(RVHandle) const;
    GtkWidget* pictureOf(RVHandle) const;
    // What stands above the others and asks: the window given, or without one the window in which people
    // work.
    GtkWindow* askingWindow(RVHandle) const;

    bool hasMenu() const { return program_.hasMenu; }
    // Null for the usual one.
    GdkCursor* pointer() const { return pointer_; }

    // What a window holds, the outermost control first.
    std::vector<RVShownControl> controlsIn(RVHandle window) const;
    // The one in which people work, or did last while a menu has the keys. Of a window without any, itself.
    RVShownControl currentControl(RVHandle window) const;

    void run();
    void quit() { hasQuit_ = true; }
    // Asks about changes that aren't saved and go with these controls or with their rows; the title of the
    // window stands in the question. False when people want to keep them.
    bool mayLoseChanges(RVHandle window, const std::vector<RVHandle>& going, const char* question,
                        const char* withoutSaving);
    // The same before the rows of a control are retrieved again.
    bool mayReload(RVHandle control);
    // People save what a window shows.
    void save(RVHandle window);
    // People close a window of the program.
    void close(RVHandle window);

    void workWaits();
    void placePopups(RVHandle owner) const;

 private:
    std::vector<RVShownControl> withTheirRows(const std::vector<RVHandle>& controls) const;
    void windowChanged(RVHandle, const RVWindowState*);
    void runDialog(RVHandle);
    void work();
    void showPointer(std::int32_t shape, const char16_t* file);
    void copy(const char16_t* text, const RVPixels* picture);
    void takeClipboard();
    bool isOpen() const;

    RVGtkProgram program_{};
    const RVDesktopInput* input_ = nullptr;
    std::map<RVHandle, std::shared_ptr<ShownWindow>> windows_;
    GdkCursor* pointer_ = nullptr;
    GtkClipboard* clipboard_;
    gulong clipboardSignal_ = 0;
    guint idle_ = 0, timer_ = 0;
    bool hasQuit_ = false, hasEnded_ = false;
};
