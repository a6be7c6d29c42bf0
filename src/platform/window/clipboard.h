#pragma once

#include <optional>
#include <string>

#include "platform/draw/image.h"

namespace rowvane {

// The clipboard of the current thread. Threads have separate clipboards, so that the users of a server don't
// see each other's data. A desktop synchronizes it with the system clipboard.
class Clipboard {
 public:
    static void setText(std::u16string text);
    static std::optional<std::u16string> text();
    // Setting a picture deletes the text, and setting a text deletes the picture.
    static void setPicture(Image picture);
    static std::optional<Image> picture();
    static void clear();
};

}  // namespace rowvane
