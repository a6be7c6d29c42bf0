#pragma once

#include "core/attributes/attribute_table.h"

// The properties of a report that no statement of its definition has: what is asked of a running control, and
// how it shows its rows. Each folder lists its own; host/running_properties.cpp joins them. The holder is the
// instance.

namespace rowvane {

constexpr Attribute readOnlyProperty(const char16_t* name, const AttributeHooks* hooks = nullptr,
                                     Whose whose = Whose::Report) {
    return {.name = name, .inModify = false, .whose = whose, .hooks = hooks};
}

// Answers a whole document: it follows the answer before without a new line.
void answerDocument(RVDescribeContext&, std::u16string_view);

// What the report consists of, its help, scale and look.
const AttributeTable& reportOwnProperties();

}  // namespace rowvane
