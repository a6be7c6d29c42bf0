#include "html/page/served_pages.h"

#include "core/instance.h"

namespace rowvane {

ServedPages& servedPages(RVInstance& instance) {
    if (!instance.servedPages) instance.servedPages = makeOwned<ServedPages>();
    return *instance.servedPages;
}

}  // namespace rowvane
