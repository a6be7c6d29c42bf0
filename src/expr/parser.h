#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "expr/node.h"
#include "platform/text/lexer.h"

namespace rowvane {

class RVInstance;

// Parses expressions, and determines their types from the columns, computed fields and arguments of an
// instance. Each function returns an empty node if it fails or finds nothing. `error` contains the first
// error.
class RVExprParser {
 public:
    RVExprParser(RVInstance& instance, std::u16string_view text) : tokens(text), instance_(instance) {}

    RVExprNode expression();

    TokenStream tokens;
    int error = 0;  // a text_id

    RVExprNode fail(int message);

 private:
    struct Operator;

    // Parses operators that bind at least this tightly.
    RVExprNode operation(int tightness);
    std::optional<Operator> nextOperator(int negations = 0);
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
    // Parses FOR … DISTINCT …, and returns false after an error.
    bool aggregateRange(RVExprNode&, bool* crosstab = nullptr);
    bool aggregateDistinct(RVExprNode&);
    RVExprNode crosstabCall(RVExprOpcode);
    RVExprNode caseCall();
    RVExprNode caseValue();
    RVExprNode valueList(RVExprNode (RVExprParser::*item)());

    // Creates a node with these operands, or fails if the tree becomes too high.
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
// Returns the type in which operands are compared or combined, which is Number for numbers and decimals.
// Unknown if the types don't match.
RVExprType commonType(RVExprType, RVExprType);
RVExprType commonType(const std::vector<RVExprNode>&);

// Returns the opcode that reads a column of this type; None if expressions can't hold it.
RVExprOpcode columnForm(RVColumnType);

// Moves nodes into a list of operands. An initializer list would copy them.
template <typename... Nodes>
std::vector<RVExprNode> operandsOf(Nodes&&... nodes) {
    std::vector<RVExprNode> operands;
    operands.reserve(sizeof...(nodes));
    (operands.push_back(std::forward<Nodes>(nodes)), ...);
    return operands;
}

}  // namespace rowvane
