#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "core/types.h"

// The compiled form of expressions.

namespace rowvane {

struct RVAggregate;      // expr/aggregate.h
class RVFieldReference;  // expr/field_reference.h

enum class RVExprOpcode : std::int16_t {
    None = -1,
#define OPCODE(number, name, layout, type) name = number,
#include "expr/opcodes.def"
};
inline constexpr int opcodeCount = 339;

// What a node of an opcode holds.
enum class NodeLayout : std::uint8_t {
#define LAYOUT(name, size) name,
#include "expr/opcodes.def"
};

struct OpcodeInfo {
    NodeLayout layout = NodeLayout::Never;
    RVExprType type = RVExprType::Unknown;
};
extern const std::array<OpcodeInfo, opcodeCount> opcodeTable;
inline const OpcodeInfo& infoOf(RVExprOpcode opcode) {
    return opcodeTable[static_cast<std::size_t>(opcode)];
}

// The rows over which an aggregate runs: one of these, or the level of a group from 0.
using RVAggregateRange = std::int16_t;
inline constexpr RVAggregateRange allRows = -1, pageRows = -2, objectRows = -3;

// One operation with its operands, which it owns and holds side by side. An operand left out is a node with
// the opcode None.
class RVExprNode {
 public:
    using Text = std::shared_ptr<const std::u16string>;
    using Value = std::variant<std::monostate, double, DateTime, Decimal, Text, std::shared_ptr<RVAggregate>,
                               std::shared_ptr<const RVFieldReference>>;

    // No tree is higher: whoever walks one needs no more stack than this many calls.
    static constexpr int maxHeight = 1000;

    RVExprNode();
    explicit RVExprNode(RVExprOpcode opcode, Value value = {});
    RVExprNode(RVExprOpcode opcode, std::vector<RVExprNode> operands);
    RVExprNode(RVExprNode&&) noexcept;
    RVExprNode(const RVExprNode&);
    RVExprNode& operator=(RVExprNode&&) noexcept;
    RVExprNode& operator=(const RVExprNode&);
    ~RVExprNode();

    explicit operator bool() const { return opcode != RVExprOpcode::None; }
    const RVExprNode& operator[](std::size_t operand) const { return operands[operand]; }
    bool has(std::size_t operand) const { return operand < operands.size() && operands[operand]; }

    double number() const { return *std::get_if<double>(&value); }
    const DateTime& dateTime() const { return *std::get_if<DateTime>(&value); }
    const Decimal& decimal() const { return *std::get_if<Decimal>(&value); }
    std::u16string_view text() const { return **std::get_if<Text>(&value); }
    const std::shared_ptr<RVAggregate>& aggregate() const {
        return *std::get_if<std::shared_ptr<RVAggregate>>(&value);
    }
    const RVFieldReference& field() const {
        return **std::get_if<std::shared_ptr<const RVFieldReference>>(&value);
    }

    RVExprOpcode opcode = RVExprOpcode::None;
    std::uint16_t column = 0;    // a column from 1, an argument from 0, a value of a crosstab
    std::int16_t rowOffset = 0;  // from the current row
    RVAggregateRange range = allRows;
    std::uint16_t level = 0;  // of a crosstab's header
    std::uint16_t height = 1;
    bool original = false;  // the value as it was retrieved

    Value value;
    std::vector<RVExprNode> operands;
};
static_assert(sizeof(RVExprNode) == 64, "a node fills one cache line");

// The static type of a tree's result.
RVExprType rvExprStaticType(const RVExprNode&);
// The length of a node in stored definitions, without what it points to.
std::size_t rvExprNodeSize(const RVExprNode&);
// The form of an operation for operands of this type; None if there is none.
RVExprOpcode typedForm(RVExprOpcode general, RVExprType);
// The way back: sum over decimals is Sum with operands of type Decimal.
struct GeneralForm {
    RVExprOpcode opcode;
    RVExprType operands;
};
GeneralForm generalForm(RVExprOpcode typed);

// Same operations over the same columns and constants.
bool rvExprEqual(const RVExprNode&, const RVExprNode&);

// Calls visit(node) for a tree's nodes, each before its operands. A visit that answers false leaves the
// operands out.
template <typename Visit>
void visitNodes(const RVExprNode& tree, Visit&& visit) {
    if (!tree || !visit(tree)) return;
    for (auto& operand : tree.operands) visitNodes(operand, visit);
}

bool isAggregate(RVExprOpcode);
// Whether the tree's value depends on more rows than the current one.
bool rvExprHasAggregate(const RVExprNode&);

}  // namespace rowvane
