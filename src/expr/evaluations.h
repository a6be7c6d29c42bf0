#pragma once

#include <algorithm>
#include <array>
#include <iterator>

#include "expr/node.h"

// Tables that give a function its evaluation. A function that has none doesn't compile.

namespace rowvane {

// By opcode, so that no row has to search.
template <typename Evaluation, typename Function, std::size_t count>
constexpr auto evaluationsByOpcode(const Function (&functions)[count]) {
    std::array<Evaluation, opcodeCount> all{};
    for (const Function& function : functions)
        all[static_cast<std::size_t>(function.opcode)] = function.evaluation;
    return all;
}

// Whether an operation is a function: not an operator, a choice or something that the parser makes of
// several.
constexpr bool isFunction(RVExprOpcode opcode, NodeLayout layout) {
    using Op = RVExprOpcode;
    constexpr Op others[] = {Op::Negate, Op::Multiply, Op::Add,    Op::Subtract, Op::Divide,
                             Op::Power,  Op::If,       Op::Concat, Op::IfText};
    constexpr NodeLayout layouts[] = {NodeLayout::Leaf,   NodeLayout::Row,     NodeLayout::Unary,
                                      NodeLayout::Binary, NodeLayout::Ternary, NodeLayout::Quaternary};
    return std::find(std::begin(layouts), std::end(layouts), layout) != std::end(layouts) &&
           std::find(std::begin(others), std::end(others), opcode) == std::end(others);
}

}  // namespace rowvane
