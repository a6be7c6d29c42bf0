#include "core/instance.h"
#include "core/instance_registry.h"
#include "expr/evaluator.h"
#include "expr/parser.h"
#include "platform/host_vm.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

// Calls of functions that the host's scripts define.

namespace rowvane {

using Op = RVExprOpcode;

namespace {

HostVm::Type hostType(RVExprType type) {
    switch (type) {
        case RVExprType::Number:
            return HostVm::Number;
        case RVExprType::Decimal:
            return HostVm::Decimal;
        case RVExprType::Boolean:
            return HostVm::Boolean;
        case RVExprType::Time:
            return HostVm::Time;
        case RVExprType::DateTime:
            return HostVm::DateTime;
        default:
            return HostVm::Text;
    }
}

std::vector<HostVm::Type> typesOf(const std::vector<RVExprNode>& arguments) {
    std::vector<HostVm::Type> types;
    for (auto& argument : arguments) types.push_back(hostType(rvExprStaticType(argument)));
    return types;
}

// The call's form for what the function returns; None for what expressions can't hold.
Op formFor(std::uint16_t returnType) {
    switch (returnType) {
        case 1:
        case 2:
        case 3:
        case HostVm::Number:
        case 9:
        case 10:
        case 21:
            return Op::CallNumber;
        case HostVm::Decimal:
            return Op::CallDecimal;
        case HostVm::Text:
        case 18:  // one character
            return Op::CallText;
        case HostVm::Boolean:
            return Op::CallBoolean;
        case 12:
        case HostVm::DateTime:
            return Op::CallDate;
        case HostVm::Time:
            return Op::CallTime;
        default:
            return Op::None;
    }
}

HostVm::Value evaluate(const RVExprNode& argument, const RVExprEvalContext& context) {
    switch (rvExprStaticType(argument)) {
        case RVExprType::Number: {
            double value = rvExprEvalDouble(argument, context);
            return isNull(value) ? HostVm::Value() : value;
        }
        case RVExprType::Decimal: {
            RVDecimal value = rvExprEvalDecimal(argument, context);
            return value.isNull() ? HostVm::Value() : value;
        }
        case RVExprType::Boolean: {
            int value = rvExprEvalBoolean(argument, context);
            return value < 0 ? HostVm::Value() : value != 0;
        }
        case RVExprType::Time:
        case RVExprType::DateTime: {
            RVDateTime value = rvExprEvalDateTime(argument, context);
            return value.isNull() ? HostVm::Value() : value;
        }
        default: {
            TextBuffer buffer;
            std::u16string_view value = rvExprEvalString(argument, context, buffer);
            return isNull(value) ? HostVm::Value() : std::u16string(value);
        }
    }
}

}  // namespace

// The name has been read, and a parenthesis follows.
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

    HostVm::Function function = instance_.host->vmFunctionFind(name, typesOf(arguments));
    if (function.found == HostVm::Found::Unknown) return fail(text_id::UserFunctionNotFound);
    Op opcode = function.found == HostVm::Found::Yes ? formFor(function.returnType) : Op::None;
    if (opcode == Op::None) return fail(text_id::FunctionArgumentNotValid);
    RVExprNode call = node(opcode, std::move(arguments));
    call.value = std::make_shared<const std::u16string>(std::move(name));
    return call;
}

HostVm::Value rvExprCallUserFunction(const RVExprNode& call, const RVExprEvalContext& context) {
    HostVm* host = context.instance.host;
    if (!host) return {};
    std::vector<HostVm::Value> arguments;
    for (auto& argument : call.operands) arguments.push_back(evaluate(argument, context));
    HostVm::Function function = host->vmFunctionFind(call.text(), typesOf(call.operands));
    if (function.found != HostVm::Found::Yes) return {};
    std::uint32_t id = context.instance.id;
    HostVm::Value result = host->vmFunctionInvoke(function, arguments);
    if (!findInstance(id)) throw InstanceGone{id};
    context.rowsMayHaveChanged();
    return result;
}

}  // namespace rowvane
