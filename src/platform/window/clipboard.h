#pragma once

#include <optional>
#include <string>

namespace rowvane {

// What was copied last in this thread: people who work in different threads of a server don't see each
// other's texts. A desktop that joins it to its own clipboard sets and reads it from outside.
class Clipboard {
 public:
    // While another program holds the clipboard, nothing can be read or written.
    static void setBusy(bool busy);

    static bool setText(std::u16string text);
    static std::optional<std::u16string> text();
    static void clear();
};

}  // namespace rowvane
