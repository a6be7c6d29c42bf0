#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <variant>

#include "core/owned.h"
#include "core/types.h"

namespace rowvane {

class RVExprNode;  // expr/node.h

// The type that the value of an attribute must have. The numbers are used in stored definitions.
enum class RootKind : std::uint16_t {
    Boolean = 34,
    Number = 35,
    Measure = 36,  // an integer; if it has an axis, a length in report units
    Text = 37,
    Format = 38,
    Date = 39,
    Time = 40,
    DateTime = 41,
    Bitmap = 42,
    Pointer = 43,
    Any = 175,  // any type: the compiler uses the type of the expression
    List = 182,
    Untyped = 247,
    Decimal = 299,
};

enum class Axis : std::uint8_t { None, Horizontal, Vertical };

// The value of an attribute: a literal, or an expression that is evaluated for each row. `source` is the text
// from the definition: a literal, or a default, a tab and an expression.
//
// Attributes with equal text share one object, so it is never modified after the definition was compiled. To
// change an attribute, replace the pointer.
class RVExprRoot {
 public:
    using Literal =
        std::variant<std::monostate, bool, std::int32_t, double, std::u16string, DateTime, Decimal>;

    explicit RVExprRoot(RootKind kind, std::u16string source = {}) : kind(kind), source(std::move(source)) {}

    bool isLiteral() const { return !tree; }

    RootKind kind;
    Axis axis = Axis::None;
    // The text couldn't be compiled yet. It is compiled again when the whole definition has been read.
    bool placeholder = false;
    std::u16string source;
    Literal literal;         // the value if there is no expression, or if the expression returns null
    Owned<RVExprNode> tree;  // null for a literal

    // A length in pixels, cached until the scale changes: see RVInstance::scaleGeneration.
    mutable std::uint32_t pixelsGeneration = 0;
    mutable std::int32_t pixels = 0;
};

// Null if the attribute isn't set. Equal literals of a definition share one object.
using RVAttribute = std::shared_ptr<RVExprRoot>;

// Returns the literal of an integer attribute, or 0 if there is none.
inline std::int32_t literalNumber(const RVAttribute& attribute) {
    auto* number = attribute ? std::get_if<std::int32_t>(&attribute->literal) : nullptr;
    return number ? *number : 0;
}

// One key of a sort: an expression and its direction.
struct SortKey {
    RVAttribute expression;
    bool descending = false;
    bool codeOrder = false;  // compares strings by character code, not in the user's order
};

}  // namespace rowvane
