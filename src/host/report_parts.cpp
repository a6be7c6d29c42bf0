#include "core/describe.h"
#include "core/instance.h"
#include "data/table_statement.h"

namespace rowvane {

RVObject* reportPart(RVInstance& instance, std::u16string_view prefix) {
    static RVTable table;  // without state: it works on the instance of the context
    if (prefix == u"detail") return instance.detail.get();
    if (prefix == u"footer") return instance.footer.get();
    if (prefix == u"summary") return instance.summary.get();
    if (prefix == u"header") return instance.headers.front().get();
    if (prefix == u"table") return instance.table ? &table : nullptr;
    return nullptr;
}

}  // namespace rowvane
