#pragma once

#include <gdk/gdk.h>

#include <cstdint>

// The number by which the library knows a key; 0 for one that it has no use for.
std::int32_t keyNumber(const GdkEventKey& event);
// Whether a key moves in a text or changes it without typing a sign.
bool editsText(guint symbol);
// Shift, control and alt, as RVHeldKeys.
std::int32_t heldKeys(GdkModifierType state);
