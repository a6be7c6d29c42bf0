/*
 * Keeps the current mouse pointer in the shared window state and tells the desktop about it only
 * when it really changes.
 */
#include "platform/window/cursor.h"

#include <filesystem>
#include <utility>

#include "platform/text/text.h"
#include "platform/window/window_state.h"

namespace rowvane {

Cursor shrLoadCursor(std::u16string_view file) {
    std::error_code error;
    // With an error code, is_regular_file returns false on failure instead of throwing.
    if (file.empty() || !std::filesystem::is_regular_file(toUtf8(file), error)) return {};
    return {0, std::u16string(file)};
}

const Cursor& currentCursor() {
    return windowThread().cursor;
}

Cursor setCursor(Cursor cursor) {
    WindowThread& thread = windowThread();
    Cursor old = std::exchange(thread.cursor, std::move(cursor));
    if (thread.desktop && old != thread.cursor) thread.desktop->cursorChanged(thread.cursor);
    return old;
}

}  // namespace rowvane
