/*
 * Turns an attribute into a pixel length, number or string for the row in instance.evaluation.row.
 * Where an attribute has an expression tree, its result is used first, and the literal stands in
 * when the result is null; an attribute that is itself null gives zero or empty text. Literal
 * lengths are cached in the attribute, while computed ones are converted at each call.
 */
#include <algorithm>

#include "core/attributes/units.h"
#include "core/expression.h"
#include "core/instance.h"
#include "expr/evaluator.h"

namespace rowvane {

namespace {

template <typename T>
T literalOf(const RVExprRoot& root, T absent) {
    auto* value = std::get_if<T>(&root.literal);
    return value ? *value : absent;
}

// The result is limited, so that positions can be added without overflow.
std::int32_t toPixels(const RVInstance& instance, const RVExprRoot& root, std::int32_t length) {
    // Two lengths at the limit add up to 20,000,000, far below the 32-bit maximum of
    // 2,147,483,647. Values without an axis are returned before the limit applies.
    constexpr std::int32_t most = 10'000'000;
    if (root.axis == Axis::None) return length;
    return std::clamp(rvUnitsToPixels(instance, root.axis, length), -most, most);
}

}  // namespace

std::int32_t rvExprAttrLiteralPixels(const RVInstance& instance, const RVAttribute& attribute) {
    if (!attribute) return 0;
    // The cached pixels hold for one scaleGeneration. A new generation forces another conversion,
    // so a cached length can't outlive a change of scale.
    if (attribute->pixelsGeneration != instance.scaleGeneration) {
        const bool* isOn = std::get_if<bool>(&attribute->literal);
        attribute->pixels = isOn ? *isOn : toPixels(instance, *attribute, literalNumber(attribute));
        attribute->pixelsGeneration = instance.scaleGeneration;
    }
    return attribute->pixels;
}

std::int32_t rvExprEvalIntAttr(const RVInstance& instance, const RVAttribute& attribute) {
    if (!attribute || attribute->isLiteral()) return rvExprAttrLiteralPixels(instance, attribute);
    double value = rvExprEvalDouble(*attribute->tree, RVExprEvalContext(instance, instance.evaluation.row));
    if (isNull(value)) return rvExprAttrLiteralPixels(instance, attribute);
    return toPixels(instance, *attribute, toWhole(value));
}

double rvExprEvalDoubleAttr(const RVInstance& instance, const RVAttribute& attribute) {
    if (!attribute) return 0;
    double value = nullNumber;
    if (attribute->tree)
        value = rvExprEvalDouble(*attribute->tree, RVExprEvalContext(instance, instance.evaluation.row));
    return isNull(value) ? literalOf(*attribute, 0.0) : value;
}

std::u16string rvExprEvalStringAttr(const RVInstance& instance, const RVAttribute& attribute) {
    if (!attribute) return {};
    if (attribute->tree) {
        TextBuffer buffer;
        std::u16string_view text =
            rvExprEvalString(*attribute->tree, RVExprEvalContext(instance, instance.evaluation.row), buffer);
        // The view may point into buffer, which ends with this block, so the text is copied before
        // returning.
        if (!isNull(text)) return std::u16string(text);
    }
    return literalOf(*attribute, std::u16string());
}

std::u16string_view rvExprTextAttr(const RVInstance& instance, const RVAttribute& attribute,
                                   std::u16string& buffer) {
    // A literal is returned as a view into the attribute, without a copy and with the caller's
    // buffer unchanged. Otherwise the view points into that buffer, so the caller has to keep both
    // alive while it uses the result.
    if (attribute && attribute->isLiteral()) {
        auto* literal = std::get_if<std::u16string>(&attribute->literal);
        return literal ? std::u16string_view(*literal) : std::u16string_view();
    }
    buffer = rvExprEvalStringAttr(instance, attribute);
    return buffer;
}

}  // namespace rowvane
