#include "core/notify.h"

#include <utility>

#include "core/instance.h"
#include "core/instance_registry.h"

namespace rowvane {

namespace {

// Which of the words a text stands in.
int textWord(RVNotifyCode code) {
    switch (code) {
        case RVNotifyCode::GraphMade:
        case RVNotifyCode::CrosstabMessage:
            return 0;
        case RVNotifyCode::DatabaseError:
            return 1;
        default:
            return 2;
    }
}

}  // namespace

bool ownerWants(const RVInstance& instance, RVNotifyCode code) {
    if (!instance.owner) return false;
    auto isSet = [&](int word, int bit) {
        return word == 0 || (instance.eventWords[word - 1] >> bit & 1) != 0;
    };
    switch (code) {
#define NOTIFICATION(code, name, word, bit) \
    case RVNotifyCode::name:                \
        return isSet(word, bit);
#include "core/notifications.def"
    }
    return false;
}

std::int32_t notifyOwner(RVInstance& instance, RVNotifyCode code) {
    std::int32_t answer = 0;
    if (ownerWants(instance, code)) {
        std::uint32_t id = instance.id;
        instance.actionCode = 0;
        if (const std::u16string& text = instance.notify.text; !text.empty())
            instance.notify.words[textWord(code)] = reinterpret_cast<std::intptr_t>(text.c_str());
        auto owner = instance.owner;  // may be replaced during the call
        owner(instance, code);
        if (!findInstance(id)) throw InstanceGone{id};
        answer = std::exchange(instance.actionCode, 0);
    }
    instance.notify = {};
    return answer;
}

}  // namespace rowvane
