#pragma once

#include "platform/job.h"

namespace rowvane {

class RVInstance;

// Something that people keep is made of a control: pages, a file, a text. It is whole, or there is none: when
// the rows of a list or of a report inside can't be had on the way, the job fails. What an earlier one lacked
// is looked for again, and the control's message tells only of this one. Inside another job of the control it
// is a part of that.
class ReportJob {
 public:
    // A page that is published comes behind what people did on the one before: what the control had to say to
    // that is still to be read.
    enum class Message : bool { OfThisJob, Kept };
    explicit ReportJob(RVInstance&, Message = Message::OfThisJob);
    ~ReportJob();
    ReportJob(const ReportJob&) = delete;
    ReportJob& operator=(const ReportJob&) = delete;

    // Whoever has made everything asks whether it is whole.
    Status status() const { return job_.status(); }
    void fail(const Error& reason) { job_.fail(reason); }

    // The whole job that is at work for the control around a report; null without one.
    static ReportJob* of(const RVInstance& inside);
    unsigned number() const { return number_; }

 private:
    const RVInstance& control_;
    ReportJob* const whole_;  // of which this is a part
    ReportJob* const outer_;  // for whichever control
    const unsigned number_;
    Job job_;
};

}  // namespace rowvane
