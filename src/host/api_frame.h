#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>

#include "core/library_call.h"
#include "platform/window/window.h"
#include "rowvane/rowvane.h"

// What all exported functions share: a handle is looked up, never followed, and no exception gets out.

namespace rowvane {

class RVInstance;

RVInstance& rowsOwner(RVInstance&);  // data/exchange/sharing.h
RVHandle handleOf(const RVInstance&);
RVHandle handleOf(WindowHandle);
// The window that a handle names; none for a control without one.
WindowHandle windowOf(RVHandle);
// The live control behind a handle of either kind; null when it is gone.
RVInstance* findControl(RVHandle);
// Makes a data store of a definition that has no window, and brings a report inside another one the rows that
// it shows now.
void setUpIfNeeded(RVInstance&);

// A call that fails answers a code, or null where it answers a pointer.
template <typename Answer>
Answer refusal(int code) {
    if constexpr (std::is_pointer_v<Answer>)
        return nullptr;
    else
        return code;
}

template <typename Work>
auto guarded(Work work) noexcept -> decltype(work()) {
    const LibraryCall call;
    try {
        return work();
    } catch (...) {  // the owner ended the control meanwhile, or there is no memory
        return refusal<decltype(work())>(RV_ERR_FAILED);
    }
}

// Asks the control behind a handle. Such calls change neither rows nor definition, so that functions may use
// them while an expression calls them.
template <typename Work>
auto askControl(RVHandle handle, Work work) noexcept {
    using Answer = std::invoke_result_t<Work, RVInstance&>;
    return guarded([&]() -> Answer {
        RVInstance* instance = findControl(handle);
        if (!instance) return refusal<Answer>(RV_ERR_HANDLE);
        setUpIfNeeded(*instance);
        return work(*instance);
    });
}
// Works on it in any way; refused while one of its expressions is evaluated.
template <typename Work>
auto withControl(RVHandle handle, Work work) noexcept {
    using Answer = std::invoke_result_t<Work, RVInstance&>;
    return askControl(handle, [&](RVInstance& instance) -> Answer {
        return isInHostCallback(instance) ? refusal<Answer>(RV_ERR_FAILED) : work(instance);
    });
}
// The same for the control that owns the rows.
template <typename Work>
auto askRows(RVHandle handle, Work work) noexcept {
    return askControl(handle, [&](RVInstance& instance) { return work(rowsOwner(instance)); });
}
template <typename Work>
auto withRows(RVHandle handle, Work work) noexcept {
    return withControl(handle, [&](RVInstance& instance) { return work(rowsOwner(instance)); });
}

inline std::u16string_view textOf(const char16_t* text) {
    return text ? std::u16string_view(text) : std::u16string_view();
}
// Fills the caller's buffer, with zeros behind the text. 0, or -5 without a buffer.
std::int32_t copyText(std::u16string_view text, char16_t* buffer, std::int32_t length);
// A text for the caller, who gives it to rvStgFree.
char16_t* handOut(std::u16string_view text);
// Bytes for rvFreeBlob.
void* handOutBytes(std::span<const std::byte> bytes);
// Errors go into buffers of 256 characters, where there is one.
void copyError(std::u16string_view text, char16_t* buffer);

}  // namespace rowvane
