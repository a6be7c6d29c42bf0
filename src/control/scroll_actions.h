#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

enum class ScrollAction : std::uint8_t {
    ToRow,  // from 0
    NextRow,
    PriorRow,
    NextPage,
    PriorPage,
    FirstCell,
    LastCell,
    FirstColumn,
    LastColumn,
    ToColumn,
};

// Makes another cell the current one and brings it into sight. Nothing happens when there is none, the typed
// text is refused or the owner wants to stay. Answers the first row that can be seen, from 1; 0 for none.
int scroll(RVInstance&, ScrollAction, int argument = 0);

}  // namespace rowvane
