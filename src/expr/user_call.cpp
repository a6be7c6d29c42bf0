#include <algorithm>
#include <iterator>

#include "core/instance.h"
#include "core/library_call.h"
#include "expr/evaluator.h"
#include "expr/parser.h"
#include "platform/host_vm.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

// Calls of functions that are defined in scripts of the host program.

namespace rowvane {

using Op = RVExprOpcode;

namespace {

// The types of expressions for the types of function arguments and results. An argument is converted to the
// first type with the matching form.
struct ValueType {
    HostVm::Type type;
    RVExprType of;
    Op call;
};
constexpr ValueType valueTypes[] = {
    {HostVm::Text, RVExprType::String, Op::CallText},
    {HostVm::Number, RVExprType::Number, Op::CallNumber},
    {HostVm::DateTime, RVExprType::DateTime, Op::CallDate},
    {HostVm::Time, RVExprType::Time, Op::CallTime},
    {HostVm::Decimal, RVExprType::Decimal, Op::CallDecimal},
    {HostVm::Boolean, RVExprType::Boolean, Op::CallBoolean},
    {HostVm::Date, RVExprType::DateTime, Op::CallDate},
    {HostVm::Real, RVExprType::Number, Op::CallNumber},
    {HostVm::Long, RVExprType::Number, Op::CallNumber},
    {HostVm::ULong, RVExprType::Number, Op::CallNumber},
};

std::vector<HostVm::Type> typesOf(const std::vector<RVExprNode>& arguments) {
    std::vector<HostVm::Type> types;
    for (auto& argument : arguments) {
        auto* known = std::ranges::find(valueTypes, rvExprStaticType(argument), &ValueType::of);
        types.push_back(known == std::end(valueTypes) ? HostVm::Text : known->type);
    }
    return types;
}

struct ToHost {
    HostVm::Value operator()(std::monostate) const { return {}; }
    HostVm::Value operator()(std::u16string_view value) const { return std::u16string(value); }
    HostVm::Value operator()(const Decimal& value) const { return value; }
    HostVm::Value operator()(const DateTime& value) const { return value; }
    template <typename Number>
    HostVm::Value operator()(Number value) const {
        return static_cast<double>(value);
    }
};

HostVm::Value evaluate(const RVExprNode& argument, const RVExprEvalContext& context) {
    if (rvExprStaticType(argument) == RVExprType::Boolean) {
        const int value = rvExprEvalBoolean(argument, context);
        return value < 0 ? HostVm::Value() : value != 0;
    }
    TextBuffer buffer;
    HostVm::Value value = std::visit(ToHost(), rvExprEvalValue(argument, context, buffer));
    // Functions with numeric parameters get a double, even for long keys.
    if (const auto* key = std::get_if<Decimal>(&value);
        key && rvExprStaticType(argument) == RVExprType::Number)
        return toDouble(*key);
    return value;
}

}  // namespace

// Called after the name has been read, when a parenthesis follows.
RVExprNode RVExprParser::userCall(std::u16string_view word) {
    std::u16string name = toLower(word);
    tokens.match(TokenKind::OpenParen);
    std::vector<RVExprNode> arguments;
    while (tokens.peek() != TokenKind::CloseParen) {
        if (!arguments.empty() && !tokens.matchOperator(u",")) return fail(text_id::CloseParenExpected);
        arguments.push_back(argument('a'));
        if (!arguments.back()) return {};
    }
    tokens.match(TokenKind::CloseParen);

    const HostCallback asks(instance_);
    const HostVm::Function function = instance_.host->vmFunctionFind(name, typesOf(arguments));
    asks.throwIfDestroyed();
    if (function.found == HostVm::Found::Unknown) return fail(text_id::UserFunctionNotFound);
    auto* result = std::ranges::find(valueTypes, function.returnType, &ValueType::type);
    if (function.found != HostVm::Found::Yes || result == std::end(valueTypes))
        return fail(text_id::FunctionArgumentNotValid);
    RVExprNode call = node(result->call, std::move(arguments));
    call.value = std::make_shared<const std::u16string>(std::move(name));
    return call;
}

HostVm::Value rvExprCallUserFunction(const RVExprNode& call, const RVExprEvalContext& context) {
    HostVm* host = context.instance.host;
    if (!host) return {};
    std::vector<HostVm::Value> arguments;
    for (auto& argument : call.operands) arguments.push_back(evaluate(argument, context));
    const HostCallback calls(context.instance);
    const HostVm::Function function = host->vmFunctionFind(call.text(), typesOf(call.operands));
    calls.throwIfDestroyed();
    if (function.found != HostVm::Found::Yes) return {};
    HostVm::Value result = host->vmFunctionInvoke(function, arguments);
    calls.throwIfDestroyed();
    return result;
}

}  // namespace rowvane
