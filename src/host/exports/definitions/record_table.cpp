/*
 * Copies the attribute values of an object into a record, driven by a list of member names and
 * offsets. The constructor resolves each name to its attribute entry once and flattens nested
 * records into rows; fill then goes through these rows for as many objects as needed. Rows point
 * at entries of the attribute table, so that table must outlive the RecordTable.
 */
#include "host/exports/definitions/record_table.h"

#include <algorithm>
#include <cassert>

#include "platform/text/text.h"

namespace rowvane {

namespace {

// Applied to both sides of the comparison in findEntry, so a dot matches an underscore and case is
// ignored; the first matching entry wins.
char16_t plain(char16_t unit) {
    return unit == u'.' ? u'_' : toLower(unit);
}

const AttributeTable::Entry* findEntry(const AttributeTable& attributes, std::u16string_view name) {
    if (name.ends_with(u'_')) name.remove_suffix(1);  // added to names that are keywords of C++
    const auto isCalled = [=](const AttributeTable::Entry& entry) {
        return std::ranges::equal(std::u16string_view(entry.attribute->name), name, {}, plain, plain);
    };
    const auto found = std::ranges::find_if(attributes.entries(), isCalled);
    return found == attributes.entries().end() ? nullptr : &*found;
}

const char16_t* textOf(const Attribute& attribute, const FieldPointer& field, DefinitionWalk& walker) {
    if (auto* value = std::get_if<RVAttribute*>(&field)) return walker.keep(**value);
    if (auto* value = std::get_if<std::u16string*>(&field)) return walker.keep(**value);
    assert(!"a number has a number for its member");
    (void)attribute;
    return nullptr;
}

// Empty and text fields give 0; other numeric kinds are cast to 32 bits.
std::int32_t numberOf(const FieldPointer& field) {
    return std::visit(
        [](auto value) -> std::int32_t {
            using Value = std::decay_t<decltype(value)>;
            if constexpr (std::is_same_v<Value, RVAttribute*>)
                return literalNumber(*value);
            else if constexpr (std::is_same_v<Value, std::monostate> ||
                               std::is_same_v<Value, std::u16string*>)
                return 0;
            else
                return static_cast<std::int32_t>(*value);
        },
        field);
}

}  // namespace

RecordTable::RecordTable(const AttributeTable& attributes, std::span<const RecordMember> members) {
    add(attributes, members, {}, 0);
}

// A nested record recurses with a longer prefix and a new base offset: a member at offset 8 inside
// a record at offset 40 gets a row with offset 48.
void RecordTable::add(const AttributeTable& attributes, std::span<const RecordMember> members,
                      const std::u16string& prefix, std::size_t offset) {
    for (const RecordMember& member : members) {
        const std::u16string name = prefix + fromUtf8(member.name);
        if (!member.inside.empty()) {
            add(attributes, member.inside, name + u'.', offset + member.offset);
            continue;
        }
        const AttributeTable::Entry* entry = findEntry(attributes, name);
        assert(entry && entry->attribute->field && "there is an attribute for each member");
        if (entry && entry->attribute->field) rows_.push_back({offset + member.offset, member.isText, entry});
    }
}

// Members skipped under Take::Written keep their previous content, so the caller clears the record
// first. The record must be of the type whose offsets built the table.
void RecordTable::fill(void* record, void* object, DefinitionWalk& walker, Take take) const {
    for (const Row& row : rows_) {
        const Attribute& attribute = *row.entry->attribute;
        void* holder = row.entry->holder(object);
        if (take == Take::Written && attribute.writtenIf && !attribute.writtenIf(holder)) continue;
        const FieldPointer field = attribute.field(holder);
        auto* member = static_cast<std::byte*>(record) + row.offset;
        if (row.isText)
            *reinterpret_cast<const char16_t**>(member) = textOf(attribute, field, walker);
        else
            *reinterpret_cast<std::int32_t*>(member) = numberOf(field);
    }
}

}  // namespace rowvane
