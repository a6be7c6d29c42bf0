#include "core/notify.h"

#include <utility>

#include "core/gob.h"
#include "core/instance.h"
#include "core/instance_registry.h"

namespace rowvane {

namespace {

// Which of the words a text stands in, -1 for events without one.
int textWord(RVNotifyCode code) {
    switch (code) {
        case RVNotifyCode::GraphMade:
        case RVNotifyCode::CrosstabMessage:
        case RVNotifyCode::WebAction:
            return 0;
        case RVNotifyCode::DatabaseError:
            return 1;
        case RVNotifyCode::ItemChanged:
        case RVNotifyCode::ItemError:
        case RVNotifyCode::EditChanged:
        case RVNotifyCode::SqlPreview:
            return 2;
        default:
            return -1;
    }
}
// The same for the object's name.
int objectWord(RVNotifyCode code) {
    switch (code) {
        case RVNotifyCode::ButtonClicked:
            return 2;
        case RVNotifyCode::Clicked:
        case RVNotifyCode::DoubleClicked:
        case RVNotifyCode::LeftButtonUp:
        case RVNotifyCode::RightButtonDown:
        case RVNotifyCode::RightButtonUp:
        case RVNotifyCode::RightDoubleClicked:
        case RVNotifyCode::MouseMoved:
            return 3;
        default:
            return 1;
    }
}

std::intptr_t wordOf(const std::u16string& text) {
    return reinterpret_cast<std::intptr_t>(text.c_str());
}

}  // namespace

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

std::int32_t notifyOwner(RVInstance& instance, RVNotifyCode code) {
    std::int32_t answer = 0;
    if (ownerWants(instance, code)) {
        std::uint32_t id = instance.id;
        instance.owner.actionCode = 0;
        NotifyWords& notify = instance.owner.notify;
        if (int word = textWord(code); word >= 0) notify.words[word] = wordOf(notify.text);
        const std::u16string object = notify.object ? notify.object->name : u"";  // the owner may destroy it
        if (!object.empty()) notify.words[objectWord(code)] = wordOf(object);
        auto owner = instance.owner.listener;  // may be replaced during the call
        owner(instance, code);
        if (!findInstance(id)) throw InstanceGone{id};
        answer = std::exchange(instance.owner.actionCode, 0);
    }
    instance.owner.notify = {};
    return answer;
}

}  // namespace rowvane
