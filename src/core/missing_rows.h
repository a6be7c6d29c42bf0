#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// Manages the data that a control window couldn't retrieve for its drop-down lists, nested reports and
// documents. The window is shown without this data. It reports the problem only once, limits the time that it
// waits for the database, and tries again later when the user returns to it.
class MissingRows {
 public:
    // Returns the object of the window that contains a report, or null if there is no window.
    static MissingRows* of(const RVInstance& inside);

    // Returns the number of the current attempt. Data that couldn't be retrieved is only requested again in
    // the next attempt.
    unsigned attempt() const { return attempt_; }
    // Returns false if the user has already waited too long in this attempt.
    bool mayTry() const;
    // Records that data couldn't be retrieved. `since` is the time when the request began, in ticks of the
    // system clock.
    void failed(std::uint32_t since);
    // Records that there is no connection, so that no further requests are made in this attempt.
    void setUnreachable();
    // Returns true if the problem was reported to the user.
    bool isReported() const { return isTold_; }
    // Records that the problem was reported.
    void tell() { isTold_ = true; }

    // Set if a library couldn't be read in this attempt. The window doesn't wait for a locked library again.
    bool lacksLibrary = false;

    void tryAgain();
    // Starts again with another database, and forgets all previous problems.
    void beginAnew();
    // If data is missing and the pause after the last attempt is over, begins another attempt and returns
    // true.
    bool shouldRetry();

 private:
    unsigned attempt_ = 0;
    bool areMissing_ = false, isTold_ = false;
    std::uint32_t waited_ = 0, failedAt_ = 0, pause_ = 0;  // milliseconds
};

}  // namespace rowvane
