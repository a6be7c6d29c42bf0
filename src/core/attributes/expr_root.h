#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <variant>

#include "core/owned.h"
#include "core/types.h"

namespace rowvane {

class RVExprNode;  // expr/node.h

// What an attribute's value has to be. The numbers stand in stored definitions.
enum class RootKind : std::uint16_t {
    Boolean = 34,
    Number = 35,
    Measure = 36,  // an integer; with an axis it is a length in report units
    Text = 37,
    Format = 38,
    Date = 39,
    Time = 40,
    DateTime = 41,
    Bitmap = 42,
    Pointer = 43,
    Any = 175,  // asks the compiler to choose by the expression's own type
    List = 182,
    Untyped = 247,
    Decimal = 299,
};

enum class Axis : std::uint8_t { None, Horizontal, Vertical };

// An attribute that may be a literal or an expression evaluated for each row. The source holds it as written:
// a literal, or a default, a tab and an expression. It never changes once it is in use: attributes with equal
// text share one root, and a change puts a new one in its place.
class RVExprRoot {
 public:
    using Literal =
        std::variant<std::monostate, bool, std::int32_t, double, std::u16string, DateTime, Decimal>;

    explicit RVExprRoot(RootKind kind, std::u16string source = {}) : kind(kind), source(std::move(source)) {}

    bool isLiteral() const { return !tree; }

    RootKind kind;
    Axis axis = Axis::None;
    // The text did not compile where it was read; it is tried again when the whole definition is known.
    bool placeholder = false;
    std::u16string source;
    Literal literal;         // the value without a tree, and the one that stands in for null
    Owned<RVExprNode> tree;  // none for a plain literal

    // A length is converted to pixels once for each change of scale: see RVInstance::scaleGeneration.
    mutable std::uint32_t pixelsGeneration = 0;
    mutable std::int32_t pixels = 0;
};

// An absent attribute is a null pointer. Shared, since equal constants of a definition are kept once.
using RVAttribute = std::shared_ptr<RVExprRoot>;

// The literal of an integer attribute; 0 without one.
inline std::int32_t literalNumber(const RVAttribute& attribute) {
    auto* number = attribute ? std::get_if<std::int32_t>(&attribute->literal) : nullptr;
    return number ? *number : 0;
}

// One key of a sort: an expression and its direction.
struct SortKey {
    RVAttribute expression;
    bool descending = false;
    bool codeOrder = false;  // texts by character code instead of the user's order
};

}  // namespace rowvane
