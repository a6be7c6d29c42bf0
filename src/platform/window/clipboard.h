#pragma once

#include <optional>
#include <string>

#include "platform/draw/image.h"

namespace rowvane {

// What was copied last in this thread: people who work in different threads of a server don't see each
// other's texts. A desktop joins it to its own clipboard.
class Clipboard {
 public:
    static void setText(std::u16string text);
    static std::optional<std::u16string> text();
    // A text takes the place of a picture, and a picture that of a text.
    static void setPicture(Image picture);
    static std::optional<Image> picture();
    static void clear();
};

}  // namespace rowvane
