#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <memory>
#include <string_view>

namespace rowvane {

// Memory for the text that an operation creates for one row. Short text needs no allocation.
class TextBuffer {
 public:
    TextBuffer() = default;
    TextBuffer(const TextBuffer&) = delete;
    TextBuffer& operator=(const TextBuffer&) = delete;

    // Makes room for `size` code units, and keeps the content.
    char16_t* reserve(std::size_t size) {
        if (size > capacity_) {
            auto larger = std::make_unique_for_overwrite<char16_t[]>(std::max(size, 2 * capacity_));
            std::copy_n(text_, std::min(size, capacity_), larger.get());
            capacity_ = std::max(size, 2 * capacity_);
            own_ = std::move(larger);
            text_ = own_.get();
        }
        return text_;
    }

    // Returns whether a view points into this buffer. All other text stays valid when the buffer is used
    // again.
    bool holds(std::u16string_view text) const {
        return std::less_equal<>()(text_, text.data()) && std::less<>()(text.data(), text_ + capacity_);
    }

    // Appends text. `text` can be anywhere in the buffer.
    std::u16string_view join(std::u16string_view text, std::u16string_view more) {
        auto offset = static_cast<std::size_t>(text.data() - text_);
        const bool here = holds(text);
        char16_t* start = reserve(text.size() + more.size());
        std::char_traits<char16_t>::move(start, here ? start + offset : text.data(), text.size());
        std::copy(more.begin(), more.end(), start + text.size());
        return {start, text.size() + more.size()};
    }
    // Copies text to the start of the buffer, where the caller can modify it.
    char16_t* copy(std::u16string_view text) {
        join(text, {});
        return text_;
    }
    std::u16string_view keep(std::u16string_view text) { return join(text, {}); }

 private:
    std::unique_ptr<char16_t[]> own_;
    std::size_t capacity_ = 100;
    char16_t short_[100];
    char16_t* text_ = short_;
};

}  // namespace rowvane
