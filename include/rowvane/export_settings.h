#ifndef ROWVANE_EXPORT_SETTINGS_H
#define ROWVANE_EXPORT_SETTINGS_H

// Lists of export and import settings, for programs in C++.
//
// CreateExportDataList makes three lists in a row, found by their ids: XML with its templates, PDF, XHTML
// with its templates. CreateImportDataList makes the one that reads XML by the templates of an export list.
//
// - Lists and texts count their references. What a function makes has one, and Release ends it. The lists of
//   a row share their count, so that a reference to one keeps all.
// - Other calls answer objects without a new reference. Setters take one of their own; null is none.
// - The value of a list is its first template, the others follow that one. Templates end with their list; one
//   without a list ends with Remove. Before the first is removed, the list needs its new value, and so does
//   an import list that shows the same templates.
// - References may be counted on any thread, everything else belongs to one.

#include <utility>

#include "rowvane/rowvane.h"

// A text that several objects share; it never changes.
struct IRV_String {
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;
    virtual int32_t Compare(const IRV_String* other) const = 0;  // 0 when equal
    virtual const char16_t* GetText() const = 0;
    virtual IRV_String* Concat(const IRV_String* other) const = 0;  // a new one; null without memory

 protected:
    ~IRV_String() = default;
};

// Null for no text, or without memory.
extern "C" RV_API IRV_String* shrStringCreate(const char16_t* text);

// Holds a reference to a text, or nothing.
class RVStringPtr {
 public:
    RVStringPtr() = default;
    explicit RVStringPtr(const char16_t* text) : held_(shrStringCreate(text)) {}
    explicit RVStringPtr(IRV_String* string) : held_(string) {
        if (held_) held_->AddRef();
    }
    RVStringPtr(const RVStringPtr& other) : RVStringPtr(other.held_) {}
    RVStringPtr(RVStringPtr&& other) noexcept : held_(std::exchange(other.held_, nullptr)) {}
    RVStringPtr& operator=(RVStringPtr other) noexcept {
        std::swap(held_, other.held_);
        return *this;
    }
    ~RVStringPtr() {
        if (held_) held_->Release();
    }

    IRV_String* Get() const { return held_; }
    const char16_t* GetText() const { return held_ ? held_->GetText() : nullptr; }
    void Clear() { *this = RVStringPtr(); }
    bool Equals(const RVStringPtr& other) const {
        return held_ && other.held_ ? held_->Compare(other.held_) == 0 : held_ == other.held_;
    }
    // Both texts, one behind the other.
    RVStringPtr Concat(const RVStringPtr& other) const {
        if (!held_ || !other.held_) return held_ ? *this : other;
        RVStringPtr both;
        both.held_ = held_->Concat(other.held_);
        return both;
    }
    void Append(const RVStringPtr& other) { *this = Concat(other); }

 private:
    IRV_String* held_ = nullptr;
};

// --- Templates -------------------------------------------------------------------------------------------

struct IRV_DataTemplate {
    virtual IRV_DataTemplate* FindByName(const IRV_String* name) = 0;  // from this one on
    virtual IRV_DataTemplate* Next() = 0;
    virtual IRV_DataTemplate* Prev() = 0;
    virtual IRV_String* GetName() = 0;
    virtual IRV_String* GetComment() = 0;

 protected:
    ~IRV_DataTemplate() = default;
};

// An XML template as the import sees it.
struct IRV_ImportDataXMLTemplate : IRV_DataTemplate {
    IRV_ImportDataXMLTemplate* FindByName(const IRV_String* name) override = 0;
    IRV_ImportDataXMLTemplate* Next() override = 0;
    IRV_ImportDataXMLTemplate* Prev() override = 0;
    virtual IRV_String* GetXML() = 0;
    virtual IRV_String* GetEncoding() = 0;
    virtual IRV_String* GetPublicId() = 0;
    virtual IRV_String* GetSystemId() = 0;
    virtual IRV_String* GetInternalSubset() = 0;
    virtual IRV_String* GetOptions() = 0;

 protected:
    ~IRV_ImportDataXMLTemplate() = default;
};

struct IRV_ExportDataXMLTemplate : IRV_ImportDataXMLTemplate {
    IRV_ExportDataXMLTemplate* FindByName(const IRV_String* name) override = 0;
    IRV_ExportDataXMLTemplate* Next() override = 0;
    IRV_ExportDataXMLTemplate* Prev() override = 0;
    virtual void InsertAfter(IRV_ExportDataXMLTemplate* added) = 0;
    virtual void InsertBefore(IRV_ExportDataXMLTemplate* added) = 0;
    virtual void Remove() = 0;
    virtual void SetNext(IRV_ExportDataXMLTemplate* next) = 0;
    virtual void SetPrev(IRV_ExportDataXMLTemplate* previous) = 0;
    virtual void SetName(IRV_String* text) = 0;
    virtual void SetComment(IRV_String* text) = 0;
    virtual void SetXML(IRV_String* text) = 0;
    virtual void SetEncoding(IRV_String* text) = 0;
    virtual void SetPublicId(IRV_String* text) = 0;
    virtual void SetSystemId(IRV_String* text) = 0;
    virtual void SetInternalSubset(IRV_String* text) = 0;
    virtual void SetOptions(IRV_String* text) = 0;
    IRV_ImportDataXMLTemplate* GetImportView() { return this; }

