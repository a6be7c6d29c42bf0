#include "platform/column_formats.h"

#include <algorithm>
#include <bit>

#include "platform/datetime_text.h"
#include "platform/number_digits.h"
#include "platform/real.h"
#include "platform/text.h"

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

double spreadsheetDate(const RVDateTime& value) {
    double days = 0;
    if (value.hasDate()) {
        int day = shrDateDaysAfter(value, shrDateTimeMake(1900, 1, 1)) + 1;
        days = day >= 60 ? day + 1 : day;
    }
    if (!value.hasTime()) return days;
    double seconds = value.hour * 3600 + value.minute * 60 + value.second + value.microsecond / 1e6;
    return days + seconds / 86400;
}

int spreadsheetWidth(const ColumnWriter::Column& column) {
    using Kind = ColumnWriter::Kind;
    constexpr int widest = 60;
    int width = column.kind == Kind::Text ? std::clamp(column.width, 8, widest) : 12;
    if (column.kind == Kind::DateTime) width = 20;
    return std::max(width, std::min(widest, static_cast<int>(column.name.size())));
}

void appendLittleEndian(std::string& out, double value) {
    appendLittleEndian(out, std::bit_cast<std::uint64_t>(value));
}

}  // namespace rowvane
