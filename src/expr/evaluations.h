#pragma once

#include <algorithm>
#include <array>
#include <iterator>

#include "expr/node.h"

// Tables that assign an evaluator to each function. A function without one causes a compile error.

namespace rowvane {

// Returns the evaluators as an array indexed by opcode.
template <typename Evaluation, typename Function, std::size_t count>
constexpr auto evaluationsByOpcode(const Function (&functions)[count]) {
    std::array<Evaluation, opcodeCount> all{};
    for (const Function& function : functions)
        all[static_cast<std::size_t>(function.opcode)] = function.evaluation;
    return all;
}

// Returns whether an opcode is a function, and not an operator or a node that the parser combines from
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
