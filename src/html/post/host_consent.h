#pragma once

#include <string_view>

#include "core/notify.h"
#include "rowvane/web_pages.h"

namespace rowvane {

// What the owner of a control refuses as an action is refused in whichever way a page asks for it.

inline bool ownerRefuses(RVInstance& instance, std::u16string_view action) {
    return notifyHost(instance, RVNotifyCode::WebAction, {action}) == 1;
}

}  // namespace rowvane
