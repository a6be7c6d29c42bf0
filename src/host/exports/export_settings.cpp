#include "rowvane/export_settings.h"

#include "host/api_frame.h"
#include "xhtml/xhtml_page.h"
#include "xml/template_lists.h"

using namespace rowvane;

IRV_String* shrStringCreate(const char16_t* text) {
    return guarded([=]() -> IRV_String* { return text ? newText(text) : nullptr; });
}

IRV_ExportDataXMLTemplate* CreateXMLTemplate() {
    return guarded([]() -> IRV_ExportDataXMLTemplate* { return new CRV_ExportDataXMLTemplate; });
}

IRV_ExportDataXHTMLTemplate* CreateXHTMLTemplate() {
    return guarded([]() -> IRV_ExportDataXHTMLTemplate* { return new CRV_ExportDataXHTMLTemplate; });
}

IRV_DataTemplateList* CreateExportDataList() {
    return guarded([]() -> IRV_DataTemplateList* { return &(new ExportLists)->xml; });
}

IRV_DataTemplateList* CreateImportDataList() {
    return guarded([]() -> IRV_DataTemplateList* { return &(new ImportLists)->xml; });
}

int32_t rvBuildXHTMLTemplate(RVHandle control, IRV_String** page, IRV_String** rules) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        const auto built = buildXhtmlTemplate(instance);
        if (!built || !page) return RV_ERR_HANDLE;
        *page = newText(built->page);
        if (rules) *rules = newText(built->rules);
        return 0;
    });
}

void rvXMLGetDefaultEncoding(IRV_String** encoding) {
    if (encoding) *encoding = shrStringCreate(u"UTF-16LE");
}
