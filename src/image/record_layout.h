#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string_view>
#include <vector>

#include "core/attributes/attribute_table.h"
#include "image/expression_writer.h"
#include "image/load_context.h"

namespace rowvane {

// How a record stores the value of an attribute.
enum class StoredAs : std::uint8_t {
    Block,       // the number of a block with an expression or a string
    LaterBlock,  // the same, but old definitions contain an unusable address here
    Long,
    Short,   // signed
    UShort,  // unsigned
    Byte,
    // Bits in a number that contains several attributes. They are set if the attribute has a certain value.
    LongBits,
    ShortBits,
};

// The position and type of one attribute in a record. Reading and writing both use it, in either byte order.
struct StoredField {
    std::uint16_t offset;
    const char16_t* attribute;
    StoredAs as = StoredAs::Block;
    std::uint32_t bits = 0;
    std::int32_t value = 1;
};

// Fields that several records contain, at different offsets.
struct StoredPart {
    std::uint16_t offset;
    std::span<const StoredField> fields;
    std::u16string_view prefix = {};  // of their names, such as "title.dispattr."
};

// A record whose fields are the attributes of one class.
class RecordLayout {
 public:
    RecordLayout(const AttributeTable&, std::size_t size, std::initializer_list<StoredPart>);

    std::size_t size() const { return size_; }
    void write(ExpressionWriter&, const RVImageSaveContext::Block& record, void* object) const;
    void read(RVImageLoadContext&, const ImageRecord&, void* object) const;

 private:
    struct Field {
        StoredField stored;  // the offset is relative to the whole record
        const AttributeTable::Entry* entry;
    };

    std::size_t size_;
    std::vector<Field> fields_;
};

}  // namespace rowvane
