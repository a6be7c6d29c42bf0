#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

namespace rowvane {

// A code page, in which older programs and files store text with one or two bytes for each character.
class CodePage {
 public:
    // Returns a code page, whose tables are created at the first use and then kept. An unknown number gives
    // plain ASCII.
    static const CodePage& of(int number);
    // Returns the code page of the settings.
    static const CodePage& current();

    // Returns nullopt if the code page lacks one of the characters.
    std::optional<std::string> encode(std::u16string_view text) const;
    // Encodes the text, or returns an error that names the first missing character.
    Result<std::string> encodeAll(std::u16string_view text) const;
    // Encodes the text, with "?" in place of missing characters.
    std::string shrWideToMultiByte(std::u16string_view text) const;

    // Returns nullopt if the bytes aren't valid text, for example if a character is incomplete.
    std::optional<std::u16string> decode(std::string_view bytes) const;
    // Decodes the bytes, with U+FFFD in place of invalid ones.
    std::u16string decodeLossy(std::string_view bytes) const;

    explicit CodePage(int number);

 private:
    using Codes = std::array<char16_t, 256>;  // indexed by byte; 0 if there is no character

    // Returns the number of units that were encoded: all, or those before the first missing character if
    // `substitute` is null.
    std::size_t encode(std::u16string_view text, std::string& out, const char* substitute) const;
    bool decode(std::string_view bytes, std::u16string& out, const char16_t* substitute) const;
    void enter(char16_t character, unsigned code);

    Codes singles_{};
    std::array<unsigned char, 256> leads_{};  // index in trails_ plus 1; 0 if it isn't a lead byte
    std::vector<Codes> trails_;
    std::array<std::unique_ptr<Codes>, 256> codes_;  // indexed by the high and low byte of the character
};

// Returns whether the bytes are text in UTF-8. A few values may end with an incomplete letter, because some
// programs cut off values after a number of bytes. Any other invalid byte belongs to a code page.
bool isUtf8(std::string_view bytes);

// Decodes text from a file in the encoding of its byte order mark. Without one, recognizes UTF-16 by two
// ASCII characters at the beginning, and UTF-8 as isUtf8 does. Other text is in the current code page.
std::u16string decodeText(std::string_view bytes);

}  // namespace rowvane
