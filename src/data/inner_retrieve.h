#pragma once

#include <cstdint>
#include <string>

namespace rowvane {

class MissingRows;
class RVInstance;
class ReportJob;

// One retrieve for a list of choices or a report inside a control. When it fails, the job for which the rows
// are wanted does so, too; a window goes on without them for a while.
class InnerRetrieve {
 public:
    explicit InnerRetrieve(const RVInstance& around);
    ~InnerRetrieve();
    InnerRetrieve(const InnerRetrieve&) = delete;
    InnerRetrieve& operator=(const InnerRetrieve&) = delete;

    // What failed in one attempt isn't tried again before the next: another job, or a window after a while.
    static unsigned attempt(const RVInstance& around);
    // Not when another one has failed, and the job with it, or people have waited long enough.
    bool isWorthwhile() const;

    // Whoever retrieves says so: the rows can't be had now, but may be there the next time.
    static void cannotNow();
    // Whether there will be a next time.
    bool mayComeLater() const { return cannotNow_ && (job_ || window_); }

    // Whether people have heard already that the window lacks rows.
    bool isTold() const;
    // Ends the job. Answers whether people have to hear of it.
    bool fail(const std::u16string& reason);
    // Without a connection nobody else needs to try.
    void failForAll(const std::u16string& reason);

 private:
    ReportJob* const job_;
    MissingRows* const window_;
    InnerRetrieve* const outer_;
    const std::uint32_t since_;
    bool cannotNow_ = false;
};

}  // namespace rowvane
