#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// What lists of choices and reports inside a window couldn't have from the database, although it may be there
// the next time. The window goes on without: it tells people once, doesn't wait again and again for a
// database that is silent, and looks again when people come back.
class MissingRows {
 public:
    // Of the window around a report; null for a data store.
    static MissingRows* of(const RVInstance& inside);

    // What failed in one attempt isn't tried again before the next.
    unsigned attempt() const { return attempt_; }
    // Whether people haven't waited long enough in this one.
    bool mayTry() const;
    // Now, after trying since some moment of the clock.
    void failed(std::uint32_t since);
    // There is no connection: nobody else needs to try.
    void setUnreachable();
    // Whether people have heard of it, and that they have now.
    bool isTold() const { return isTold_; }
    void tell() { isTold_ = true; }

    void tryAgain();
    // The same with another database, of which nobody has heard anything.
    void beginAnew();
    // Whether something is missing and it is time for another attempt, which has begun then.
    bool shouldRetry();

 private:
    unsigned attempt_ = 0;
    bool areMissing_ = false, isTold_ = false;
    std::uint32_t waited_ = 0, failedAt_ = 0, pause_ = 0;  // milliseconds
};

}  // namespace rowvane
