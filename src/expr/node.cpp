#include "expr/node.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "expr/field_reference.h"

namespace rowvane {

namespace {

constexpr std::size_t layoutSizes[] = {
#define LAYOUT(name, size) size,
#include "expr/opcodes.def"
};

struct TypedForms {
    RVExprOpcode number, text, date, time, decimal;
};

constexpr TypedForms typedForms[] = {
#define TYPED(number, text, date, time, decimal) \
    {RVExprOpcode::number, RVExprOpcode::text, RVExprOpcode::date, RVExprOpcode::time, RVExprOpcode::decimal},
#include "expr/opcodes.def"
};

struct SameValue {
    const RVExprNode::Value& other;

    template <typename T>
    const T& same() const {
        return *std::get_if<T>(&other);
    }
    bool operator()(std::monostate) const { return true; }
    bool operator()(double a) const { return a == same<double>(); }
    bool operator()(const DateTime& a) const { return std::memcmp(&a, &same<DateTime>(), sizeof a) == 0; }
    bool operator()(const Decimal& a) const { return std::memcmp(&a, &same<Decimal>(), sizeof a) == 0; }
    bool operator()(const RVExprNode::Text& a) const { return *a == *same<RVExprNode::Text>(); }
    bool operator()(const std::shared_ptr<const RVFieldReference>& a) const {
        return a->name == same<std::shared_ptr<const RVFieldReference>>()->name;
    }
    // Implied by the operands and the range.
    bool operator()(const std::shared_ptr<RVAggregate>&) const { return true; }
};

}  // namespace

constinit const std::array<OpcodeInfo, opcodeCount> opcodeTable = [] {
    std::array<OpcodeInfo, opcodeCount> table{};
#define OPCODE(number, name, layout, type) table[number] = {NodeLayout::layout, RVExprType::type};
#include "expr/opcodes.def"
    return table;
}();

RVExprNode::RVExprNode() = default;
RVExprNode::RVExprNode(RVExprNode&&) noexcept = default;
RVExprNode::RVExprNode(const RVExprNode&) = default;
RVExprNode& RVExprNode::operator=(RVExprNode&&) noexcept = default;
RVExprNode& RVExprNode::operator=(const RVExprNode&) = default;
RVExprNode::~RVExprNode() = default;

RVExprNode::RVExprNode(RVExprOpcode opcode, Value value) : opcode(opcode), value(std::move(value)) {}

RVExprNode::RVExprNode(RVExprOpcode opcode, std::vector<RVExprNode> operands)
    : opcode(opcode), operands(std::move(operands)) {
    for (auto& operand : this->operands) height = std::max<std::uint16_t>(height, operand.height + 1);
}

RVExprType rvExprStaticType(const RVExprNode& tree) {
    if (!tree) return RVExprType::Unknown;
    RVExprType type = infoOf(tree.opcode).type;
    return type != RVExprType::Unknown || tree.operands.empty() ? type : rvExprStaticType(tree[0]);
}

std::size_t rvExprNodeSize(const RVExprNode& node) {
    NodeLayout layout = node ? infoOf(node.opcode).layout : NodeLayout::Never;
    std::size_t size = layoutSizes[static_cast<std::size_t>(layout)];
    switch (layout) {
        case NodeLayout::Call:
        case NodeLayout::List:
        case NodeLayout::Values:
        case NodeLayout::Case:
            // The first 16 bytes of a CASE include its subject and ELSE.
            return size + 4 * (node.operands.size() - (layout == NodeLayout::Case ? 2 : 0));
        default:
            return size;
    }
}

RVExprOpcode typedForm(RVExprOpcode general, RVExprType type) {
    auto* forms = std::ranges::find(typedForms, general, &TypedForms::number);
    if (forms == std::end(typedForms)) return general;
    switch (type) {
        case RVExprType::String:
            return forms->text;
        case RVExprType::DateTime:
            return forms->date;
        case RVExprType::Time:
            return forms->time;
        case RVExprType::Decimal:
            return forms->decimal;
        default:
            return general;
    }
}

GeneralForm generalForm(RVExprOpcode typed) {
    for (const TypedForms& forms : typedForms)
        for (RVExprType type : {RVExprType::Number, RVExprType::String, RVExprType::DateTime,
                                RVExprType::Time, RVExprType::Decimal})
            if (typedForm(forms.number, type) == typed) return {forms.number, type};
    return {typed, RVExprType::Number};
}

bool rvExprEqual(const RVExprNode& a, const RVExprNode& b) {
    return a.opcode == b.opcode && a.column == b.column && a.rowOffset == b.rowOffset && a.range == b.range &&
           a.level == b.level && a.original == b.original && a.value.index() == b.value.index() &&
           std::visit(SameValue{b.value}, a.value) && std::ranges::equal(a.operands, b.operands, rvExprEqual);
}

bool isAggregate(RVExprOpcode opcode) {
    NodeLayout layout = infoOf(opcode).layout;
    return layout == NodeLayout::Aggregate || layout == NodeLayout::Ranked;
}

bool rvExprHasAggregate(const RVExprNode& tree) {
    bool found = false;
    visitNodes(tree, [&found](const RVExprNode& node) {
        found = found || isAggregate(node.opcode);
        return !found;
    });
    return found;
}

}  // namespace rowvane
