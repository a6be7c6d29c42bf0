#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "html/markup_filter.h"

namespace rowvane {

// The interface for writing the elements of a page one after another, in any format.
class ElementWriter {
 public:
    virtual ~ElementWriter() = default;

    virtual void open(std::u16string_view element) = 0;
    // Adds an attribute to the element that was just opened.
    virtual void attribute(std::u16string_view name, std::u16string_view value) = 0;
    virtual void text(std::u16string_view) = 0;
    // Appends markup unchanged.
    virtual void markup(std::u16string_view) = 0;
    virtual void close() = 0;

    // Adds an attribute that has no value, such as "disabled" or "checked", if `isOn` is true.
    void flag(std::u16string_view name, bool isOn) {
        if (isOn) attribute(name, name);
    }
    void number(std::u16string_view name, std::int64_t value);
    void attributes(const MarkupAttributes& all) {
        for (const auto& [name, value] : all) attribute(name, value);
    }
    // Writes text with its line ends.
    virtual void lines(std::u16string_view);
    // Writes an element without content.
    void empty(std::u16string_view element) {
        open(element);
        close();
    }
};

class HtmlWriter final : public ElementWriter {
 public:
    // XML parsers need an end for elements without content.
    enum class Reader : std::uint8_t { OfHtml, OfXml };

    explicit HtmlWriter(std::u16string& out, Reader reader = Reader::OfHtml)
        : out_(out), endsAll_(reader == Reader::OfXml) {}

    void open(std::u16string_view element) override;
    void attribute(std::u16string_view name, std::u16string_view value) override;
    void text(std::u16string_view) override;
    void markup(std::u16string_view) override;
    void close() override;

 private:
    void endTag();

    std::u16string& out_;
    const bool endsAll_;
    std::vector<std::u16string_view> open_;  // the names are constants
    bool inTag_ = false;
};

}  // namespace rowvane
