#include "core/describe.h"
#include "core/instance.h"
#include "expr/evaluator.h"
#include "platform/number_digits.h"
#include "platform/text.h"

namespace rowvane {

using Op = RVExprOpcode;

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
    if (node.opcode == Op::DayName) {
        RVDateTime date = rvExprEvalDateTime(node[0], context);
        return date.hasDate() ? shrDayName(shrDateDayOfWeek(date)) : std::u16string_view();
    }
    return node.has(1) ? std::u16string_view() : rvExprValueToText(node[0], context, buffer);
}

std::u16string_view argumentText(const RVExprNode& node, const RVExprEvalContext& context, TextBuffer&) {
    auto* value = argumentValue<std::u16string>(node, context);
    return value ? std::u16string_view(*value) : std::u16string_view();
}

}  // namespace rowvane
