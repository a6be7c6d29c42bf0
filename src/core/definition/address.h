#pragma once

#include <optional>
#include <string>

#include "core/types.h"

// Finds the object to which a property belongs.

namespace rowvane {

class RVGob;
class RVInstance;
class RVObject;
class TokenStream;

struct Address {
    // The report that has the property; for a crosstab, this can be its definition.
    RVInstance* report = nullptr;
    // The root, a part or an object of the report; null for a column of the data source.
    RVObject* object = nullptr;
    int column = 0;           // the number of this column, from 1
    std::u16string property;  // in lower case
    Whose whose = Whose::Definition;
};

// Reads an address such as "rowvane.units", "rowvane.header[2].height", "t1.text", "price.type" or "#2.type".
// If an object and a column have the same name, it refers to the object. Returns nothing if there is no such
// object or column. `definition` is the definition from which the columns of a crosstab are generated.
std::optional<Address> readAddress(TokenStream&, RVInstance&, RVInstance* definition = nullptr);

}  // namespace rowvane
