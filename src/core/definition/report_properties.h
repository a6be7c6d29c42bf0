#pragma once

#include "core/attributes/attribute_table.h"

// Properties of a running report that aren't part of its definition, such as its state and how it displays
// rows. Each folder lists its own properties, and host/running_properties.cpp combines them. The holder is
// the instance.

namespace rowvane {

constexpr Attribute readOnlyProperty(const char16_t* name, const AttributeHooks* hooks = nullptr,
                                     Whose whose = Whose::Report) {
    return {.name = name, .inModify = false, .whose = whose, .hooks = hooks};
}

// Appends a document to the result of Describe, without beginning a new line.
void answerDocument(RVDescribeContext&, std::u16string_view);

// Returns the properties that describe the contents of the report, its help, scale and appearance.
const AttributeTable& reportOwnProperties();

}  // namespace rowvane
