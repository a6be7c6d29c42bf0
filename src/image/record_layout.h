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

// How the value of an attribute stands in a record.
enum class StoredAs : std::uint8_t {
    Block,       // an expression or a text in a block of its own
    LaterBlock,  // the same, but old definitions hold an address in its place
    Long,
    Short,   // signed
    UShort,  // not signed
    Byte,
    // Bits of a number that holds several attributes. They are set while the attribute has a certain value.
    LongBits,
    ShortBits,
};

// One attribute in a record. This is all that writing and reading know of it, in either byte order.
struct StoredField {
    std::uint16_t offset;
    const char16_t* attribute;
    StoredAs as = StoredAs::Block;
    std::uint32_t bits = 0;
    std::int32_t value = 1;
};

// Fields that several records have, each at a place of its own.
struct StoredPart {
    std::uint16_t offset;
    std::span<const StoredField> fields;
    std::u16string_view prefix = {};  // of their names: "title.dispattr."
};

// A record whose fields are attributes of one class.
class RecordLayout {
 public:
    RecordLayout(const AttributeTable&, std::size_t size, std::initializer_list<StoredPart>);

    std::size_t size() const { return size_; }
    void write(ExpressionWriter&, const RVImageSaveContext::Block& record, void* object) const;
    void read(RVImageLoadContext&, const ImageRecord&, void* object) const;

 private:
    struct Field {
        StoredField stored;  // with its place in the whole record
        const AttributeTable::Entry* entry;
    };

    std::size_t size_;
    std::vector<Field> fields_;
};

}  // namespace rowvane
