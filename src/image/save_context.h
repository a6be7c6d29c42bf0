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

// Creates a stored definition. It consists of numbered blocks, each with a record, a string or a list. Blocks
// refer to each other by number; 0 means none.
class RVImageSaveContext {
 public:
    // The library only runs on little-endian computers, but also reads definitions from others.
    explicit RVImageSaveContext(std::endian order = std::endian::little);
    RVImageSaveContext(const RVImageSaveContext&) = delete;
    RVImageSaveContext& operator=(const RVImageSaveContext&) = delete;

    // A block. Its bytes are initially 0.
    class Block {
     public:
        std::uint32_t number = 0;

        // The type must be specified: put<std::uint16_t>(44, index).
        template <typename Number>
        void put(std::size_t offset, std::type_identity_t<Number> value) const {
            char bytes[sizeof value];
            std::memcpy(bytes, &value, sizeof value);
            if (context_->swaps_) std::ranges::reverse(bytes);
            std::ranges::copy(bytes, at(offset));
        }
        // Sets bits in a number that contains several settings.
        template <typename Number>
        void set(std::size_t offset, std::type_identity_t<Number> bits) const;
        void putDateTime(std::size_t offset, const DateTime&) const;
        void putDecimal(std::size_t offset, const Decimal&) const;
        void putText(std::size_t offset, std::u16string_view) const;
        // Returns the list entry at this offset.
        Block part(std::size_t offset) const;

     private:
        friend RVImageSaveContext;
        char* at(std::size_t offset) const { return context_->image_.data() + start_ + offset; }

        RVImageSaveContext* context_ = nullptr;
        std::size_t start_ = 0;
    };
    Block rvImageOutBlock(std::size_t size);
    std::uint32_t rvImageOutString(std::u16string_view);
    // Returns 0 for an empty string, if definitions don't distinguish it from a missing one.
    std::uint32_t stringOrNone(std::u16string_view text) { return text.empty() ? 0 : rvImageOutString(text); }
    // Removes the newest block if an equal one exists, and returns that one, which is then shared.
    struct Shared {
        Block block;
        bool isNew;
    };
    Shared shareEqual(const Block& newest);

    // Returns the complete image. Blocks can't be changed afterwards.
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
