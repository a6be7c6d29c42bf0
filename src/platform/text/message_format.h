#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// A value for a placeholder. It stores its type, so a wrong placeholder can't cause an invalid memory access.
class FormatArgument {
 public:
    template <std::integral T>
    FormatArgument(T value) : number_(static_cast<std::int64_t>(value)), isText_(false) {}
    FormatArgument(std::u16string_view text) : text_(text) {}
    FormatArgument(const std::u16string& text) : text_(text) {}
    // Null is an empty string.
    FormatArgument(const char16_t* text) : text_(text ? text : u"") {}

    bool isText() const { return isText_; }
    std::int64_t number() const { return number_; }
    std::u16string_view text() const { return text_; }

 private:
    std::int64_t number_ = 0;
    std::u16string_view text_;
    bool isText_ = true;
};

// Replaces the placeholders %d %i %u %x %X %c %s. They can have the prefixes l or h, a width, a precision,
// and the flags "-", "0" and "+". %% becomes "%". Other text is kept, and so are placeholders without an
// argument.
std::u16string formatText(std::u16string_view format, std::initializer_list<FormatArgument> arguments);

// Returns the text with this number from the string table, in which the placeholders %d, %ld and %s are
// replaced. Everything else is kept, including "%%". Returns nullopt for OutOfMemory, because building the
// message would need memory.
std::optional<std::u16string> rvMessageFormat(int number,
                                              std::initializer_list<FormatArgument> arguments = {});

}  // namespace rowvane
