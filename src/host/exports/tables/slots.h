#pragma once

#include <type_traits>

#include "host/api_frame.h"

// The functions of a table are those of the interface, with their answer put aside: each answers only whether
// it could start.

namespace rowvane {

template <typename Answer>
void give(Answer* target, std::type_identity_t<Answer> answer) {
    if (target) *target = answer;
}

// `slot<rvInsertRow>` is called with a control, the other arguments and a place for the answer.
template <auto function, typename = decltype(function)>
struct Slot;
template <auto function, typename Answer, typename... Arguments>
struct Slot<function, Answer (*)(RVHandle, Arguments...)> {
    // A text or handle of no control stays as it was.
    static int32_t call(RVHandle control, Arguments... arguments, Answer* answer) {
        if (!findControl(control)) {
            if constexpr (!std::is_pointer_v<Answer>) give(answer, Answer{RV_ERR_NO_REPORT});
            return 0;
        }
        give(answer, function(control, arguments...));
        return 1;
    }
    // Where nobody asks for the answer.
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
