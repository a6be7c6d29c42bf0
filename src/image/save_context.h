#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>

#include "core/types.h"

namespace rowvane {

// A definition in its stored form: numbered blocks, each with a record, a text or a list. What is a pointer
// in a running report is the number of a block, 0 for none.
class RVImageSaveContext {
 public:
    // The other byte order is that of machines on which this library doesn't run; it reads their definitions.
    explicit RVImageSaveContext(std::endian order = std::endian::little);
    RVImageSaveContext(const RVImageSaveContext&) = delete;
    RVImageSaveContext& operator=(const RVImageSaveContext&) = delete;

    // The bytes of a block, which are 0 until somebody puts something there.
    class Block {
     public:
        std::uint32_t number = 0;

        // The width has to be told: put<std::uint16_t>(44, index).
        template <typename Number>
        void put(std::size_t offset, std::type_identity_t<Number> value) const {
            char bytes[sizeof value];
            std::memcpy(bytes, &value, sizeof value);
            if (context_->swaps_) std::ranges::reverse(bytes);
            std::ranges::copy(bytes, at(offset));
        }
        // Adds bits to a number that holds several settings.
        template <typename Number>
        void set(std::size_t offset, std::type_identity_t<Number> bits) const;
        void putDateTime(std::size_t offset, const DateTime&) const;
        void putDecimal(std::size_t offset, const Decimal&) const;
        void putText(std::size_t offset, std::u16string_view) const;
        // The entry of a list that begins there.
        Block part(std::size_t offset) const;

     private:
        friend RVImageSaveContext;
        char* at(std::size_t offset) const { return context_->image_.data() + start_ + offset; }

        RVImageSaveContext* context_ = nullptr;
        std::size_t start_ = 0;
    };
    Block rvImageOutBlock(std::size_t size);
    std::uint32_t rvImageOutString(std::u16string_view);
    // 0 for an empty text, where definitions don't tell it from none.
    std::uint32_t stringOrNone(std::u16string_view text) { return text.empty() ? 0 : rvImageOutString(text); }
    // Takes the newest block back if there is one with the same bytes, which is then named by more than one.
    struct Shared {
        Block block;
        bool isNew;
    };
    Shared shareEqual(const Block& newest);

    // The whole image with its head. No block can be changed after that.
    std::string finish() &&;

 private:
    std::string image_;
    bool swaps_;
    std::uint32_t count_ = 0;
    std::unordered_map<std::string, Block> shared_;
};

inline RVImageSaveContext::Block RVImageSaveContext::Block::part(std::size_t offset) const {
    Block entry = *this;
    entry.start_ += offset;
    return entry;
}

template <typename Number>
void RVImageSaveContext::Block::set(std::size_t offset, std::type_identity_t<Number> bits) const {
    char bytes[sizeof bits];
    std::copy_n(at(offset), sizeof bits, bytes);
    if (context_->swaps_) std::ranges::reverse(bytes);
    Number before;
    std::memcpy(&before, bytes, sizeof before);
    put<Number>(offset, static_cast<Number>(before | bits));
}

}  // namespace rowvane
