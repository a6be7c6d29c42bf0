#include "image/record_layout.h"

#include <algorithm>
#include <cassert>
#include <limits>
#include <string>

#include "core/attributes/number_field.h"

namespace rowvane {

namespace {

using Block = RVImageSaveContext::Block;

// Limits a number to the range of a smaller type.
template <typename Number>
Number fitted(std::int64_t value) {
    return static_cast<Number>(std::clamp<std::int64_t>(value, std::numeric_limits<Number>::min(),
                                                        std::numeric_limits<Number>::max()));
}

void writeNumber(const Block& record, const StoredField& stored, std::int64_t value) {
    switch (stored.as) {
        case StoredAs::Block:
        case StoredAs::LaterBlock:
            assert(false && "a number stands in the record itself");
            break;
        case StoredAs::Long:
            record.put<std::int32_t>(stored.offset, static_cast<std::int32_t>(value));
            break;
        case StoredAs::Short:
            record.put<std::int16_t>(stored.offset, fitted<std::int16_t>(value));
            break;
        case StoredAs::UShort:
            record.put<std::uint16_t>(stored.offset, fitted<std::uint16_t>(value));
            break;
        case StoredAs::Byte:
            record.put<std::uint8_t>(stored.offset, fitted<std::uint8_t>(value));
            break;
        case StoredAs::LongBits:
            if (value == stored.value) record.set<std::uint32_t>(stored.offset, stored.bits);
            break;
        case StoredAs::ShortBits:
            if (value == stored.value)
                record.set<std::uint16_t>(stored.offset, static_cast<std::uint16_t>(stored.bits));
            break;
    }
}

std::int64_t readNumber(const ImageRecord& record, const StoredField& stored, std::int64_t before) {
    // If the bits are clear and the default is the value that they stand for, the attribute gets the other
    // value.
    const auto ofBits = [&](std::uint32_t number) -> std::int64_t {
        if ((number & stored.bits) == stored.bits) return stored.value;
        return before != stored.value ? before : stored.value == 0;
    };
    switch (stored.as) {
        case StoredAs::Long:
            return record.get<std::int32_t>(stored.offset);
        case StoredAs::Short:
            return record.get<std::int16_t>(stored.offset);
        case StoredAs::UShort:
            return record.get<std::uint16_t>(stored.offset);
        case StoredAs::Byte:
            return record.get<std::uint8_t>(stored.offset);
        case StoredAs::LongBits:
            return ofBits(record.get<std::uint32_t>(stored.offset));
        case StoredAs::ShortBits:
            return ofBits(record.get<std::uint16_t>(stored.offset));
        case StoredAs::Block:
        case StoredAs::LaterBlock:
            break;
    }
    return before;
}

// Returns a value that a statement could contain, or the default.
std::int32_t allowed(const Attribute& attribute, std::int64_t value) {
    if (value == attribute.fallback) return attribute.fallback;
    if (attribute.form == Form::YesNo || attribute.form == Form::ZeroOne) return value != 0;
    if (attribute.form == Form::Choice &&
        std::ranges::find(attribute.choices, value, &Choice::value) == attribute.choices.end())
        return attribute.fallback;
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(value, attribute.least, attribute.most));
}

}  // namespace

RecordLayout::RecordLayout(const AttributeTable& table, std::size_t size,
                           std::initializer_list<StoredPart> parts)
    : size_(size) {
    for (const StoredPart& part : parts) {
        for (StoredField stored : part.fields) {
            const auto* entry = table.find(std::u16string(part.prefix) + stored.attribute);
            assert(entry && entry->attribute->field && "records hold only what the class has");
            stored.offset = static_cast<std::uint16_t>(stored.offset + part.offset);
            fields_.push_back({stored, entry});
        }
    }
}

void RecordLayout::write(ExpressionWriter& expressions, const Block& record, void* object) const {
    for (const Field& field : fields_) {
        const FieldPointer value = field.entry->attribute->field(field.entry->holder(object));
        if (auto* const* expression = std::get_if<RVAttribute*>(&value))
            record.put<std::uint32_t>(field.stored.offset, expressions.rvImageOutExpr(**expression));
        else if (auto* const* text = std::get_if<std::u16string*>(&value))
            record.put<std::uint32_t>(field.stored.offset, expressions.blocks.stringOrNone(**text));
        else
            writeNumber(record, field.stored, NumberField{value}.get());
    }
}

void RecordLayout::read(RVImageLoadContext& context, const ImageRecord& record, void* object) const {
    if (!record) return;
    for (const Field& field : fields_) {
        const Attribute& attribute = *field.entry->attribute;
        const FieldPointer value = attribute.field(field.entry->holder(object));
        std::uint32_t block = record.block(field.stored.offset);
        if (field.stored.as == StoredAs::LaterBlock && !context.hasBlock(block)) block = 0;
        if (auto* const* expression = std::get_if<RVAttribute*>(&value)) {
            if (block != 0) **expression = context.rvImageInExpr(block, attribute.kind, attribute.axis);
        } else if (auto* const* text = std::get_if<std::u16string*>(&value)) {
            if (block != 0) **text = context.rvImageInString(block);
        } else {
            const NumberField number{value};
            number.set(allowed(attribute, readNumber(record, field.stored, number.get())));
        }
    }
}

}  // namespace rowvane
