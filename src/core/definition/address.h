#pragma once

#include <optional>
#include <string>

#include "core/types.h"

// Who a request or a change is meant for.

namespace rowvane {

class RVGob;
class RVInstance;
class RVObject;
class TokenStream;

struct Address {
    RVInstance* report = nullptr;  // who answers: the report, or the definition of a crosstab
    RVObject* object = nullptr;    // its root, a part or an object of it; null for a column of the data source
    int column = 0;                // that one, from 1
    std::u16string property;       // in lower case
    Whose whose = Whose::Definition;
};

// Reads "rowvane.units", "rowvane.header[2].height", "t1.text", "price.type" or "#2.type". An object goes before
// a column of the same name. Nothing when the text names nobody. A crosstab comes with the definition after
// which its columns are made, if there is one.
std::optional<Address> readAddress(TokenStream&, RVInstance&, RVInstance* definition = nullptr);

}  // namespace rowvane
