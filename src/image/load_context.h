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

// The numbers in a block of a stored definition, in the byte order of the computer that wrote it.
class ImageRecord {
 public:
    ImageRecord() = default;
    ImageRecord(std::span<const std::byte> bytes, bool swaps) : bytes_(bytes), swaps_(swaps) {}

    explicit operator bool() const { return !bytes_.empty(); }
    std::size_t size() const { return bytes_.size(); }
    // Returns 0 beyond the end. The code that reads a record specifies its minimum size.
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
    // Returns the list entry at this offset.
    ImageRecord part(std::size_t offset) const {
        return {bytes_.subspan(std::min(offset, bytes_.size())), swaps_};
    }
    DateTime dateTime(std::size_t offset) const;
    Decimal decimal(std::size_t offset) const;

 private:
    std::span<const std::byte> bytes_;
    bool swaps_ = false;
};

// Reads a stored definition, which can come from an untrusted source. Takes settings, strings and links
// between records, and compiles expressions from their text. After an error, all functions return empty
// results, and failed() returns true.
class RVImageLoadContext {
 public:
    // `image` must outlive the context.
    RVImageLoadContext(std::span<const std::byte> image, RVInstance&);

    bool failed() const { return failed_; }
    void fail() { failed_ = true; }

    bool hasBlock(std::uint32_t number) const { return number <= blocks_.size(); }
    // Returns the record in a block; empty for number 0. It is an error if the block is too short, or if
    // another record has already referred to it. So records can't form a cycle.
    ImageRecord take(std::uint32_t number, std::size_t size);
    // Returns a block that several records can refer to, all of them for the same use.
    enum class Use : std::uint8_t { None, Record, Text, Expression, Font };
    ImageRecord share(std::uint32_t number, std::size_t size, Use);

    std::u16string rvImageInString(std::uint32_t number);
    // Returns a document, which can contain zeros.
    std::u16string documentText(std::uint32_t number);
    // Returns null for number 0.
    RVAttribute rvImageInExpr(std::uint32_t number, RootKind, Axis = Axis::None);
    std::vector<RVAttribute> rvImageInExprArray(std::uint32_t number, RootKind);
    // The text of such an attribute.
    struct Source {
        std::u16string text;
        bool isWaiting;  // a placeholder that is compiled later
    };
    Source sourceOf(std::uint32_t number);

    RVSyntaxContext syntax;

 private:
    void readBlocks(std::span<const std::byte> image);
    // Returns a string with its terminating zero.
    std::span<const std::byte> textBytes(std::uint32_t number);

    struct Block {
        std::span<const std::byte> bytes;
        Use use = Use::None;
    };
    std::vector<Block> blocks_;
    bool swaps_ = false;
    bool failed_ = false;
    std::size_t textLeft_ = 0;  // limits the total size of copied strings
    std::map<std::tuple<std::uint32_t, RootKind, Axis>, RVAttribute> attributes_;
};

}  // namespace rowvane
