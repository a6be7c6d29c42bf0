#include "core/program_call.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/rows/table_block.h"

namespace rowvane {

namespace {

thread_local constinit const ProgramCall* innermost = nullptr;

thread_local int libraryCalls = 0, notices = 0;
thread_local std::vector<std::function<void()>> waitingCalls;

// The control itself, the reports around it and the owners of their rows.
std::vector<const RVInstance*> withAllAbove(const RVInstance& instance) {
    std::vector<const RVInstance*> all{&instance};
    auto add = [&all](const RVInstance* above) {
        if (above && std::ranges::find(all, above) == all.end()) all.push_back(above);
    };
    for (std::size_t i = 0; i < all.size(); ++i) {
        const RVInstance& next = *all[i];
        add(next.parent);
        if (next.table) add(next.table->sharePrimary);
    }
    return all;
}

}  // namespace

ProgramCall::ProgramCall(const RVInstance& instance)
    : id_(instance.id),
      rowsOwnerId_(instance.table && instance.table->sharePrimary ? instance.table->sharePrimary->id
                                                                  : instance.id),
      outer_(innermost) {
    innermost = this;
}

ProgramCall::~ProgramCall() {
    innermost = outer_;
}

void ProgramCall::comeBack() const {
    for (std::uint32_t id : {id_, rowsOwnerId_})
        if (!findInstance(id)) throw InstanceGone{id};
}

bool ProgramCall::isRunning() {
    return innermost != nullptr;
}

LibraryCall::LibraryCall() {
    ++libraryCalls;
}

LibraryCall::~LibraryCall() {
    if (--libraryCalls > 0 || waitingCalls.empty()) return;
    for (const auto& call : std::exchange(waitingCalls, {})) call();
}

void LibraryCall::afterwards(std::function<void()> call) {
    if (libraryCalls == 0) return call();
    waitingCalls.push_back(std::move(call));
}

ProgramNotice::ProgramNotice() {
    ++notices;
}

ProgramNotice::~ProgramNotice() {
    --notices;
}

bool ProgramNotice::isRunning() {
    return notices > 0;
}

bool waitsForProgram(const RVInstance& instance) {
    if (!innermost) return false;
    const std::vector<const RVInstance*> own = withAllAbove(instance);
    for (const ProgramCall* call = innermost; call; call = call->outer_) {
        const RVInstance* waiting = findInstance(call->id_);
        if (!waiting) continue;
        for (const RVInstance* above : withAllAbove(*waiting))
            if (std::ranges::find(own, above) != own.end()) return true;
    }
    return false;
}

}  // namespace rowvane
