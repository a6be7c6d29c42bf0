#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// The number of the column that an object shows. It is answered as it is, and written as the columns are that
// are still there.
void writeColumnNumber(RVDescribeContext&, void* holder, const Attribute&);
inline constexpr AttributeHooks columnNumberHooks = {.write = writeColumnNumber};
constexpr Attribute columnNumberRow(FieldAccess field) {
    return {.name = u"id",
            .field = field,
            .form = Form::Integer,
            .written = Written::Always,
            .inModify = false,
            .hooks = &columnNumberHooks};
}

// The condition that finds the record of a document again, which may name columns by number: "id = :#2".
void writeKeyClause(RVDescribeContext&, void* holder, const Attribute&);
inline constexpr AttributeHooks keyClauseHooks = {.write = writeKeyClause};
constexpr Attribute keyClauseRow(FieldAccess field) {
    return {.name = u"keyclause",
            .field = field,
            .form = Form::String,
            .answersEscaped = true,
            .hooks = &keyClauseHooks};
}

// Notes a number that names no column of the table, or for documents one of another type.
bool refuseColumn(RVSyntaxContext&, std::int32_t number);
bool isBlobColumn(RVSyntaxContext&, std::int32_t number);

}  // namespace rowvane
