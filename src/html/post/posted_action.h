#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Applies the changes that the user made on a page, then executes an action, such as "PageNext" or "Update".
// An empty name only applies the changes. Returns 0 or a positive number, or an `RVWebActionResult`
// (rowvane/web_pages.h). After a failure, the control has a message with the reason.
int performPostedAction(RVInstance&, std::u16string_view action, std::u16string_view context);

}  // namespace rowvane
