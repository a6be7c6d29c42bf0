#pragma once

#include <gdk/gdk.h>

#include <cstdint>

// Returns the number of a key in the library, or 0 if the library doesn't use it.
std::int32_t keyNumber(const GdkEventKey& event);
// Returns whether a key moves the caret or changes text without typing a character.
bool editsText(guint symbol);
// Returns the state of Shift, Ctrl and Alt as RVHeldKeys.
std::int32_t heldKeys(GdkModifierType state);
