#include "core/notify.h"

#include <gtest/gtest.h>

#include <utility>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/library_call.h"
#include "core/rowvane.h"

using namespace rowvane;

TEST(Notify, CallsTheEventHandlerOnlyForRequestedEvents) {
    RVInstance instance;
    int calls = 0;
    instance.owner.listener = [&](RVInstance& control, RVNotifyCode code) {
        ++calls;
        EXPECT_EQ(code, RVNotifyCode::RowRetrieved);
        control.owner.answer(static_cast<std::int32_t>(control.owner.words()[0]));
    };
    EXPECT_EQ(notifyHost(instance, RVNotifyCode::RowRetrieved, {5}), 0);
    instance.owner.eventWords[0] = 1 << 1;
    EXPECT_EQ(notifyHost(instance, RVNotifyCode::RowRetrieved, {5}), 5);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(instance.owner.words()[0], 0);
}

TEST(Notify, KeepsArgumentsAndResultDuringANestedEvent) {
    RVInstance instance;
    instance.owner.listener = [](RVInstance& control, RVNotifyCode code) {
        if (code == RVNotifyCode::HitTest) return control.owner.answer(2);
        std::u16string text = u"typed";
        control.owner.answer(1);
        EXPECT_EQ(notifyHost(control, RVNotifyCode::HitTest, {8, text}), 2);
        EXPECT_EQ(control.owner.words()[0], 7);
        EXPECT_EQ(control.owner.text(1), u"outer");
    };
    EXPECT_EQ(notifyHost(instance, RVNotifyCode::Moved, {7, u"outer"}), 1);
}

TEST(Notify, ThrowsWhenTheEventHandlerDestroysTheControl) {
    auto instance = std::make_unique<RVInstance>();
    std::uint32_t id = instance->id;
    EXPECT_EQ(findInstance(id), instance.get());
    instance->owner.listener = [&](RVInstance&, RVNotifyCode) { LibraryCall::destroy(std::move(instance)); };
    const LibraryCall call;
    EXPECT_THROW(notifyHost(*instance, RVNotifyCode::HitTest), InstanceDestroyed);
    EXPECT_EQ(findInstance(id), nullptr);
}
