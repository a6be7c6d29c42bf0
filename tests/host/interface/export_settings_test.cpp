#include "rowvane/export_settings.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::uint32_t referencesOf(const RVStringPtr& text) {
    text.Get()->AddRef();
    return text.Get()->Release();
}

std::u16string textOf(IRV_String* text) {
    return text ? text->GetText() : u"(none)";
}

template <typename Template>
Template* named(Template* made, const char16_t* name) {
    made->SetName(RVStringPtr(name).Get());
    return made;
}

}  // namespace

TEST(ExportSettings, ExistWhileAnyOfTheirListsIsReferenced) {
    RVStringPtr watched(u"watched");
    IRV_DataTemplateList* xml = CreateExportDataList();
    IRV_DataTemplateList* pdf = xml->FindById(1);
    IRV_DataTemplateList* xhtml = xml->FindById(2);
    ASSERT_TRUE(pdf && xhtml);
    EXPECT_EQ(xml->Next(), pdf);
    EXPECT_EQ(xhtml->Prev(), pdf);
    EXPECT_EQ(xhtml->FindById(1), nullptr);
    EXPECT_EQ(xhtml->GetProperties(), nullptr);

    auto* xmlSettings = static_cast<IRV_ExportDataXMLTemplateListProp*>(xml->GetProperties());
    auto* pdfSettings = static_cast<IRV_ExportDataPDFProperties*>(pdf->GetProperties());
    EXPECT_EQ(xmlSettings->GetHeadGroupsValue(), 1);
    EXPECT_EQ(xmlSettings->GetIncludeWhitespaceValue(), 0);
    xmlSettings->SetHeadGroupsText(watched.Get());
    pdfSettings->SetXslfopText(watched.Get());
    pdfSettings->SetMethod(1);
    xhtml->SetName(watched.Get());

    EXPECT_EQ(xhtml->AddRef(), 2u);
    EXPECT_EQ(xml->Release(), 1u);
    EXPECT_EQ(pdfSettings->GetMethod(), 1);
    EXPECT_EQ(referencesOf(watched), 4u);
    EXPECT_EQ(xhtml->Release(), 0u);
    EXPECT_EQ(referencesOf(watched), 1u);
}

TEST(ExportSettings, OwnTheirTemplates) {
    RVStringPtr document(u"<rows/>");
    IRV_DataTemplateList* list = CreateExportDataList();
    IRV_ExportDataXMLTemplate* second = named(CreateXMLTemplate(), u"second");
    IRV_ExportDataXMLTemplate* first = named(CreateXMLTemplate(), u"first");
    IRV_ExportDataXMLTemplate* nameless = CreateXMLTemplate();
    second->InsertBefore(first);
    first->InsertAfter(nameless);
    second->InsertAfter(named(CreateXMLTemplate(), u"third"));
    list->SetValue(first);

    IRV_DataTemplateList* import = CreateImportDataList();
    import->SetValue(first->GetImportView());
    auto* seen = static_cast<IRV_ImportDataXMLTemplate*>(import->GetValue());
    IRV_ImportDataXMLTemplate* third = seen->FindByName(RVStringPtr(u"third").Get());
    ASSERT_TRUE(third);
    EXPECT_EQ(third->Prev(), second);
    EXPECT_EQ(third->Next(), nullptr);
    EXPECT_EQ(seen->FindByName(RVStringPtr(u"fourth").Get()), nullptr);
    EXPECT_EQ(third->FindByName(RVStringPtr(u"first").Get()), nullptr);

    second->SetXML(document.Get());
    nameless->SetXML(document.Get());
    nameless->Remove();
    EXPECT_EQ(referencesOf(document), 2u);
    EXPECT_EQ(seen->Next(), second);
    EXPECT_EQ(textOf(seen->Next()->GetXML()), u"<rows/>");

    IRV_ExportDataXHTMLTemplate* page = named(CreateXHTMLTemplate(), u"page");
    page->InsertAfter(CreateXHTMLTemplate());
    page->Next()->SetXHTML(document.Get());
    list->FindById(2)->SetValue(page);

    EXPECT_EQ(import->Release(), 0u);
    EXPECT_EQ(referencesOf(document), 3u);
    EXPECT_EQ(list->Release(), 0u);
    EXPECT_EQ(referencesOf(document), 1u);
}

TEST(ExportSettings, CanSetATextToItself) {
    IRV_ExportDataXHTMLTemplate* page = named(CreateXHTMLTemplate(), u"page");
    page->SetName(page->GetName());
    EXPECT_EQ(textOf(page->GetName()), u"page");
    page->SetName(nullptr);
    EXPECT_EQ(page->GetName(), nullptr);
    page->Remove();
}

TEST(SharedTexts, AreAppendedWithoutChangingOtherTexts) {
    RVStringPtr left(u"row"), right(u"vane"), joined;
    joined.Append(left);
    EXPECT_EQ(joined.Get(), left.Get());
    joined.Append(right);
    EXPECT_TRUE(joined.Equals(RVStringPtr(u"rowvane")));
    EXPECT_EQ(textOf(left.Get()), u"row");
    joined = left;
    left.Clear();
    EXPECT_EQ(textOf(joined.Get()), u"row");
    EXPECT_FALSE(joined.Equals(left));
    EXPECT_EQ(left.Concat(right).Get(), right.Get());
    EXPECT_EQ(RVStringPtr(static_cast<const char16_t*>(nullptr)).Get(), nullptr);
}
