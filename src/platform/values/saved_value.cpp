#include "platform/values/saved_value.h"

#include <algorithm>
#include <cmath>

#include "platform/text/text.h"
#include "platform/values/datetime_text.h"
#include "platform/values/number_digits.h"
#include "platform/values/real.h"

namespace rowvane {

SavedValue::SavedValue(const CellValue& value) {
    std::visit(
        [this](const auto& content) {
            using Content = std::decay_t<decltype(content)>;
            if constexpr (std::is_same_v<Content, std::u16string_view>) {
                form = Form::Text;
                text = content;
            } else if constexpr (std::is_same_v<Content, DateTime>) {
                form = content.isNull() ? Form::Null : Form::Moment;
                moment = content;
            } else if constexpr (std::is_same_v<Content, Decimal>) {
                form = content.isNull() ? Form::Null : Form::Number;
                number = toDouble(content);
                decimal = content;
            } else if constexpr (std::is_same_v<Content, float>) {
                form = Form::Number;
                number = widen(content);
            } else if constexpr (std::is_arithmetic_v<Content>) {
                form = Form::Number;
                number = content;
            }
        },
        value);
    if (form == Form::Number && !std::isfinite(number)) form = Form::Null;
}

void SavedValue::appendDigits(std::u16string& out, char16_t decimalMark) const {
    if (decimal.isNull())
        appendPlain(out, number, decimalMark);
    else
        digitsOf(decimal).appendPlain(out, decimalMark);
}

std::string SavedValue::digits() const {
    std::u16string text;
    appendDigits(text, u'.');
    return toUtf8(text);
}

std::string SavedValue::digits(std::size_t width) const {
    const std::string all = digits();
    if (all.size() <= width) return all;
    NumberDigits shorter = decimal.isNull() ? digitsOf(number) : digitsOf(decimal);
    shorter.round(std::max(shorter.decimals() - static_cast<int>(all.size() - width), 0));
    std::u16string text;
    shorter.appendPlain(text);
    return toUtf8(text);
}

void SavedValue::keepKey(std::u16string& room) {
    if (form != Form::Number || decimal.isNull()) return;
    constexpr int mostDigits = 15;
    const NumberDigits all = digitsOf(decimal);
    if (all.point <= mostDigits || all.decimals() > 0) return;
    room.clear();
    all.appendPlain(room);
    form = Form::Text;
    text = room;
}

std::string SavedValue::momentText() const {
    std::string text;
    appendDateTime(text, moment, '.', FractionDigits::ThreeOrSix);
    return text;
}

}  // namespace rowvane
