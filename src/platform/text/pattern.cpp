#include "platform/text/pattern.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>

#include "platform/text/text.h"

namespace rowvane {

namespace {

// Reads the literal character at `at`, which may be escaped by "\". Returns nullopt at the end.
std::optional<char32_t> takeLiteral(std::u16string_view pattern, std::size_t& at) {
    if (at < pattern.size() && pattern[at] == u'\\') ++at;
    if (at >= pattern.size()) return std::nullopt;
    Character character = characterAt(pattern, at);
    at += character.length;
    return character.code;
}

}  // namespace

class Pattern::States {
 public:
    explicit States(const std::vector<Item>& items) : items_(items), size_(items.size() / 64 + 1) {
        if (size_ > few_.size()) many_.resize(size_);
    }

    // Also adds the items after an optional item, because it can be skipped.
    void add(std::size_t item) {
        while (set(item) && item < items_.size() && items_[item].optional) ++item;
    }

    void advance(const States& from, char32_t character) {
        std::fill_n(words(), size_, 0);
        for (std::size_t word = 0; word < size_; ++word) {
            for (std::uint64_t left = from.words()[word]; left != 0; left &= left - 1) {
                std::size_t item = word * 64 + static_cast<std::size_t>(std::countr_zero(left));
                if (item == items_.size() || !items_[item].accepts(character)) continue;
                add(item + 1);
                if (items_[item].repeated) add(item);
            }
        }
    }

    bool matched() const { return (words()[items_.size() / 64] >> items_.size() % 64 & 1) != 0; }

 private:
    // Returns false if the item was already in the set. Then the items that can follow it are there, too.
    bool set(std::size_t item) {
        std::uint64_t& word = words()[item / 64];
        std::uint64_t bit = std::uint64_t{1} << item % 64;
        if ((word & bit) != 0) return false;
        word |= bit;
        return true;
    }
    std::uint64_t* words() { return many_.empty() ? few_.data() : many_.data(); }
    const std::uint64_t* words() const { return many_.empty() ? few_.data() : many_.data(); }

    const std::vector<Item>& items_;
    std::size_t size_;
    std::array<std::uint64_t, 4> few_{};  // sufficient for almost all patterns
    std::vector<std::uint64_t> many_;
};

bool Pattern::Item::accepts(char32_t character) const {
    bool found = std::ranges::any_of(
        ranges, [=](const Range& range) { return range.first <= character && character <= range.last; });
    return found != excluded;
}

bool Pattern::readSet(std::u16string_view pattern, std::size_t& at, Item& item) {
    ++at;  // "["
    if (at < pattern.size() && pattern[at] == u'^') {
        item.excluded = true;
        ++at;
    }
    // A "]" directly after "[" or "[^" is a member of the set.
    for (bool first = true; first || at >= pattern.size() || pattern[at] != u']'; first = false) {
        auto low = takeLiteral(pattern, at);
        if (!low) return false;
        auto high = low;
        if (at + 1 < pattern.size() && pattern[at] == u'-' && pattern[at + 1] != u']') {
            ++at;
            high = takeLiteral(pattern, at);
            if (!high || *high < *low) return false;
        }
        item.ranges.push_back({*low, *high});
    }
    ++at;  // "]"
    return true;
}

std::optional<Pattern> Pattern::compile(std::u16string_view pattern) {
    Pattern result;
    std::size_t at = 0;
    if (pattern.starts_with(u'^')) {
        result.fromStart_ = true;
        ++at;
    }
    while (at < pattern.size()) {
        if (pattern[at] == u'$' && at + 1 == pattern.size()) {
            result.toEnd_ = true;
            break;
        }
        Item item;
        if (pattern[at] == u'[') {
            if (!readSet(pattern, at, item)) return std::nullopt;
        } else if (pattern[at] == u'.') {
            item.excluded = true;
            ++at;
        } else {
            auto literal = takeLiteral(pattern, at);
            if (!literal) return std::nullopt;
            item.ranges.push_back({*literal, *literal});
        }
        for (; at < pattern.size(); ++at) {
            char16_t sign = pattern[at];
            if (sign != u'*' && sign != u'+' && sign != u'?') break;
            item.optional |= sign != u'+';
            item.repeated |= sign != u'?';
        }
        result.items_.push_back(std::move(item));
    }
    return result;
}

bool Pattern::matches(std::u16string_view text) const {
    States even(items_), odd(items_);
    States* now = &even;
    States* next = &odd;
    now->add(0);
    for (std::size_t at = 0; at < text.size();) {
        if (!toEnd_ && now->matched()) return true;
        Character character = characterAt(text, at);
        at += character.length;
        next->advance(*now, character.code);
        if (!fromStart_) next->add(0);
        std::swap(now, next);
    }
    return now->matched();
}

}  // namespace rowvane
