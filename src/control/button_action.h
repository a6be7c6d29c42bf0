#pragma once

#include <cstdint>

namespace rowvane {

class RVButtonGob;
class RVInstance;

// Runs the action of a button that was pressed in a row, from 0. Unless the button suppresses events, the
// event handler can refuse the action, and is notified afterwards. Throws InstanceDestroyed.
void rvButtonAction(RVInstance&, const RVButtonGob&, std::int32_t row);

// Asks the event handler for permission, for an action that the user starts without a button.
bool mayRunAction(RVInstance&, std::int32_t action);
// Runs an action by its number in definitions, without asking the event handler.
std::intptr_t reload(RVInstance&);
std::intptr_t runAction(RVInstance&, std::int32_t action);

}  // namespace rowvane
