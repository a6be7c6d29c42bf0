#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// A mouse pointer: a system cursor (32512 arrow, 32513 text, 32514 wait, …), a cursor of the library (less
// than 32512), or a cursor from a file.
struct Cursor {
    int id = 0;
    std::u16string file;

    explicit operator bool() const { return id != 0 || !file.empty(); }
    bool operator==(const Cursor&) const = default;
};
inline constexpr int arrowCursor = 32512;
inline constexpr int textCursor = 32513;
inline constexpr int waitCursor = 32514;

// Returns an empty cursor if the file doesn't exist.
Cursor shrLoadCursor(std::u16string_view file);
const Cursor& currentCursor();
Cursor setCursor(Cursor cursor);  // returns the previous cursor

}  // namespace rowvane