 protected:
    ~IRV_ExportDataXMLTemplate() = default;
};

struct IRV_ExportDataXHTMLTemplate : IRV_DataTemplate {
    IRV_ExportDataXHTMLTemplate* FindByName(const IRV_String* name) override = 0;
    IRV_ExportDataXHTMLTemplate* Next() override = 0;
    IRV_ExportDataXHTMLTemplate* Prev() override = 0;
    virtual void InsertAfter(IRV_ExportDataXHTMLTemplate* added) = 0;
    virtual void InsertBefore(IRV_ExportDataXHTMLTemplate* added) = 0;
    virtual void Remove() = 0;
    virtual void SetNext(IRV_ExportDataXHTMLTemplate* next) = 0;
    virtual void SetPrev(IRV_ExportDataXHTMLTemplate* previous) = 0;
    virtual void SetName(IRV_String* text) = 0;
    virtual void SetComment(IRV_String* text) = 0;
    virtual IRV_String* GetXHTML() = 0;
    virtual void SetXHTML(IRV_String* text) = 0;

 protected:
    ~IRV_ExportDataXHTMLTemplate() = default;
};

// --- Lists -----------------------------------------------------------------------------------------------

// A setting that may be an expression has a value and a text: that of the expression, or null.
struct IRV_DataTemplateList {
    virtual IRV_DataTemplateList* FindById(int32_t id) = 0;  // from this one on; 0 XML, 1 PDF, 2 XHTML
    // The first template: IRV_ExportDataXMLTemplate, IRV_ExportDataXHTMLTemplate, IRV_ImportDataXMLTemplate.
    virtual IRV_DataTemplate* GetValue() = 0;
    virtual void SetValue(IRV_DataTemplate* first) = 0;
    virtual IRV_String* GetName() = 0;  // of the template to use
    virtual IRV_String* GetText() = 0;  // of the expression that names it
    virtual void SetName(IRV_String* text) = 0;
    virtual void SetText(IRV_String* text) = 0;
    virtual IRV_DataTemplateList* Next() = 0;
    virtual IRV_DataTemplateList* Prev() = 0;
    // IRV_ExportDataXMLTemplateListProp or IRV_ExportDataPDFProperties; null for the other lists.
    virtual void* GetProperties() = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

 protected:
    ~IRV_DataTemplateList() = default;
};

struct IRV_ExportDataXMLTemplateListProp {
    virtual int32_t GetHeadGroupsValue() = 0;  // 1 at first
    virtual IRV_String* GetHeadGroupsText() = 0;
    virtual void SetHeadGroupsValue(int32_t value) = 0;
    virtual void SetHeadGroupsText(IRV_String* text) = 0;
    virtual int32_t GetIncludeWhitespaceValue() = 0;
    virtual IRV_String* GetIncludeWhitespaceText() = 0;
    virtual void SetIncludeWhitespaceValue(int32_t value) = 0;
    virtual void SetIncludeWhitespaceText(IRV_String* text) = 0;
    virtual int32_t GetMetaDataType() = 0;  // 0 none, 1 schema, 2 DTD
    virtual void SetMetaDataType(int32_t value) = 0;
    virtual int32_t GetSaveMetaData() = 0;  // 0 in the document, 1 in a file of its own
    virtual void SetSaveMetaData(int32_t value) = 0;

 protected:
    ~IRV_ExportDataXMLTemplateListProp() = default;
};

struct IRV_ExportDataPDFProperties {
    virtual int32_t GetMethod() = 0;  // 0 from the printed pages, 1 through XSL-FO
    virtual void SetMethod(int32_t value) = 0;
    virtual int32_t GetDistillValue() = 0;  // whether to use a PostScript printer of one's own
    virtual IRV_String* GetDistillText() = 0;
    virtual void SetDistillValue(int32_t value) = 0;
    virtual void SetDistillText(IRV_String* text) = 0;
    virtual int32_t GetXslfopValue() = 0;  // whether to print the document
    virtual IRV_String* GetXslfopText() = 0;
    virtual void SetXslfopValue(int32_t value) = 0;
    virtual void SetXslfopText(IRV_String* text) = 0;

 protected:
    ~IRV_ExportDataPDFProperties() = default;
};

// New and empty; null without memory.
extern "C" {
RV_API IRV_ExportDataXMLTemplate* CreateXMLTemplate();
RV_API IRV_ExportDataXHTMLTemplate* CreateXHTMLTemplate();
RV_API IRV_DataTemplateList* CreateExportDataList();
RV_API IRV_DataTemplateList* CreateImportDataList();
}

// A page of the report with one row, as XML, and its style sheet, "Stylesheet" with a "rule" for each rule.
// What a program changes in the page holds for all pages of the report, once "export.xhtml" has it as a
// template: a style, the type of an input, any attribute ("onclick" takes the place of what the page does).
// The caller releases both. 0; -5 for a report without such a page.
extern "C" RV_API int32_t rvBuildXHTMLTemplate(RVHandle control, IRV_String** page, IRV_String** rules);

// The encoding of XML documents whose template names none; the caller releases the text.
extern "C" RV_API void rvXMLGetDefaultEncoding(IRV_String** encoding);

#endif
