#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "rowvane/desktop.h"
#include "rowvane/gtk.h"
#include "shown_window.h"

// Shows the windows of the library on the desktop of this thread, and processes their pending work.
class Front : public std::enable_shared_from_this<Front> {
 public:
    explicit Front(const RVGtkProgram* program);
    // The host program may call end() at any time, even while a dialog is open.
    void begin();
    void end();
    Front(const Front&) = delete;
    Front& operator=(const Front&) = delete;

    const RVDesktopInput& input() const { return *input_; }
    // These functions return null if the window isn't shown.
    GtkWindow* windowOf(RVHandle) const;
    GtkWidget* pictureOf(RVHandle) const;
    // Returns the parent window for a dialog: the given window, or the active one if it is null or not shown.
    GtkWindow* askingWindow(RVHandle) const;

    bool hasMenu() const { return program_.hasMenu; }
    // Returns null for the standard mouse cursor.
    GdkCursor* pointer() const { return pointer_; }

    // Returns the controls in a window, beginning with the outermost one.
    std::vector<RVShownControl> controlsIn(RVHandle window) const;
    // Returns the control with the focus, or the one that had it before a menu was opened. If a window has no
    // controls, returns the window itself.
    RVShownControl currentControl(RVHandle window) const;

    void run();
    void quit() { hasQuit_ = true; }
    // Asks the user whether to save changes that would be lost with these controls or their rows. `question`
    // contains "%s" for the title of the window. Returns false if the user cancels, or if saving fails.
    bool mayLoseChanges(RVHandle window, const std::vector<RVHandle>& going, const char* question,
                        const char* withoutSaving);
    // Asks the same before the rows of a control are retrieved again.
    bool mayReload(RVHandle control);
    // Saves the changes in a window, for the menu.
    void save(RVHandle window);
    // Closes a window for the user, who can save the changes first.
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
