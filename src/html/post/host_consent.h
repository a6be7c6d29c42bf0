#pragma once

#include <string_view>

#include "core/notify.h"
#include "rowvane/web_pages.h"

namespace rowvane {

// Returns whether an event handler refuses an action. Call this for every action that a page requests,
// whatever form the request has.
inline bool hostRefuses(RVInstance& instance, std::u16string_view action) {
    return notifyHost(instance, RVNotifyCode::WebAction, {action}) == 1;
}

}  // namespace rowvane
