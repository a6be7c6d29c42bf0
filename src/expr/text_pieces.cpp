#include "expr/text_pieces.h"

#include <algorithm>

#include "core/expression.h"
#include "core/instance.h"
#include "expr/evaluator.h"

namespace rowvane {

using Op = RVExprOpcode;

namespace {

bool isConstant(const RVExprNode& node) {
    if (node.opcode == Op::Char) return isConstant(node[0]);
    const NodeLayout layout = infoOf(node.opcode).layout;
    return layout == NodeLayout::TextConstant || layout == NodeLayout::NumberConstant ||
           layout == NodeLayout::DecimalConstant || layout == NodeLayout::DateTimeConstant;
}

// Returns false for null.
bool addPieces(TextPieces& pieces, const RVExprNode& node, const RVExprEvalContext& context) {
    switch (node.opcode) {
        case Op::Concat:
            return std::ranges::all_of(
                node.operands, [&](const RVExprNode& part) { return addPieces(pieces, part, context); });
        case Op::Bitmap:
            return addPieces(pieces, node[0], context);
        case Op::IfText:
        case Op::IfBitmap:
            return addPieces(pieces, chosenBranch(node, context), context);
        case Op::CaseText:
            return addPieces(pieces, rvExprCaseSelect(node, context), context);
        case Op::ComputedText: {
            ReferredExpression field(node, context);
            return field && addPieces(pieces, *field, context);
        }
        default:
            break;
    }
    TextBuffer buffer;
    const std::u16string_view text = node ? rvExprValueToText(node, context, buffer) : std::u16string_view();
    if (isNull(text)) return false;
    pieces.push_back({std::u16string(text), !isConstant(node)});
    return true;
}

}  // namespace

TextPieces rvExprTextPieces(const RVInstance& instance, const RVAttribute& attribute) {
    TextPieces pieces;
    if (!attribute) return pieces;
    if (attribute->tree && addPieces(pieces, *attribute->tree, {instance, instance.evaluation.row}))
        return pieces;
    // The literal replaces a null value.
    const auto* literal = std::get_if<std::u16string>(&attribute->literal);
    return {{literal ? *literal : std::u16string(), false}};
}

}  // namespace rowvane
