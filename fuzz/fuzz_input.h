#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

// Reads the bytes of a run as small decisions. Returns zeros after the end.
class FuzzInput {
 public:
    FuzzInput(const std::uint8_t* data, std::size_t size) : at_(data), end_(data + size) {}

    bool isEmpty() const { return at_ == end_; }
    unsigned byte() { return isEmpty() ? 0 : *at_++; }
    unsigned word() {
        const unsigned low = byte();
        return low | byte() << 8;
    }
    bool flag() { return (byte() & 1) != 0; }
    unsigned below(unsigned count) { return byte() % count; }
    template <class Value, std::size_t count>
    const Value& oneOf(const Value (&values)[count]) {
        return values[below(count)];
    }

    // Mostly returns a small number around 0, sometimes the largest or smallest one.
    int row() {
        const auto number = static_cast<std::int8_t>(byte());
        return number == INT8_MAX ? INT32_MAX : number == INT8_MIN ? INT32_MIN : number;
    }

    // Returns one of these words, two of them, or random characters.
    std::u16string text(std::span<const char16_t* const> words) {
        constexpr unsigned oneWord = 200, twoWords = 230, longest = 40, plain = 128, spread = 300;
        const auto word = [&] { return std::u16string(words[byte() % words.size()]); };
        const unsigned kind = byte();
        if (kind < oneWord) return word();
        if (kind < twoWords) {
            const std::u16string first = word();
            return first + u' ' + word();
        }
        std::u16string any(byte() % longest, u' ');
        for (char16_t& unit : any) {
            const unsigned code = byte();
            unit = static_cast<char16_t>(code == 0 ? '0' : code < plain ? code : code * spread);
        }
        return any;
    }

 private:
    const std::uint8_t* at_;
    const std::uint8_t* end_;
};
