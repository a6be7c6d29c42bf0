#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "expr/node.h"
#include "platform/text/lexer.h"

namespace rowvane {

class RVInstance;

// Reads expressions from a text and types them against the columns, computed fields and arguments of an
// instance. Every part answers the empty node when it fails or finds nothing; the first error stands in
// `error`.
class RVExprParser {
 public:
    RVExprParser(RVInstance& instance, std::u16string_view text) : tokens(text), instance_(instance) {}

    RVExprNode expression();

    TokenStream tokens;
    int error = 0;  // a text_id

    RVExprNode fail(int message);

 private:
    struct Operator;

    // Operators that bind at least as tightly.
    RVExprNode operation(int tightness);
    std::optional<Operator> nextOperator();
    RVExprNode apply(const Operator&, RVExprNode left);
    RVExprNode applyLike(RVExprNode left);
    RVExprNode applyIn(RVExprNode left);
    RVExprNode applyBetween(RVExprNode left);
    RVExprNode unary();
    RVExprNode operand();

    RVExprNode constant();
    RVExprNode columnReference();
    RVExprNode namedReference(std::u16string_view word);

    // functions.cpp
    RVExprNode function();
    RVExprNode specialCall(RVExprOpcode);
    RVExprNode userCall(std::u16string_view name);  // user_call.cpp
    RVExprNode argument(char letter);
    RVExprNode argumentsOf(RVExprOpcode, const char* letters, std::vector<RVExprNode> arguments = {});
    RVExprNode ifCall();
    RVExprNode conversionCall(RVExprOpcode);
    RVExprNode aggregateCall(RVExprOpcode);
    RVExprNode percentCall(RVExprOpcode);
    // FOR … DISTINCT …; false after an error.
    bool aggregateRange(RVExprNode&, bool* crosstab = nullptr);
    bool aggregateDistinct(RVExprNode&);
    RVExprNode crosstabCall(RVExprOpcode);
    RVExprNode caseCall();
    RVExprNode caseValue();
    RVExprNode valueList(RVExprNode (RVExprParser::*item)());

    // A node over these operands, unless the tree grows too high.
    RVExprNode node(RVExprOpcode, std::vector<RVExprNode> operands);

    RVInstance& instance_;
    int nesting_ = 0;
};

inline bool isNumeric(RVExprType type) {
    return type == RVExprType::Number || type == RVExprType::Decimal;
}
inline bool isComparable(RVExprType type) {
    return type != RVExprType::Boolean && type != RVExprType::Bitmap && type != RVExprType::Unknown;
}
// The type in which operands meet: numbers and decimals as numbers. Unknown if they don't.
RVExprType commonType(RVExprType, RVExprType);
RVExprType commonType(const std::vector<RVExprNode>&);

// The reference to a column of this type; None for types that expressions can't hold.
RVExprOpcode columnForm(RVColumnType);

// Operand lists are built from nodes that can't be copied cheaply.
template <typename... Nodes>
std::vector<RVExprNode> operandsOf(Nodes&&... nodes) {
    std::vector<RVExprNode> operands;
    operands.reserve(sizeof...(nodes));
    (operands.push_back(std::forward<Nodes>(nodes)), ...);
    return operands;
}

}  // namespace rowvane
