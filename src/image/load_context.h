#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <map>
#include <span>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

#include "core/definition/syntax_context.h"

namespace rowvane {

// The numbers in one block of a stored definition, in the byte order of the machine that wrote it.
class ImageRecord {
 public:
    ImageRecord() = default;
    ImageRecord(std::span<const std::byte> bytes, bool swaps) : bytes_(bytes), swaps_(swaps) {}

    explicit operator bool() const { return !bytes_.empty(); }
    std::size_t size() const { return bytes_.size(); }
    // 0 behind the end: whoever takes a record says how long it has to be.
    template <typename Number>
    Number get(std::size_t offset) const {
        Number value{};
        if (offset > bytes_.size() || bytes_.size() - offset < sizeof value) return value;
        char bytes[sizeof value];
        std::memcpy(bytes, bytes_.data() + offset, sizeof value);
        if (swaps_) std::ranges::reverse(bytes);
        std::memcpy(&value, bytes, sizeof value);
        return value;
    }
    std::uint32_t block(std::size_t offset) const { return get<std::uint32_t>(offset); }
    // The entry of a list that begins there.
    ImageRecord part(std::size_t offset) const {
        return {bytes_.subspan(std::min(offset, bytes_.size())), swaps_};
    }
    DateTime dateTime(std::size_t offset) const;
    Decimal decimal(std::size_t offset) const;

 private:
    std::span<const std::byte> bytes_;
    bool swaps_ = false;
};

// Reads a definition from its stored form, which may come from anywhere. Settings, texts and links between
// records are taken, expressions are compiled from their texts. After a fault every further answer is empty,
// and failed() tells so.
class RVImageLoadContext {
 public:
    // The bytes have to outlive it.
    RVImageLoadContext(std::span<const std::byte> image, RVInstance&);

    bool failed() const { return failed_; }
    void fail() { failed_ = true; }

    bool hasBlock(std::uint32_t number) const { return number <= blocks_.size(); }
    // The record in a block; empty for number 0. It is a fault when the block is shorter, or when another
    // record has named it: so nothing runs back into itself.
    ImageRecord take(std::uint32_t number, std::size_t size);
    // One that several may name. They have to mean the same by it.
    enum class Use : std::uint8_t { None, Record, Text, Expression, Font };
    ImageRecord share(std::uint32_t number, std::size_t size, Use);

    std::u16string rvImageInString(std::uint32_t number);
    // Null for number 0.
    RVAttribute rvImageInExpr(std::uint32_t number, RootKind, Axis = Axis::None);
    std::vector<RVAttribute> rvImageInExprArray(std::uint32_t number, RootKind);
    // The text of such an attribute.
    struct Source {
        std::u16string text;
        bool isWaiting;  // nothing could be made of it yet
    };
    Source sourceOf(std::uint32_t number);

    RVSyntaxContext syntax;

 private:
    void readBlocks(std::span<const std::byte> image);

    struct Block {
        std::span<const std::byte> bytes;
        Use use = Use::None;
    };
    std::vector<Block> blocks_;
    bool swaps_ = false;
    bool failed_ = false;
    std::size_t textLeft_ = 0;  // how much may still be copied
    std::map<std::tuple<std::uint32_t, RootKind, Axis>, RVAttribute> attributes_;
};

}  // namespace rowvane
