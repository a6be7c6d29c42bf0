#pragma once

#include <memory>

class Report;

// The desktop windows of the program. The GTK library is only loaded if an object of this class is created,
// so that other commands don't need it. The constructor throws a std::runtime_error if there is no library or
// no display.
class Desktop {
 public:
    Desktop();
    ~Desktop();
    Desktop(const Desktop&) = delete;
    Desktop& operator=(const Desktop&) = delete;

    // Opens the window of a report. It shows all later changes of the report.
    void show(Report&);
    // Processes user input until the window is closed.
    void run();

 private:
    struct Library;

    // Saves the changes. If they can't be saved, the user is told why.
    bool save();

    std::unique_ptr<Library> library_;
    Report* report_ = nullptr;
};
