#include "host/api_frame.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/rows/table_block.h"
#include "layout/control_setup.h"

namespace rowvane {

namespace {

// Distinguishes the handles of controls without a window from those of windows, which never have this bit.
constexpr std::uintptr_t instanceMark = std::uintptr_t{1} << 63;

std::uintptr_t valueOf(RVHandle handle) {
    return reinterpret_cast<std::uintptr_t>(handle);
}

}  // namespace

RVHandle handleOf(const RVInstance& instance) {
    return reinterpret_cast<RVHandle>(instanceMark | instance.id);
}

RVHandle handleOf(WindowHandle window) {
    return reinterpret_cast<RVHandle>(window.value());
}

WindowHandle windowOf(RVHandle handle) {
    if (!(valueOf(handle) & instanceMark)) return WindowHandle(valueOf(handle));
    RVInstance* instance = findControl(handle);
    return instance ? WindowHandle(instance->window) : WindowHandle();
}

RVInstance* findControl(RVHandle handle) {
    std::uintptr_t value = valueOf(handle);
    if (!(value & instanceMark)) return instanceOfWindow(WindowHandle(value));
    value &= ~instanceMark;
    return value <= UINT32_MAX ? findInstance(static_cast<std::uint32_t>(value)) : nullptr;
}

void setUpIfNeeded(RVInstance& instance) {
    if (!instance.running) setUpDataStore(instance);
    if (!instance.watch || isInHostCallback(instance)) return;
    instance.watch->bringUpToDate();
    throwIfDestroyed(instance);  // the object around it may have got another report
}

void keepMessage(RVInstance& instance, std::u16string_view text) {
    instance.messageText = text;
}

std::int32_t copyText(std::u16string_view text, char16_t* buffer, std::int32_t length) {
    if (!buffer || length < 1) return RV_ERR_HANDLE;
    char16_t* end = buffer + length;
    char16_t* rest =
        std::copy_n(text.data(), std::min(text.size(), static_cast<std::size_t>(length)), buffer);
    std::fill(rest, end, u'\0');
    return 0;
}

char16_t* handOut(std::u16string_view text) {
    auto* copy = static_cast<char16_t*>(std::malloc((text.size() + 1) * sizeof(char16_t)));
    if (!copy) throw std::bad_alloc();
    *std::ranges::remove_copy(text, copy, u'\0').out = u'\0';  // a zero in a value would hide the others
    return copy;
}

void* handOutBytes(std::span<const std::byte> bytes) {
    void* copy = std::malloc(bytes.size());
    if (!copy) throw std::bad_alloc();
    return std::memcpy(copy, bytes.data(), bytes.size());
}

void copyError(std::u16string_view text, char16_t* buffer) {
    constexpr std::int32_t size = 256;
    if (buffer) copyText(text.substr(0, size - 1), buffer, size);
}

}  // namespace rowvane
