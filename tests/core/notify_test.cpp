#include "core/notify.h"

#include <gtest/gtest.h>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/rowvane.h"

using namespace rowvane;

TEST(Notify, AsksAnOwnerThatWantsToKnow) {
    RVInstance instance;
    int calls = 0;
    instance.owner.listener = [&](RVInstance& control, RVNotifyCode code) {
        ++calls;
        EXPECT_EQ(code, RVNotifyCode::RowRetrieved);
        control.owner.actionCode = static_cast<std::int32_t>(control.owner.notify.words[0]);
    };
    instance.owner.notify.words[0] = 5;
    EXPECT_EQ(notifyOwner(instance, RVNotifyCode::RowRetrieved), 0);
    instance.owner.eventWords[0] = 1 << 1;
    instance.owner.notify.words[0] = 5;
    EXPECT_EQ(notifyOwner(instance, RVNotifyCode::RowRetrieved), 5);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(instance.owner.notify.words[0], 0);
}

TEST(Notify, UnwindsWhenTheOwnerDestroysTheControl) {
    auto instance = std::make_unique<RVInstance>();
    std::uint32_t id = instance->id;
    EXPECT_EQ(findInstance(id), instance.get());
    instance->owner.listener = [&](RVInstance&, RVNotifyCode) { instance.reset(); };
    EXPECT_THROW(notifyOwner(*instance, RVNotifyCode::HitTest), InstanceGone);
    EXPECT_EQ(findInstance(id), nullptr);
}
