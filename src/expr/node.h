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

// The operands and data of a node, depending on its opcode.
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

// The rows of an aggregate: one of these constants, or the level of a group, from 0.
using RVAggregateRange = std::int16_t;
inline constexpr RVAggregateRange allRows = -1, pageRows = -2, objectRows = -3;

// One operation with its operands, which are stored next to each other. An omitted operand is a node with the
// opcode None.
class RVExprNode {
 public:
    using Text = std::shared_ptr<const std::u16string>;
    using Value = std::variant<std::monostate, double, DateTime, Decimal, Text, std::shared_ptr<RVAggregate>,
                               std::shared_ptr<const RVFieldReference>>;

    // The maximum height of a tree. Recursive functions never need more nested calls.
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
    std::uint16_t column = 0;    // a column from 1, an argument from 0, or a value of a crosstab
    std::int16_t rowOffset = 0;  // from the current row
    RVAggregateRange range = allRows;
    std::uint16_t level = 0;  // of the header, in a crosstab
    std::uint16_t height = 1;
    bool original = false;  // the value as it was retrieved from the database

    Value value;
    std::vector<RVExprNode> operands;
};
static_assert(sizeof(RVExprNode) == 64, "a node fills one cache line");

// The type of the result.
RVExprType rvExprStaticType(const RVExprNode&);
// The size of a node in compiled definitions, without the data that it points to.
std::size_t rvExprNodeSize(const RVExprNode&);
// Returns the variant of an opcode for operands of this type, or None if it doesn't exist.
RVExprOpcode typedForm(RVExprOpcode general, RVExprType);
// The reverse of typedForm: a sum over decimals becomes Sum with operands of the type Decimal.
struct GeneralForm {
    RVExprOpcode opcode;
    RVExprType operands;
};
GeneralForm generalForm(RVExprOpcode typed);

// Returns whether two trees consist of the same operations, columns and constants.
bool rvExprEqual(const RVExprNode&, const RVExprNode&);

// Calls visit(node) for the nodes of a tree, each one before its operands. If a call returns false, the
// operands are skipped.
template <typename Visit>
void visitNodes(const RVExprNode& tree, Visit&& visit) {
    if (!tree || !visit(tree)) return;
    for (auto& operand : tree.operands) visitNodes(operand, visit);
}

bool isAggregate(RVExprOpcode);
// Returns whether the expression contains an aggregate.
bool rvExprHasAggregate(const RVExprNode&);

}  // namespace rowvane
