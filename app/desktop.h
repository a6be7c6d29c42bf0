#pragma once

#include <memory>

class Report;

// Where people work with a report. Its library is loaded for them alone, so that nobody else needs a desktop.
// Throws a std::runtime_error without one.
class Desktop {
 public:
    Desktop();
    ~Desktop();
    Desktop(const Desktop&) = delete;
    Desktop& operator=(const Desktop&) = delete;

    // Opens a window, in which people see what else happens to the report.
    void show(Report&);
    // Until the window is closed.
    void run();

 private:
    struct Library;

    // Saves the changes. If they can't be saved, the user is told why.
    bool save();

    std::unique_ptr<Library> library_;
    Report* report_ = nullptr;
};
