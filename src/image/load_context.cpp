#include "image/load_context.h"

#include <array>
#include <bit>
#include <cstring>

#include "core/definition/syntax_read.h"
#include "image/image_format.h"
#include "platform/values/byte_reader.h"

namespace rowvane {

namespace {

// Returns whether a number is the kind of an attribute. A running report has additional kinds for attributes
// that only read one column.
bool isRoot(std::uint16_t kind) {
    constexpr std::uint16_t firstDirect = 219, lastDirect = 227;
    const auto is = [kind](RootKind known) { return kind == static_cast<std::uint16_t>(known); };
    return (kind >= static_cast<std::uint16_t>(RootKind::Boolean) &&
            kind <= static_cast<std::uint16_t>(RootKind::Pointer)) ||
           (kind >= firstDirect && kind <= lastDirect) || is(RootKind::Decimal) || is(RootKind::Untyped) ||
           is(RootKind::List);
}

}  // namespace

DateTime ImageRecord::dateTime(std::size_t offset) const {
    DateTime value;
    value.microsecond = get<std::uint32_t>(offset);
    value.year = get<std::int16_t>(offset + 4);
    offset += 6;
    for (std::uint8_t* part : {&value.month, &value.day, &value.hour, &value.minute, &value.second})
        *part = get<std::uint8_t>(offset++);
    return value;
}

Decimal ImageRecord::decimal(std::size_t offset) const {
    std::array<std::uint16_t, 8> words;
    for (std::uint16_t& word : words) {
        word = get<std::uint16_t>(offset);
        offset += sizeof word;
    }
    const auto value = std::bit_cast<Decimal>(words);
    return value.decimals > Decimal::mostDecimals ? Decimal() : value;
}

RVImageLoadContext::RVImageLoadContext(std::span<const std::byte> image, RVInstance& instance)
    : syntax(instance, {}, RVSyntaxContext::Mode::Definition) {
    // Limit copies of strings. Few records share one, but a malicious file could use up all memory.
    constexpr std::size_t mostCopies = 16;
    textLeft_ = image.size() * mostCopies;
    readBlocks(image);
}

void RVImageLoadContext::readBlocks(std::span<const std::byte> image) {
    ByteReader reader(image);
    const auto matches = [&](std::string_view text) {
        return std::ranges::equal(reader.readBytes(text.size()), std::as_bytes(std::span(text)));
    };
    bool isImage = matches(imageSignature);
    int release = 0;
    for (std::size_t i = 0; i < imageRelease.size(); ++i) {
        const int digit = reader.readByte() - '0';
        isImage &= digit >= 0 && digit <= 9;
        release = 10 * release + digit;
    }
    swaps_ = reader.readByte() != 0;
    if (swaps_) reader.setOrder(std::endian::big);
    const std::uint32_t count = reader.readULong();
    if (!isImage || release < oldestImageRelease || count > reader.remaining() / sizeof count) return fail();
    blocks_.resize(count);
    for (Block& block : blocks_) block.bytes = reader.readBytes(reader.readULong());
    if (reader.failed()) fail();
}

ImageRecord RVImageLoadContext::share(std::uint32_t number, std::size_t size, Use use) {
    if (number == 0 || failed_) return {};
    if (!hasBlock(number)) {
        fail();
        return {};
    }
    Block& block = blocks_[number - 1];
    if (block.bytes.size() < size || (block.use != Use::None && block.use != use)) {
        fail();
        return {};
    }
    block.use = use;
    return {block.bytes, swaps_};
}

ImageRecord RVImageLoadContext::take(std::uint32_t number, std::size_t size) {
    if (number != 0 && hasBlock(number) && blocks_[number - 1].use != Use::None) fail();
    return share(number, size, Use::Record);
}

std::span<const std::byte> RVImageLoadContext::textBytes(std::uint32_t number) {
    const ImageRecord record = share(number, sizeof(char16_t), Use::Text);
    if (record.size() > textLeft_) fail();
    if (!record || failed_) return {};
    textLeft_ -= record.size();
    return blocks_[number - 1].bytes;
}

std::u16string RVImageLoadContext::rvImageInString(std::uint32_t number) {
    return wideText(textBytes(number));
}

std::u16string RVImageLoadContext::documentText(std::uint32_t number) {
    const std::span<const std::byte> bytes = textBytes(number);
    if (bytes.empty()) return {};
    std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
    std::memcpy(text.data(), bytes.data(), text.size() * sizeof(char16_t));
    text.resize(text.find_last_not_of(u'\0') + 1);
    return text;
}

RVImageLoadContext::Source RVImageLoadContext::sourceOf(std::uint32_t number) {
    constexpr std::size_t smallestRoot = 12;
    constexpr std::uint16_t placeholderFlag = 0x8000;
    const ImageRecord root = share(number, smallestRoot, Use::Expression);
    if (!root) return {};
    if (!isRoot(root.get<std::uint16_t>(0))) fail();
    return {rvImageInString(root.block(4)), (root.get<std::uint16_t>(2) & placeholderFlag) != 0};
}

RVAttribute RVImageLoadContext::rvImageInExpr(std::uint32_t number, RootKind kind, Axis axis) {
    if (number == 0 || failed_) return nullptr;
    auto [known, isNew] = attributes_.try_emplace({number, kind, axis});
    if (isNew) {
        Source source = sourceOf(number);
        if (failed_) return nullptr;
        known->second = attributeOf(syntax, std::move(source.text), kind, axis);
    }
    return known->second;
}

std::vector<RVAttribute> RVImageLoadContext::rvImageInExprArray(std::uint32_t number, RootKind kind) {
    const ImageRecord record = take(number, 4);
    const std::size_t count = record.get<std::uint16_t>(0);
    if (record && record.size() < 4 * (count + 1)) fail();
    std::vector<RVAttribute> attributes;
    while (attributes.size() < count && !failed_) {
        attributes.push_back(rvImageInExpr(record.block(4 * (attributes.size() + 1)), kind));
        if (!attributes.back()) fail();
    }
    return attributes;
}

}  // namespace rowvane
