#pragma once

#include <type_traits>

#include "host/api_frame.h"

// Adapts functions of the interface for a table. In a table, a function stores its result in an argument, and
// returns whether it could be called.

namespace rowvane {

template <typename Answer>
void storeIn(Answer* target, std::type_identity_t<Answer> answer) {
    if (target) *target = answer;
}

// `slot<rvInsertRow>` has the arguments of rvInsertRow, and a pointer for its result.
template <auto function, typename = decltype(function)>
struct Slot;
template <auto function, typename Answer, typename... Arguments>
struct Slot<function, Answer (*)(RVHandle, Arguments...)> {
    // If the control doesn't exist, a result that is a pointer isn't changed.
    static int32_t call(RVHandle control, Arguments... arguments, Answer* answer) {
        if (!findControl(control)) {
            if constexpr (!std::is_pointer_v<Answer>) storeIn(answer, Answer{RV_ERR_NO_REPORT});
            return 0;
        }
        storeIn(answer, function(control, arguments...));
        return 1;
    }
    // Calls the function without returning its result.
    static int32_t run(RVHandle control, Arguments... arguments) {
        if (!findControl(control)) return 0;
        function(control, arguments...);
        return 1;
    }
};
template <auto function>
constexpr auto slot = &Slot<function>::call;
template <auto function>
constexpr auto silentSlot = &Slot<function>::run;

}  // namespace rowvane
