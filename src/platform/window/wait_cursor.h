#pragma once

#include <utility>

#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace rowvane {

// Shows the wait cursor as long as the object exists.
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
