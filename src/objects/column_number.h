#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Writes the number of the column that an object shows. Deleted columns aren't written, so the number can be
// lower than the one that `describe` returns.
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

// Writes the condition that finds the database record of a document. It can contain column numbers, such as
// "id = :#2".
void writeKeyClause(RVDescribeContext&, void* holder, const Attribute&);
inline constexpr AttributeHooks keyClauseHooks = {.write = writeKeyClause};
constexpr Attribute keyClauseRow(FieldAccess field) {
    return {.name = u"keyclause",
            .field = field,
            .form = Form::String,
            .answersEscaped = true,
            .hooks = &keyClauseHooks};
}

// Report an error and return false. isBlobColumn only does so if the column doesn't exist or isn't of type
// blob.
bool refuseColumn(RVSyntaxContext&, std::int32_t number);
bool isBlobColumn(RVSyntaxContext&, std::int32_t number);

}  // namespace rowvane
