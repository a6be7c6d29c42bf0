#include "xml/template_lists.h"

#include <string>

namespace rowvane {

namespace {

class SharedText final : public IRV_String {
 public:
    explicit SharedText(std::u16string text) : text_(std::move(text)) {}

    std::uint32_t AddRef() override { return ++references_; }
    std::uint32_t Release() override {
        std::uint32_t left = --references_;
        if (!left) delete this;
        return left;
    }
    std::int32_t Compare(const IRV_String* other) const override { return text_.compare(other->GetText()); }
    const char16_t* GetText() const override { return text_.c_str(); }
    IRV_String* Concat(const IRV_String* other) const override {
        try {
            return new SharedText(text_ + other->GetText());
        } catch (const std::bad_alloc&) {
            return nullptr;
        }
    }

 private:
    ~SharedText() = default;

    const std::u16string text_;
    std::atomic<std::uint32_t> references_ = 1;
};

}  // namespace

IRV_String* newText(std::u16string_view text) {
    return new SharedText(std::u16string(text));
}

RVStringPtr heldText(std::u16string_view text) {
    IRV_String* made = newText(text);
    RVStringPtr held(made);
    made->Release();
    return held;
}

}  // namespace rowvane
