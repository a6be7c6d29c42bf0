#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// What a crosstab is made of, as properties of the report. Reports in other styles have none of them. The
// holder is the instance.
const AttributeTable& crosstabProperties();

}  // namespace rowvane
