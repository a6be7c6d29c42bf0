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

// Every piece of a definition that can be described, modified and written back by name.
class RVObject {
 public:
    virtual ~RVObject() = default;

    // Appends the value of the named property to the context's output.
    virtual Answer describe(RVDescribeContext&, std::u16string_view property) = 0;
    // Reads the new value, which follows in the context's text, and applies it.
    virtual Answer modify(RVSyntaxContext&, std::u16string_view property) = 0;
    // Appends the statement that defines this object.
    virtual void writeSyntax(RVDescribeContext&) = 0;
};

}  // namespace rowvane
