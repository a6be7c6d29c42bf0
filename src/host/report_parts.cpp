#include "host/report_parts.h"
#include "core/describe.h"
#include "core/instance.h"
#include "core/rich_text.h"
#include "data/table_statement.h"
#include "objects/tree_settings.h"
#include "xml/export_settings.h"
#include "xml/web_settings.h"

namespace rowvane {

RVObject* reportPart(RVInstance& instance, std::u16string_view prefix) {
    static RVTable table;  // without state: it works on the instance of the context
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
    std::unique_ptr<RVSettings> made = makeWebSettings(keyword);
    if (keyword == u"richtext") made = std::make_unique<RVRichTextSettings>();
    if (!made) made = makeExportSettings(instance, keyword);
    if (!made) return nullptr;
    instance.settings.push_back(std::move(made));
    return instance.settings.back().get();
}

}  // namespace rowvane
