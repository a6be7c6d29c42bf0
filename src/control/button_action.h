#pragma once

#include <cstdint>

namespace rowvane {

class RVButtonGob;
class RVInstance;

// What a button of the report does when it is pressed on a row, from 0. The owner is asked first and told
// afterwards, unless the button keeps it to itself. Throws InstanceDestroyed.
void rvButtonAction(RVInstance&, const RVButtonGob&, std::int32_t row);

// Asks the owner in the same way before people do that without a button.
bool mayRunAction(RVInstance&, std::int32_t action);
// By its number in definitions, without a question.
std::intptr_t reload(RVInstance&);
std::intptr_t runAction(RVInstance&, std::int32_t action);

}  // namespace rowvane
