#include "platform/values/saved_value.h"

#include <cmath>

#include "platform/values/datetime_text.h"
#include "platform/values/number_digits.h"
#include "platform/values/real.h"
#include "platform/text/text.h"

namespace rowvane {

SavedValue::SavedValue(const CellValue& value) {
    std::visit(
        [this](const auto& content) {
            using Content = std::decay_t<decltype(content)>;
            if constexpr (std::is_same_v<Content, std::u16string_view>) {
                form = Form::Text;
                text = content;
            } else if constexpr (std::is_same_v<Content, RVDateTime>) {
                form = content.isNull() ? Form::Null : Form::Moment;
                moment = content;
            } else if constexpr (std::is_same_v<Content, RVDecimal>) {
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

void appendMoment(std::u16string& out, const RVDateTime& value, char16_t decimalMark) {
    if (value.hasDate()) {
        appendPadded(out, static_cast<unsigned>(value.year + 1900), 4);
        out += u'-';
        appendPadded(out, value.month + 1u, 2);
        out += u'-';
        appendPadded(out, value.day, 2);
    }
    if (!value.hasTime()) return;
    if (value.hasDate()) out += u' ';
    appendPadded(out, value.hour, 2);
    out += u':';
    appendPadded(out, value.minute, 2);
    out += u':';
    appendPadded(out, value.second, 2);
    if (value.microsecond == 0) return;
    out += decimalMark;
    appendPadded(out, value.microsecond, 6);
    while (out.back() == u'0') out.pop_back();
}

}  // namespace rowvane
