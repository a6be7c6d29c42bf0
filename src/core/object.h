#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class AttributeTable;
class RVBand;
class RVInstance;
struct RVDescribeContext;
struct RVSyntaxContext;

// The base class of everything in a definition that has properties and a statement.
class RVObject {
 public:
    virtual ~RVObject() = default;

    // Appends the value of a property to the output of the context.
    virtual Answer describe(RVDescribeContext&, std::u16string_view property) = 0;
    // Reads the new value of a property from the tokens of the context, and sets it.
    virtual Answer modify(RVSyntaxContext&, std::u16string_view property) = 0;
    // Appends the statement that creates this object.
    virtual void writeSyntax(RVDescribeContext&) = 0;
};

}  // namespace rowvane
