#include "core/describe.h"
#include "core/instance.h"
#include "expr/evaluator.h"
#include "platform/number_digits.h"
#include "platform/text.h"

namespace rowvane {

using Op = RVExprOpcode;

bool isNumberText(std::u16string_view text) {
    std::size_t length = 0;
    text = trimSpace(text);
    textToDouble(text, &length);
    return length > 0 && length == text.size();
}

RVDateTime textToMoment(std::u16string_view, RVExprOpcode) {
    return {};
}

std::u16string_view rvExprValueToText(const RVExprNode& node, const RVExprEvalContext& context,
                                      TextBuffer& buffer) {
    std::u16string text;
    switch (rvExprStaticType(node)) {
        case RVExprType::String:
        case RVExprType::Bitmap:
            return rvExprEvalString(node, context, buffer);
        case RVExprType::Boolean:
            return rvExprEvalBoolean(node, context) != 0 ? u"true" : u"false";
        case RVExprType::Number: {
            double value = rvExprEvalDouble(node, context);
            if (isNull(value) || !std::isfinite(value)) return {};
            digitsOf(value).appendPlain(text);
            break;
        }
        case RVExprType::Decimal: {
            RVDecimal value = rvExprEvalDecimal(node, context);
            if (value.isNull()) return {};
            text = shrDecimalToText(value);
            break;
        }
        default:
            return {};
    }
    return buffer.keep(text);
}

std::u16string_view formatFunction(const RVExprNode& node, const RVExprEvalContext& context,
                                   TextBuffer& buffer) {
    return node.has(1) || node.opcode == Op::DayName ? std::u16string_view()
                                                     : rvExprValueToText(node[0], context, buffer);
}

std::u16string_view argumentText(const RVExprNode& node, const RVExprEvalContext& context, TextBuffer&) {
    auto* value = argumentValue<std::u16string>(node, context);
    return value ? std::u16string_view(*value) : std::u16string_view();
}

}  // namespace rowvane
