#include "core/notify.h"

#include <algorithm>
#include <utility>

#include "core/gob.h"
#include "core/instance.h"
#include "core/library_call.h"
#include "platform/job.h"

namespace rowvane {

NotifyWord::NotifyWord(const RVGob* object) {
    if (object && !object->name.empty()) text_ = object->name;
}

bool hostWants(const RVInstance& instance, RVNotifyCode code) {
    if (!instance.owner.listener) return false;
    auto isSet = [&](int word, int bit) {
        return word == 0 || (instance.owner.eventWords[word - 1] >> bit & 1) != 0;
    };
    switch (code) {
#define NOTIFICATION(code, name, word, bit) \
    case RVNotifyCode::name:                \
        return isSet(word, bit);
#include "core/notifications.def"
    }
    return false;
}

namespace {

// Registers an event with the control while it is being sent.
class CurrentEvent {
 public:
    CurrentEvent(Owner& owner, Owner::Event& event)
        : owner_(owner), outer_(std::exchange(owner.event, &event)) {}
    ~CurrentEvent() { owner_.event = outer_; }
    CurrentEvent(const CurrentEvent&) = delete;
    CurrentEvent& operator=(const CurrentEvent&) = delete;

 private:
    Owner& owner_;
    Owner::Event* const outer_;
};

}  // namespace

std::int32_t notifyHost(RVInstance& instance, RVNotifyCode code, const NotifyWords& words) {
    if (!hostWants(instance, code)) return 0;
    Owner::Event event{.code = code, .outer = instance.owner.event};
    std::ranges::transform(words, event.words, &NotifyWord::value);
    const CurrentEvent currentEvent(instance.owner, event);
    const auto listener = instance.owner.listener;  // may be replaced during the call
    const LibraryCall::Pause pause;
    const Job::Pause otherWork;
    listener(instance, code);
    throwIfDestroyed(instance);
    return event.answer;
}

}  // namespace rowvane
