#pragma once

#include <utility>

#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace rowvane {

// People see that they have to wait, as long as it lives.
class RVCursor {
 public:
    RVCursor() : before_(setCursor({.id = waitCursor, .file = {}})) {}
    ~RVCursor() { setCursor(std::move(before_)); }
    RVCursor(const RVCursor&) = delete;
    RVCursor& operator=(const RVCursor&) = delete;

 private:
    Cursor before_;
};

}  // namespace rowvane
