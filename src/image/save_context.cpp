#include "image/save_context.h"

#include <array>
#include <utility>

#include "image/image_format.h"

namespace rowvane {

using Block = RVImageSaveContext::Block;

RVImageSaveContext::RVImageSaveContext(std::endian order) : swaps_(order != std::endian::native) {
    image_.append(imageSignature).append(imageRelease);
    image_.resize(imageHeadSize);
    image_[imageOrderOffset] = order == std::endian::big ? 1 : 0;
}

Block RVImageSaveContext::rvImageOutBlock(std::size_t size) {
    Block length;
    length.context_ = this;
    length.start_ = image_.size();
    image_.resize(image_.size() + sizeof(std::uint32_t) + size);
    length.put<std::uint32_t>(0, static_cast<std::uint32_t>(size));

    Block block;
    block.number = ++count_;
    block.context_ = this;
    block.start_ = length.start_ + sizeof(std::uint32_t);
    return block;
}

std::uint32_t RVImageSaveContext::rvImageOutString(std::u16string_view text) {
    const Block block = rvImageOutBlock((text.size() + 1) * sizeof(char16_t));
    block.putText(0, text);
    return block.number;
}

RVImageSaveContext::Shared RVImageSaveContext::shareEqual(const Block& newest) {
    auto [known, isNew] = shared_.try_emplace(image_.substr(newest.start_), newest);
    if (!isNew) {
        image_.resize(newest.start_ - sizeof(std::uint32_t));
        --count_;
    }
    return {known->second, isNew};
}

std::string RVImageSaveContext::finish() && {
    Block head;
    head.context_ = this;
    head.put<std::uint32_t>(imageCountOffset, count_);
    return std::move(image_);
}

void Block::putDateTime(std::size_t offset, const DateTime& value) const {
    put<std::uint32_t>(offset, value.microsecond);
    put<std::int16_t>(offset + 4, value.year);
    const std::uint8_t parts[] = {value.month, value.day, value.hour, value.minute, value.second};
    std::ranges::copy(parts, at(offset + 6));
}

// Decimals are stored as eight numbers.
void Block::putDecimal(std::size_t offset, const Decimal& value) const {
    for (std::uint16_t word : std::bit_cast<std::array<std::uint16_t, 8>>(value)) {
        put<std::uint16_t>(offset, word);
        offset += sizeof word;
    }
}

// Strings have the same bytes in both byte orders.
void Block::putText(std::size_t offset, std::u16string_view text) const {
    static_assert(std::endian::native == std::endian::little);
    std::copy_n(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t), at(offset));
}

}  // namespace rowvane
