#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

#include "rowvane/export_settings.h"

// The export and import settings of a report, as host programs see them. The statements of a definition fill
// in these objects. Host programs can create their own: see rowvane/export_settings.h.

namespace rowvane {

// The caller gets one reference to the result.
IRV_String* newText(std::u16string_view);
RVStringPtr heldText(std::u16string_view);

#define TEXT(name)                              \
 public:                                        \
    IRV_String* Get##name() override {          \
        return name##_.Get();                   \
    }                                           \
    void Set##name(IRV_String* text) override { \
        name##_ = RVStringPtr(text);            \
    }                                           \
                                                \
 private:                                       \
    RVStringPtr name##_;

#define NUMBER(name, start)                  \
 public:                                     \
    int32_t Get##name() override {           \
        return name##_;                      \
    }                                        \
    void Set##name(int32_t value) override { \
        name##_ = value;                     \
    }                                        \
    int32_t& name() {                        \
        return name##_;                      \
    }                                        \
                                             \
 private:                                    \
    int32_t name##_ = start;

template <typename Interface>
class Template : public Interface {
 public:
    Interface* FindByName(const IRV_String* name) override {
        for (Interface* each = this; each && name; each = each->Next())
            if (each->GetName() && each->GetName()->Compare(name) == 0) return each;
        return nullptr;
    }
    Interface* Next() override { return next_; }
    Interface* Prev() override { return previous_; }
    void SetNext(Interface* next) override { next_ = next; }
    void SetPrev(Interface* previous) override { previous_ = previous; }
    void InsertAfter(Interface* added) override {
        if (!added) return;
        added->SetPrev(this);
        added->SetNext(next_);
        if (next_) next_->SetPrev(added);
        next_ = added;
    }
    void InsertBefore(Interface* added) override {
        if (!added) return;
        added->SetPrev(previous_);
        added->SetNext(this);
        if (previous_) previous_->SetNext(added);
        previous_ = added;
    }
    void Remove() override {
        if (previous_) previous_->SetNext(next_);
        if (next_) next_->SetPrev(previous_);
        delete this;
    }

 protected:
    virtual ~Template() = default;

 private:
    Interface *next_ = nullptr, *previous_ = nullptr;

    TEXT(Name)
    TEXT(Comment)
};

class CRV_ExportDataXMLTemplate final : public Template<IRV_ExportDataXMLTemplate> {
    TEXT(XML)
    TEXT(Encoding)
    TEXT(PublicId)
    TEXT(SystemId)
    TEXT(InternalSubset)
    TEXT(Options)
};

class CRV_ExportDataXHTMLTemplate final : public Template<IRV_ExportDataXHTMLTemplate> {
    TEXT(XHTML)
};

// Lists that belong together, and are destroyed together.
struct TemplateLists {
    virtual ~TemplateLists() = default;
    std::atomic<std::uint32_t> references = 1;
};

class CRV_DataTemplateList : public IRV_DataTemplateList {
 public:
    CRV_DataTemplateList(TemplateLists& row, std::int32_t id, CRV_DataTemplateList* previous = nullptr)
        : row_(row), id_(id), previous_(previous) {
        if (previous) previous->next_ = this;
    }

    IRV_DataTemplateList* FindById(std::int32_t id) override {
        CRV_DataTemplateList* each = this;
        while (each && each->id_ != id) each = each->next_;
        return each;
    }
    IRV_DataTemplate* GetValue() override { return first_; }
    void SetValue(IRV_DataTemplate* first) override { first_ = first; }
    IRV_DataTemplateList* Next() override { return next_; }
    IRV_DataTemplateList* Prev() override { return previous_; }
    void* GetProperties() override { return nullptr; }
    std::uint32_t AddRef() override { return ++row_.references; }
    std::uint32_t Release() override {
        std::uint32_t left = --row_.references;
        if (!left) delete &row_;
        return left;
    }

 private:
    TemplateLists& row_;
    const std::int32_t id_;
    CRV_DataTemplateList *previous_, *next_ = nullptr;
    IRV_DataTemplate* first_ = nullptr;

