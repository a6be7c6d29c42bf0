#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/attributes/expr_root.h"

// What the folders below the expression engine ask of it. Implemented in expr/.

namespace rowvane {

class RVInstance;

// Whether the text may be "literal, tab, expression" or is an expression as a whole.
enum class Split : std::uint8_t { Whole, LiteralOrExpression };
constexpr Split splitInDefinition(RootKind kind) {
    return kind == RootKind::Any || kind == RootKind::Number ? Split::Whole : Split::LiteralOrExpression;
}

// Compiles a text against the columns, computed fields and arguments of the instance. Null when it doesn't
// compile; the reason then goes to `message` when one is given.
RVAttribute rvExprCompile(RVInstance&, std::u16string_view text, RootKind, Split,
                          std::u16string* message = nullptr);
// The same for a new text of an attribute that may hold a literal.
inline RVAttribute compileAgain(RVInstance& instance, const RVExprRoot& attribute, std::u16string_view text) {
    RVAttribute changed = rvExprCompile(instance, text, attribute.kind, Split::LiteralOrExpression);
    if (changed) changed->axis = attribute.axis;
    return changed;
}

// Compiles "name A, price * qty D": expressions with an order word. An empty text gives no keys; nothing when
// it doesn't compile.
std::optional<std::vector<SortKey>> rvExprCompileSortKeys(RVInstance&, std::u16string_view text,
                                                          std::u16string* message = nullptr);

// The value of an attribute for the instance's evaluation row; the literal stands in for null. An absent
// attribute gives 0 or an empty text.
std::int32_t rvExprEvalIntAttr(const RVInstance&, const RVAttribute&);  // lengths in pixels
double rvExprEvalDoubleAttr(const RVInstance&, const RVAttribute&);
std::u16string rvExprEvalStringAttr(const RVInstance&, const RVAttribute&);
// The same without a copy of a literal: good as long as the attribute and the buffer.
std::u16string_view rvExprTextAttr(const RVInstance&, const RVAttribute&, std::u16string& buffer);
// The value for a row (from 0) as people read it, in the control's default formats.
std::u16string rvExprEvalText(RVInstance&, const RVExprRoot&, std::int32_t row);
// The literal length in pixels, without evaluating.
std::int32_t rvExprAttrLiteralPixels(const RVInstance&, const RVAttribute&);

}  // namespace rowvane
