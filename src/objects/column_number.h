#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// The number of the column that an object shows. It is answered as it is, and written as the columns are that
// are still there.
void writeColumnNumber(RVDescribeContext&, void* holder, const Attribute&);
inline constexpr AttributeWays columnNumberWays = {.write = writeColumnNumber};
constexpr Attribute columnNumberRow(FieldAccess field) {
    return {.name = u"id",
            .field = field,
            .form = Form::Integer,
            .written = Written::Always,
            .inModify = false,
            .ways = &columnNumberWays};
}

// Notes a number that names no column of the table, or for documents one of another type.
bool refuseColumn(RVSyntaxContext&, std::int32_t number);
bool isBlobColumn(RVSyntaxContext&, std::int32_t number);

}  // namespace rowvane
