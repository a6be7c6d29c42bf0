#pragma once

namespace rowvane {

// Handwriting needs a recognizer of the operating system, and here there is none: an ink column is edited as
// plain text, and stored ink stays as it is.
constexpr bool inkIsAvailable() {
    return false;
}

}  // namespace rowvane
