#include "core/notify.h"

#include <algorithm>
#include <utility>

#include "core/gob.h"
#include "core/instance.h"
#include "core/program_call.h"

namespace rowvane {

NotifyWord::NotifyWord(const RVGob* object) {
    if (object && !object->name.empty()) text_ = object->name;
}

bool ownerWants(const RVInstance& instance, RVNotifyCode code) {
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

std::int32_t notifyOwner(RVInstance& instance, RVNotifyCode code, const NotifyWords& words) {
    if (!ownerWants(instance, code)) return 0;
    Owner::Event* const outer = instance.owner.event;
    Owner::Event event{.code = code, .outer = outer};
    std::ranges::transform(words, event.words, &NotifyWord::value);
    instance.owner.event = &event;
    const auto listener = instance.owner.listener;  // may be replaced during the call
    const LibraryCall::Pause pause;
    listener(instance, code);
    instance.owner.event = outer;
    stopIfEnded(instance);
    return event.answer;
}

}  // namespace rowvane
