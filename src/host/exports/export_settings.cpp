#include "rowvane/export_settings.h"

#include <atomic>
#include <string>

#include "host/api_frame.h"

using rowvane::guarded;

namespace {

class SharedText final : public IRV_String {
 public:
    explicit SharedText(std::u16string text) : text_(std::move(text)) {}

    uint32_t AddRef() override { return ++references_; }
    uint32_t Release() override {
        uint32_t left = --references_;
        if (!left) delete this;
        return left;
    }
    int32_t Compare(const IRV_String* other) const override { return text_.compare(other->GetText()); }
    const char16_t* GetText() const override { return text_.c_str(); }
    IRV_String* Concat(const IRV_String* other) const override {
        return guarded([&]() -> IRV_String* { return new SharedText(text_ + other->GetText()); });
    }

 private:
    ~SharedText() = default;

    const std::u16string text_;
    std::atomic<uint32_t> references_ = 1;
};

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

class XMLTemplate final : public Template<IRV_ExportDataXMLTemplate> {
    TEXT(XML)
    TEXT(Encoding)
    TEXT(PublicId)
    TEXT(SystemId)
    TEXT(InternalSubset)
    TEXT(Options)
};

class XHTMLTemplate final : public Template<IRV_ExportDataXHTMLTemplate> {
    TEXT(XHTML)
};

// Lists in a row live and die together.
struct Chain {
    virtual ~Chain() = default;
    std::atomic<uint32_t> references = 1;
};

class CRV_DataTemplateList : public IRV_DataTemplateList {
 public:
    CRV_DataTemplateList(Chain& chain, int32_t id, CRV_DataTemplateList* previous = nullptr)
        : chain_(chain), id_(id), previous_(previous) {
        if (previous) previous->next_ = this;
    }

    IRV_DataTemplateList* FindById(int32_t id) override {
        CRV_DataTemplateList* each = this;
        while (each && each->id_ != id) each = each->next_;
        return each;
    }
    IRV_DataTemplate* GetValue() override { return first_; }
    void SetValue(IRV_DataTemplate* first) override { first_ = first; }
    IRV_DataTemplateList* Next() override { return next_; }
    IRV_DataTemplateList* Prev() override { return previous_; }
    void* GetProperties() override { return nullptr; }
    uint32_t AddRef() override { return ++chain_.references; }
    uint32_t Release() override {
        uint32_t left = --chain_.references;
        if (!left) delete &chain_;
        return left;
    }

 private:
    Chain& chain_;
    const int32_t id_;
    CRV_DataTemplateList *previous_, *next_ = nullptr;
    IRV_DataTemplate* first_ = nullptr;

    TEXT(Name)
    TEXT(Text)
};

template <typename Interface>
class OwningList : public CRV_DataTemplateList {
 public:
    using CRV_DataTemplateList::CRV_DataTemplateList;
    ~OwningList() {
        for (auto* each = static_cast<Interface*>(GetValue()); each;)
            std::exchange(each, each->Next())->Remove();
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

struct ExportChain final : Chain {
    CRV_ExportDataXMLTemplateList xml{*this, 0};
    CRV_ExportDataPDF pdf{*this, 1, &xml};
    CRV_ExportDataXHTMLTemplateList xhtml{*this, 2, &pdf};
};

struct ImportChain final : Chain {
    CRV_DataTemplateList xml{*this, 0};
};

}  // namespace

IRV_String* shrStringCreate(const char16_t* text) {
    return guarded([=]() -> IRV_String* { return text ? new SharedText(text) : nullptr; });
}

IRV_ExportDataXMLTemplate* CreateXMLTemplate() {
    return guarded([]() -> IRV_ExportDataXMLTemplate* { return new XMLTemplate; });
}

IRV_ExportDataXHTMLTemplate* CreateXHTMLTemplate() {
    return guarded([]() -> IRV_ExportDataXHTMLTemplate* { return new XHTMLTemplate; });
}

IRV_DataTemplateList* CreateExportDataList() {
    return guarded([]() -> IRV_DataTemplateList* { return &(new ExportChain)->xml; });
}

IRV_DataTemplateList* CreateImportDataList() {
    return guarded([]() -> IRV_DataTemplateList* { return &(new ImportChain)->xml; });
}
