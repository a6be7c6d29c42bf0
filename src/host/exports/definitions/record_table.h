#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

#include "core/attributes/attribute_table.h"
#include "host/exports/definitions/walker.h"

// Fills the records that describe a definition from the attribute tables. A member has the name of its
// attribute: `font.height` contains "font.height", and `series_sort` contains "series.sort".

namespace rowvane {

struct RecordMember {
    std::size_t offset;
    std::string_view name;
    bool isText;
    // The members of a nested record. Its name is the prefix of their attributes.
    std::span<const RecordMember> inside = {};
};

// These macros define members in lists for the type `Record`.
#define MEMBER(member)                                                                                     \
    {                                                                                                      \
        offsetof(Record, member), #member,                                                                 \
            std::is_same_v<std::remove_cvref_t<decltype(std::declval<Record&>().member)>, const char16_t*> \
    }
#define INSIDE(member, members) \
    { offsetof(Record, member), #member, false, members }
#define INSIDE_AS(member, name, members) \
    { offsetof(Record, member), name, false, members }

class RecordTable {
 public:
    RecordTable(const AttributeTable&, std::span<const RecordMember>);

    // Written: only those that the statement for this object contains.
    enum class Take : bool { All, Written };
    void fill(void* record, void* object, DefinitionWalk&, Take = Take::All) const;

 private:
    struct Row {
        std::size_t offset;
        bool isText;
        const AttributeTable::Entry* entry;
    };
    void add(const AttributeTable&, std::span<const RecordMember>, const std::u16string& prefix,
             std::size_t offset);

    std::vector<Row> rows_;
};

}  // namespace rowvane
