#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Does what people asked for on a page: takes over what they changed there, and then performs an action,
// "PageNext" or "Update"; an empty name only takes over. 0 and above is success. Otherwise -1 a row is gone
// or the work failed, -2 the control can't do this, -4 its owner refused, -5 no such action, a context in
// another form, or a value that was refused.
int performPostedAction(RVInstance&, std::u16string_view action, std::u16string_view context);

}  // namespace rowvane
