#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/result.h"

namespace rowvane {

class MissingRows;
class RVInstance;
class ReportJob;

// The retrieve of the rows of a drop-down report or nested report. If it fails, the job that needs the rows
// fails, too. A window is shown without these rows, and tries again later.
class InnerRetrieve {
 public:
    explicit InnerRetrieve(const RVInstance& around);
    ~InnerRetrieve();
    InnerRetrieve(const InnerRetrieve&) = delete;
    InnerRetrieve& operator=(const InnerRetrieve&) = delete;

    // Returns the number of the current attempt. Rows that couldn't be retrieved are only tried again in the
    // next attempt. Each job is a new attempt; a window begins one after a pause.
    static unsigned attempt(const RVInstance& around);
    // Returns false if the job has already failed, or if the window has already waited too long in this
    // attempt.
    bool isWorthwhile() const;

    // Loads a report that belongs into `around`, see loadNamedReport(). After an error, call fail(). A window
    // waits only once in each attempt for a library that can't be read.
    Result<std::unique_ptr<RVInstance>> load(const RVInstance& around, std::u16string_view name);
    // Lets load() wait again, because the host program needs a report now.
    static void waitAgain(const RVInstance& around);

    // Marks the active retrieve as failed for a reason that can be temporary. Called by the code that
    // retrieves rows.
    static void cannotNow();
    // Lets the job fail if a report inside another one shows the rows of a control that lacks some of them.
    static void requireSharedRows(RVInstance& inner);
    // Returns whether the next attempt may succeed.
    bool isTemporary() const { return cannotNow_; }
    // Returns whether the rows will be requested again later.
    bool mayComeLater() const { return cannotNow_ && (job_ || window_); }

    // Returns whether the user already knows that rows are missing in the window.
    bool isReported() const;
    // Lets the job fail for this reason. Returns whether the user must still be notified. Each job that fails
    // notifies the user once.
    bool fail(const std::u16string& reason);
    // Lets the job fail because there is no connection. Other retrieves of this attempt are then skipped.
    void failForAll(const std::u16string& reason);

 private:
    ReportJob* const job_;
    MissingRows* const window_;
    InnerRetrieve* const outer_;
    std::uint32_t since_;
    bool cannotNow_ = false;
};

}  // namespace rowvane
