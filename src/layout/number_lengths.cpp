#include "layout/number_lengths.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <type_traits>

#include "core/expression.h"
#include "core/instance.h"
#include "objects/column_gob.h"
#include "objects/shared_attributes.h"
#include "objects/shown_value.h"
#include "platform/draw/font.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool changesByRow(const RVColumnGob& column) {
    bool changes = column.format && !column.format->isLiteral();
    forEachExpression(fontAttributes(), const_cast<RVFont*>(&column.font),
                      [&](RVAttribute& attribute, const Attribute&) { changes |= !attribute->isLiteral(); });
    return changes;
}

bool hasEvenDigits(const RealFont& font) {
    return std::ranges::all_of(std::u16string_view(u"123456789"), [&](char16_t digit) {
        return font.glyph(digit).advance == font.glyph(u'0').advance;
    });
}

}  // namespace

NumberLengths::NumberLengths(const RVInstance& instance, const RVColumnGob& column, const RealFont& font) {
    if (!showsNumber(instance, column) || column.editStyle != RVEditStyleKind::Edit || column.isPassword() ||
        changesByRow(column) || !hasEvenDigits(font))
        return;
    std::u16string buffer;
    const std::u16string_view format = rvExprTextAttr(instance, column.format, buffer);
    showsAllDecimals_ = format.empty() || equalCaseBlind(format, u"[general]");
    const std::size_t point = std::min(format.find(u'.'), format.size());
    const std::u16string_view whole = format.substr(0, point), decimals = format.substr(point);
    if (showsAllDecimals_)
        decimals_ = 0;
    else if (whole.find_first_not_of(u"#,0") == whole.npos &&
             decimals.find_first_not_of(u".0") == decimals.npos)
        decimals_ = std::max(static_cast<int>(decimals.size()) - 1, 0);
}

bool NumberLengths::isKnown(const CellValue& value) {
    if (!decimals_) return false;
    const double number = std::visit(
        [](const auto& given) -> double {
            if constexpr (std::is_arithmetic_v<std::decay_t<decltype(given)>>) return given;
            return NAN;
        },
        value);
    constexpr double mostExact = 1e15;
    const double digits = std::round(std::abs(number) * std::pow(10, *decimals_));
    if (!(digits < mostExact) || (showsAllDecimals_ && digits != std::abs(number))) return false;
    std::uint32_t bit = 1;
    for (double limit = 10; digits >= limit; limit *= 10) bit <<= 1;
    std::uint32_t& lengths = number < 0 ? negative_ : positive_;
    const bool isKnown = lengths & bit;
    lengths |= bit;
    return isKnown;
}

}  // namespace rowvane
