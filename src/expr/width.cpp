#include <algorithm>
#include <numeric>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/compile.h"

namespace rowvane {

using Op = RVExprOpcode;
using Type = RVExprType;

namespace {

constexpr int widest = 32000, unknown = 255;

// The width of a text that is truncated or padded to a constant length.
int constantLength(const RVExprNode& node) {
    if (node.opcode != Op::NumberConstant) return unknown;
    return static_cast<int>(std::clamp<double>(node.number(), 0, widest));
}

int textWidth(const RVInstance& instance, const RVExprNode& node) {
    switch (node.opcode) {
        case Op::TextColumn:
            return instance.table->column(node.column).length;
        case Op::TextConstant:
            return static_cast<int>(std::min<std::size_t>(node.text().size(), widest));
        case Op::FirstText:
        case Op::LastText:
        case Op::MaxText:
        case Op::MinText:
        case Op::LargeText:
        case Op::SmallText:
        case Op::Char:
        case Op::CharByte:
        case Op::Lower:
        case Op::Upper:
        case Op::LeftTrim:
        case Op::RightTrim:
        case Op::Trim:
        case Op::Describe:
        case Op::WordCap:
            return rvExprWidthOf(instance, node[0]);
        case Op::Concat:
            return std::accumulate(node.operands.begin(), node.operands.end(), 0,
                                   [&](int width, const RVExprNode& operand) {
                                       return std::min(width + rvExprWidthOf(instance, operand), widest);
                                   });
        case Op::Replace:
        case Op::ReplaceBytes:
            return rvExprWidthOf(instance, node[0]) + rvExprWidthOf(instance, node[3]);
        case Op::IfText:
            return std::max(rvExprWidthOf(instance, node[1]), rvExprWidthOf(instance, node[2]));
        case Op::Left:
        case Op::LeftBytes:
        case Op::Right:
        case Op::RightBytes:
            return constantLength(node[1]);
        case Op::Mid:
        case Op::MidBytes:
            return node.has(2) ? constantLength(node[2]) : rvExprWidthOf(instance, node[0]);
        case Op::Space:
            return constantLength(node[0]);
        case Op::Fill:
        case Op::FillBytes:
            return constantLength(node[1]);
        case Op::DayName:
            return 10;
        default:
            return unknown;
    }
}

}  // namespace

int rvExprWidthOf(const RVInstance& instance, const RVExprNode& tree) {
    if (!tree) return 0;
    switch (rvExprStaticType(tree)) {
        case Type::Boolean:
            return 6;
        case Type::Number:
            return 8;
        case Type::DateTime:
        case Type::Time:
            return 12;
        case Type::Decimal:
            return 16;
        case Type::String:
            return std::min(textWidth(instance, tree), widest);
        default:
            return unknown;
    }
}

}  // namespace rowvane
