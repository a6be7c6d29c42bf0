#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

#include "core/attributes/attribute_table.h"
#include "host/exports/definitions/walker.h"

// The records of a walk are filled from the attribute tables: a member tells the attribute that is called
// like it, "font.height" for font.height and "series.sort" for series_sort.

namespace rowvane {

struct RecordMember {
    std::size_t offset;
    std::string_view name;
    bool isText;
    std::span<const RecordMember> inside = {};  // of a record inside this one, whose attributes begin like it
};

// For lists of members in which Record is the type.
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

    enum class Take : bool { All, Written };  // or only what a statement would have for this object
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
