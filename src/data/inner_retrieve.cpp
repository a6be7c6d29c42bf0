#include "data/inner_retrieve.h"

#include <utility>

#include "core/definition/load_library.h"
#include "core/instance.h"
#include "core/missing_rows.h"
#include "core/rows/table_block.h"
#include "data/report_job.h"
#include "data/retrieve/retrieve.h"
#include "platform/clock.h"

namespace rowvane {

namespace {

thread_local constinit InnerRetrieve* innermost = nullptr;

}  // namespace

InnerRetrieve::InnerRetrieve(const RVInstance& around)
    : job_(ReportJob::of(around)),
      window_(MissingRows::of(around)),
      outer_(std::exchange(innermost, this)),
      since_(systemClock().ticks()) {}

InnerRetrieve::~InnerRetrieve() {
    innermost = outer_;
}

unsigned InnerRetrieve::attempt(const RVInstance& around) {
    if (const ReportJob* job = ReportJob::of(around)) return job->number();
    const MissingRows* window = MissingRows::of(around);
    return window ? window->attempt() : 0;
}

bool InnerRetrieve::isWorthwhile() const {
    return job_ ? static_cast<bool>(job_->status()) : !window_ || window_->mayTry();
}

Result<std::unique_ptr<RVInstance>> InnerRetrieve::load(const RVInstance& around, std::u16string_view name) {
    // Other libraries may contain the report, so search them even if one is locked.
    const bool hasWaited = !job_ && window_ && window_->lacksLibrary;
    auto report = loadNamedReport(around, name, hasWaited ? WaitForLibrary::No : WaitForLibrary::Yes);
    if (report) return report;
    if (window_) window_->lacksLibrary = true;
    since_ = systemClock().ticks();  // the wait for a library doesn't shorten the one for the database
    return Error{report.error().code, std::u16string(name) + u": " + report.error().text};
}

void InnerRetrieve::waitAgain(const RVInstance& around) {
    if (MissingRows* window = MissingRows::of(around)) window->lacksLibrary = false;
}

void InnerRetrieve::cannotNow() {
    if (innermost) innermost->cannotNow_ = true;
}

void InnerRetrieve::requireSharedRows(RVInstance& inner) {
    ReportJob* job = inner.table->sharePrimary ? ReportJob::of(inner) : nullptr;
    if (!job) return;
    if (const Status came = retrieveRest(inner); !came)
        job->fail({-1, inner.libraryEntry + u": " + came.error().text});
}

bool InnerRetrieve::isReported() const {
    return window_ && window_->isReported();
}

bool InnerRetrieve::fail(const std::u16string& reason) {
    const bool isNews = job_ ? static_cast<bool>(job_->status()) : !isReported();
    if (job_) job_->fail({-1, reason});
    if (window_) {
        window_->failed(since_);
        window_->tell();
    }
    return isNews;
}

void InnerRetrieve::failForAll(const std::u16string& reason) {
    fail(reason);
    if (window_) window_->setUnreachable();
}

}  // namespace rowvane
