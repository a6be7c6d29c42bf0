#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// A value for a placeholder. It knows its type, so a wrong placeholder can't read what isn't there.
class FormatArgument {
 public:
    template <std::integral T>
    FormatArgument(T value) : number_(static_cast<std::int64_t>(value)), isText_(false) {}
    FormatArgument(std::u16string_view text) : text_(text) {}
    FormatArgument(const std::u16string& text) : text_(text) {}
    // None is an empty text.
    FormatArgument(const char16_t* text) : text_(text ? text : u"") {}

    bool isText() const { return isText_; }
    std::int64_t number() const { return number_; }
    std::u16string_view text() const { return text_; }

 private:
    std::int64_t number_ = 0;
    std::u16string_view text_;
    bool isText_ = true;
};

// Fills the placeholders %d %i %u %x %X %c %s, also with l or h, a width, a precision and the flags "-", "0"
// and
// "+"; %% is one "%". Anything else, and a placeholder without an argument, stays as it stands.
std::u16string formatText(std::u16string_view format, std::initializer_list<FormatArgument> arguments);

// The text with this number from the string table with its placeholders %d, %ld and %s filled; all else stays
// as it stands, "%%" too. The message that memory has run out is never built: it gives none.
std::optional<std::u16string> rvMessageFormat(int number,
                                              std::initializer_list<FormatArgument> arguments = {});

}  // namespace rowvane
