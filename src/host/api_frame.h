#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>

#include "core/library_call.h"
#include "core/rows/blob_bytes.h"
#include "platform/window/window.h"
#include "rowvane/rowvane.h"

// Code that all exported functions share. Handles are looked up and never used as pointers, and no exception
// leaves the library.

namespace rowvane {

class RVInstance;

RVInstance& rowsOwner(RVInstance&);  // data/exchange/sharing.h
RVHandle handleOf(const RVInstance&);
RVHandle handleOf(WindowHandle);
// Returns the window of a handle, or none for a control without one.
WindowHandle windowOf(RVHandle);
// Returns the control for a handle of either kind, or null if it no longer exists.
RVInstance* findControl(RVHandle);
// Prepares a control that has no window when it is first used. Updates the rows of a nested report.
void setUpIfNeeded(RVInstance&);

// Stores a message for rvGetMessageText.
void keepMessage(RVInstance&, std::u16string_view);

// The result of a call that fails: an error code, null if the function returns a pointer, or false if it
// returns a truth value.
template <typename Answer>
Answer refusal(int code) {
    if constexpr (std::is_pointer_v<Answer> || std::is_same_v<Answer, bool>)
        return {};
    else
        return code;
}

// Calls `work`, and returns `refusal()` if it throws an exception.
template <typename Work>
auto guarded(Work work) noexcept -> decltype(work()) {
    const LibraryCall call;
    try {
        return work();
    } catch (...) {  // an event handler has destroyed the control, or there isn't enough memory
        return refusal<decltype(work())>(RV_ERR_FAILED);
    }
}

// Calls `work` with the control of a handle. Use this for functions that change neither rows nor the
// definition. Host programs can also call them while an expression is evaluated.
template <typename Work>
auto askControl(RVHandle handle, Work work) noexcept {
    using Answer = std::invoke_result_t<Work, RVInstance&>;
    return guarded([&]() -> Answer {
        RVInstance* instance = findControl(handle);
        if (!instance) return refusal<Answer>(RV_ERR_HANDLE);
        setUpIfNeeded(*instance);
        try {
            return work(*instance);
        } catch (const DocumentLost&) {
            keepMessage(*instance, DocumentLost::message);
            return refusal<Answer>(RV_ERR_FAILED);
        }
    });
}
// Calls `work` with the control of a handle. `work` can change the control, so the call fails while an
// expression is evaluated.
template <typename Work>
auto withControl(RVHandle handle, Work work) noexcept {
    using Answer = std::invoke_result_t<Work, RVInstance&>;
    return askControl(handle, [&](RVInstance& instance) -> Answer {
        return isInHostCallback(instance) ? refusal<Answer>(RV_ERR_FAILED) : work(instance);
    });
}
// These functions do the same with the control that owns the rows.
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
// Copies a text to the caller's buffer, and fills the rest with zeros. Returns 0, or RV_ERR_HANDLE without a
// buffer.
std::int32_t copyText(std::u16string_view text, char16_t* buffer, std::int32_t length);
// Returns a copy of the text, which the caller frees with rvStgFree.
char16_t* handOut(std::u16string_view text);
// Returns a copy of the bytes, which the caller frees with rvFreeBlob.
void* handOutBytes(std::span<const std::byte> bytes);
// Copies an error message to a buffer of 256 characters, unless the buffer is null.
void copyError(std::u16string_view text, char16_t* buffer);

}  // namespace rowvane
