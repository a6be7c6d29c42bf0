#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

namespace rowvane {

// One of the code pages in which older programs and files keep text, with one or two bytes for a character.
class CodePage {
 public:
    // The tables are made at the first use and kept. A number that nobody knows gives plain ASCII.
    static const CodePage& of(int number);
    // The one that the settings name.
    static const CodePage& current();

    // None when a character has no place in the code page.
    std::optional<std::string> encode(std::u16string_view text) const;
    // The same with an error that names such a character.
    Result<std::string> encodeAll(std::u16string_view text) const;
    // The same with "?" for such characters.
    std::string shrWideToMultiByte(std::u16string_view text) const;

    // None when the bytes are no text, such as the half of a character.
    std::optional<std::u16string> decode(std::string_view bytes) const;
    // The same with U+FFFD for such bytes.
    std::u16string decodeLossy(std::string_view bytes) const;

    explicit CodePage(int number);

 private:
    using Codes = std::array<char16_t, 256>;  // by byte; 0: none

    // How many units found their place: all of them, or those before a character that has none.
    std::size_t encode(std::u16string_view text, std::string& out, const char* substitute) const;
    bool decode(std::string_view bytes, std::u16string& out, const char16_t* substitute) const;
    void enter(char16_t character, unsigned code);

    Codes singles_{};
    std::array<unsigned char, 256> leads_{};  // place in trails_ plus 1; 0: no lead byte
    std::vector<Codes> trails_;
    std::array<std::unique_ptr<Codes>, 256> codes_;  // by the high and low byte of the character
};

// Text from a file of any origin: its byte order mark tells the encoding; without one it is UTF-8 if it can
// be, otherwise text in the current code page.
std::u16string decodeText(std::string_view bytes);

}  // namespace rowvane
