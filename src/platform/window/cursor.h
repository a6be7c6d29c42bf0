#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// A mouse pointer: one of the system (32512 arrow, 32513 text, 32514 wait, …), one of the library's own
// (below 32512), or one from a file.
struct Cursor {
    int id = 0;
    std::u16string file;

    explicit operator bool() const { return id != 0 || !file.empty(); }
    bool operator==(const Cursor&) const = default;
};
inline constexpr int arrowCursor = 32512;
inline constexpr int textCursor = 32513;
inline constexpr int waitCursor = 32514;

// No cursor when the file is missing.
Cursor shrLoadCursor(std::u16string_view file);
const Cursor& currentCursor();
Cursor setCursor(Cursor cursor);  // answers the one before

}  // namespace rowvane