    TEXT(Name)
    TEXT(Text)
};

template <typename Interface>
class OwningList : public CRV_DataTemplateList {
 public:
    using CRV_DataTemplateList::CRV_DataTemplateList;
    ~OwningList() { removeAll(); }

    Interface* first() { return static_cast<Interface*>(GetValue()); }
    void append(Interface& added) {
        Interface* last = first();
        if (!last) return SetValue(&added);
        while (last->Next()) last = last->Next();
        last->InsertAfter(&added);
    }
    void removeAll() {
        for (Interface* each = first(); each;) std::exchange(each, each->Next())->Remove();
        SetValue(nullptr);
    }
};

using CRV_ExportDataXHTMLTemplateList = OwningList<IRV_ExportDataXHTMLTemplate>;

class CRV_ExportDataXMLTemplateList final : public OwningList<IRV_ExportDataXMLTemplate>,
                                            public IRV_ExportDataXMLTemplateListProp {
 public:
    using OwningList::OwningList;
    void* GetProperties() override { return static_cast<IRV_ExportDataXMLTemplateListProp*>(this); }

    NUMBER(HeadGroupsValue, 1)
    TEXT(HeadGroupsText)
    NUMBER(IncludeWhitespaceValue, 0)
    TEXT(IncludeWhitespaceText)
    NUMBER(MetaDataType, 0)
    NUMBER(SaveMetaData, 0)
};

class CRV_ExportDataPDF final : public CRV_DataTemplateList, public IRV_ExportDataPDFProperties {
 public:
    using CRV_DataTemplateList::CRV_DataTemplateList;
    void* GetProperties() override { return static_cast<IRV_ExportDataPDFProperties*>(this); }

    NUMBER(Method, 0)
    NUMBER(DistillValue, 0)
    TEXT(DistillText)
    NUMBER(XslfopValue, 0)
    TEXT(XslfopText)
};

#undef TEXT
#undef NUMBER

struct ExportLists final : TemplateLists {
    CRV_ExportDataXMLTemplateList xml{*this, 0};
    CRV_ExportDataPDF pdf{*this, 1, &xml};
    CRV_ExportDataXHTMLTemplateList xhtml{*this, 2, &pdf};
};

// Holds a reference to lists.
template <typename Lists>
class ListsPtr {
 public:
    explicit ListsPtr(Lists* adopted = nullptr) : lists_(adopted) {}
    ListsPtr(const ListsPtr& other) : lists_(other.lists_) {
        if (lists_) ++lists_->references;
    }
    ListsPtr& operator=(ListsPtr other) {
        std::swap(lists_, other.lists_);
        return *this;
    }
    ~ListsPtr() {
        if (lists_ && --lists_->references == 0) delete lists_;
    }
    explicit operator bool() const { return lists_ != nullptr; }
    Lists* operator->() const { return lists_; }

 private:
    Lists* lists_;
};

// Uses the templates of an export, including later changes, until the host program sets others.
class CRV_ImportDataXMLTemplateList final : public CRV_DataTemplateList {
 public:
    CRV_ImportDataXMLTemplateList(TemplateLists& row, ListsPtr<ExportLists> exports)
        : CRV_DataTemplateList(row, 0), exports_(std::move(exports)) {}

    IRV_DataTemplate* GetValue() override {
        return exports_ ? exports_->xml.GetValue() : CRV_DataTemplateList::GetValue();
    }
    void SetValue(IRV_DataTemplate* first) override {
        exports_ = ListsPtr<ExportLists>();
        CRV_DataTemplateList::SetValue(first);
    }

 private:
    ListsPtr<ExportLists> exports_;
};

struct ImportLists final : TemplateLists {
    explicit ImportLists(ListsPtr<ExportLists> exports = ListsPtr<ExportLists>())
        : xml(*this, std::move(exports)) {}
    CRV_ImportDataXMLTemplateList xml;
};

}  // namespace rowvane
