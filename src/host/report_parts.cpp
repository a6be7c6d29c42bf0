#include "host/report_parts.h"
#include "core/definition/describe.h"
#include "core/definition/statement.h"
#include "core/instance.h"
#include "core/rich_text.h"
#include "data/retrieve/table_statement.h"
#include "objects/tree_settings.h"

namespace rowvane {

RVObject* reportPart(RVInstance& instance, std::u16string_view prefix) {
    static RVTable table;  // has no state: it uses the control of the context
    if (prefix == u"detail") return instance.detail.get();
    if (prefix == u"footer") return instance.footer.get();
    if (prefix == u"summary") return instance.summary.get();
    if (prefix == u"header") return instance.headers.front().get();
    if (prefix == u"table") return instance.table ? &table : nullptr;
    if (prefix == u"tree") return instance.tree.get();
    return settingsOf(instance, prefix);
}

RVSettings* settingsOf(RVInstance& instance, std::u16string_view keyword) {
    for (auto& settings : instance.settings)
        if (settings->keyword() == keyword) return settings.get();
    const Statement* statement = findStatement(keyword);
    if (keyword == u"richtext")
        instance.settings.push_back(std::make_unique<RVRichTextSettings>());
    else if (statement && statement->defaults)
        instance.settings.push_back(statement->defaults(instance));
    else
        return nullptr;
    return instance.settings.back().get();
}

}  // namespace rowvane
