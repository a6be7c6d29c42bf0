#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/attributes/expr_root.h"

// The functions of the expression engine that lower folders need. They are implemented in expr/.

namespace rowvane {

class RVInstance;

// Specifies whether a text is one expression, or a literal that can be followed by a tab and an expression.
enum class Split : std::uint8_t { Whole, LiteralOrExpression };
constexpr Split splitInDefinition(RootKind kind) {
    return kind == RootKind::Any || kind == RootKind::Number ? Split::Whole : Split::LiteralOrExpression;
}

// Compiles an expression that can refer to the columns, computed fields and arguments of the instance.
// Returns null if it isn't valid, and stores the reason in `message`.
RVAttribute rvExprCompile(RVInstance&, std::u16string_view text, RootKind, Split,
                          std::u16string* message = nullptr);
// Compiles a new text for an existing attribute, with the same kind and axis. The text can be a literal.
inline RVAttribute compileAgain(RVInstance& instance, const RVExprRoot& attribute, std::u16string_view text) {
    RVAttribute changed = rvExprCompile(instance, text, attribute.kind, Split::LiteralOrExpression);
    if (changed) changed->axis = attribute.axis;
    return changed;
}

// Compiles sort keys such as "name A, price * qty D". An empty text results in no keys. Returns nothing if
// the text isn't valid.
std::optional<std::vector<SortKey>> rvExprCompileSortKeys(RVInstance&, std::u16string_view text,
                                                          std::u16string* message = nullptr);

// These functions return the value of an attribute for the evaluation row of the instance. If the expression
// results in null, they return its literal. If the attribute isn't set, they return 0 or an empty string.
std::int32_t rvExprEvalIntAttr(const RVInstance&, const RVAttribute&);  // lengths are in pixels
double rvExprEvalDoubleAttr(const RVInstance&, const RVAttribute&);
std::u16string rvExprEvalStringAttr(const RVInstance&, const RVAttribute&);
// Returns the string value without copying a literal. The result is valid as long as the attribute and the
// buffer.
std::u16string_view rvExprTextAttr(const RVInstance&, const RVAttribute&, std::u16string& buffer);
// Returns the value for a row (from 0) as the user sees it, in the default formats of the control.
std::u16string rvExprEvalText(RVInstance&, const RVExprRoot&, std::int32_t row);
// Returns the literal of a length in pixels. Doesn't evaluate the expression.
std::int32_t rvExprAttrLiteralPixels(const RVInstance&, const RVAttribute&);

}  // namespace rowvane
