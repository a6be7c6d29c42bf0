#include "graph/model/graph_axis.h"

#include <cmath>

#include "core/attributes/text_value.h"
#include "core/attributes/value_text.h"

namespace rowvane {

namespace {

std::u16string boundText(const BGRAxis& axis, double number, const BGRValue& moment) {
    std::u16string text;
    const BGRValue value = axis.dataType == BGRDataType::Number ? BGRValue(number) : moment;
    if (value.isNull() || axis.dataType == BGRDataType::String) return text;
    const auto type = static_cast<RVColumnType>(axis.dataType);
    // The display format of a date may omit the century, so it isn't used.
    isMoment(axis.dataType) ? rvValueToText(text, value.cell(), type)
                            : void(rvValueFormatText(text, value.cell(), type));
    return text;
}

// Converts a text to a value of the axis. Returns nothing if that isn't possible.
std::optional<BGRValue> boundOf(const BGRAxis& axis, std::u16string_view text) {
    if (axis.dataType != BGRDataType::Number && !isMoment(axis.dataType)) return std::nullopt;
    const TextValue read =
        valueOfText(text, static_cast<RVColumnType>(axis.dataType), 0, NumberForm::Regional);
    const BGRValue value(read.value);
    return read.fits && !value.isNull() ? std::optional(value) : std::nullopt;
}

}  // namespace

BGRAxis::BGRAxis(BGRAxisKind axis) : kind(axis) {
    labelText.alignment = BGRTextAlignment::Center;
    if (kind == BGRAxisKind::Value) {
        dataType = BGRDataType::Number;
        maximum = 100;
        originLine = lineWord(BGRLineStyle::Solid);
    }
    shadesBackEdge = kind == BGRAxisKind::Category;
}

int BGRAxis::setRoundToUnit(BGRRoundToUnit unit) {
    using Unit = BGRRoundToUnit;
    auto suits = [&](Unit first, Unit last) { return unit >= first && unit <= last; };
    const bool accepted = unit == Unit::Default ||
                          (dataType == BGRDataType::String && unit == Unit::DefaultOfTexts) ||
                          (dataType == BGRDataType::Number && unit == Unit::Units) ||
                          (dataType == BGRDataType::DateTime && suits(Unit::Years, Unit::Microseconds)) ||
                          (dataType == BGRDataType::Date && suits(Unit::Years, Unit::Days)) ||
                          (dataType == BGRDataType::Time && suits(Unit::Hours, Unit::Microseconds));
    if (!accepted) return -1;
    roundToUnit = unit;
    return 0;
}

int BGRAxis::setMinimum(double value) {
    return setRange(value, maximum);
}

int BGRAxis::setMaximum(double value) {
    return setRange(minimum, value);
}

int BGRAxis::setRange(double least, double most) {
    if (dataType != BGRDataType::Number) return 1;
    if (!std::isfinite(least) || !std::isfinite(most) || !(least < most)) return -1;
    minimum = least;
    maximum = most;
    given.reset();
    return 0;
}

int BGRAxis::setMinimumMoment(const DateTime& moment) {
    const BGRValue value(moment);
    if (value.isNull()) return -2;
    if (!maximumValue.isNull() && maximumValue.compare(value) <= 0) return -3;
    minimumValue = value;
    return 0;
}

int BGRAxis::setMaximumMoment(const DateTime& moment) {
    const BGRValue value(moment);
    if (minimumValue.isNull()) return -1;
    if (value.isNull()) return -3;
    if (value.compare(minimumValue) <= 0) return -4;
    maximumValue = value;
    return 0;
}

int BGRAxis::setMomentRange(const DateTime& least, const DateTime& most) {
    const BGRValue low(least), high(most);
    if (low.isNull()) return -1;
    if (high.isNull()) return -2;
    if (high.compare(low) <= 0) return -3;
    minimumValue = low;
    maximumValue = high;
    return 0;
}

std::u16string BGRAxis::minimumText() const {
    return boundText(*this, minimum, minimumValue);
}
std::u16string BGRAxis::maximumText() const {
    return boundText(*this, maximum, maximumValue);
}

int BGRAxis::setMinimumText(std::u16string_view text) {
    const std::optional<BGRValue> value = boundOf(*this, text);
    if (!value) return -1;
    return (value->number() ? setMinimum(*value->number()) : setMinimumMoment(*value->moment())) == 0 ? 0
                                                                                                      : -2;
}

int BGRAxis::setMaximumText(std::u16string_view text) {
    const std::optional<BGRValue> value = boundOf(*this, text);
    if (!value) return -1;
    return (value->number() ? setMaximum(*value->number()) : setMaximumMoment(*value->moment())) == 0 ? 0
                                                                                                      : -2;
}

int BGRAxis::setRangeTexts(std::u16string_view least, std::u16string_view most) {
    const std::optional<BGRValue> low = boundOf(*this, least), high = boundOf(*this, most);
    if (!low) return -1;
    if (!high) return -2;
    const int stored = low->number() ? setRange(*low->number(), *high->number())
                                     : setMomentRange(*low->moment(), *high->moment());
    return stored == 0 ? 0 : -3;
}

double BGRAxis::toScale(double value) const {
    switch (scaleType) {
        case BGRScaleType::Log10:
            return value > 0 ? std::log10(value) : 0;
        case BGRScaleType::LogE:
            return value > 0 ? std::log(value) : 0;
        default:
            return value;
    }
}

double BGRAxis::fromScale(double value) const {
    switch (scaleType) {
        case BGRScaleType::Log10:
            return std::pow(10, value);
        case BGRScaleType::LogE:
            return std::exp(value);
        default:
            return value;
    }
}

}  // namespace rowvane
