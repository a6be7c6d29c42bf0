/*
 * Converts values to text, either in a neutral form for lookups or in a display format. The
 * content of the value selects the formatter, and the column type selects the default format and
 * the parts of a date. Formats pass through the cache of rvDisplayFormatCompile(), whose result is
 * only valid until its next call, so it is used at once. Null appends nothing unless the caller
 * asks rvNullFormatText() for it.
 */
#include "core/attributes/value_text.h"

#include "core/attributes/display_formats.h"
#include "platform/settings.h"
#include "platform/text/text.h"
#include "platform/values/display_format.h"
#include "platform/values/format_code.h"

namespace rowvane {

std::optional<DateTimeKind> dateKindOf(RVColumnType type) {
    switch (type) {
        case RVColumnType::DateTime:
            return DateTimeKind::DateTime;
        case RVColumnType::Date:
            return DateTimeKind::Date;
        case RVColumnType::Time:
            return DateTimeKind::Time;
        default:
            return std::nullopt;
    }
}

void appendMicroseconds(std::u16string& out, const DateTime& value) {
    if (value.microsecond == 0) return;
    out += settings().regional().timeSeparator;
    // Six digits keep the leading zeros, and then the trailing ones are removed: 1500 becomes
    // "001500" and then "0015". The value isn't 0 here, so at least one digit remains.
    appendPadded(out, value.microsecond, 6);
    out.erase(out.find_last_not_of(u'0') + 1);
}

namespace {

std::uint32_t formatDate(std::u16string& out, const DateTime& value, RVColumnType type,
                         std::u16string_view format) {
    // A value without a time switches to the date format only if the format is empty or the usual
    // one, so a custom format is kept. At midnight, only an empty format is replaced, and an
    // explicit "[shortdate] [time]" still shows the time.
    const bool isUsual = format.empty() || equalCaseBlind(format, u"[shortdate] [time]");
    // If a value has no time, only the date is displayed.
    if (type == RVColumnType::DateTime &&
        (value.hasTime() ? value.isMidnight() && format.empty() : isUsual)) {
        type = RVColumnType::Date;
        format = {};
    }
    std::uint32_t color = shrFormatDateTime(out, rvDisplayFormatCompile(format, type), value);
    // The type may have become Date above. In that case the time isn't displayed, and its fraction
    // must not be added either.
    if (format.empty() && type != RVColumnType::Date) appendMicroseconds(out, value);
    return color;
}

}  // namespace

CellValue cellValue(const RVArgumentValue::Value& value) {
    return std::visit(
        [](const auto& content) -> CellValue {
            if constexpr (std::is_same_v<std::decay_t<decltype(content)>, std::u16string>)
                return std::u16string_view(content);
            else
                return content;
        },
        value);
}

// Numbers take the path of rvValueFormatText() without a format, and the color is dropped. A date
// in a column of another type is written with both date and time.
void rvValueToText(std::u16string& out, const CellValue& value, RVColumnType type) {
    if (auto* date = std::get_if<DateTime>(&value))
        out += shrDateTimeToText(*date, dateKindOf(type).value_or(DateTimeKind::DateTime));
    else if (auto* text = std::get_if<std::u16string_view>(&value))
        out += *text;
    else if (!isNull(value))
        rvValueFormatText(out, value, type);
}

std::uint32_t rvValueFormatText(std::u16string& out, const CellValue& value, RVColumnType type,
                                std::u16string_view format) {
    return std::visit(
        [&](const auto& given) -> std::uint32_t {
            using Value = std::decay_t<decltype(given)>;
            if constexpr (std::is_same_v<Value, std::monostate>) {
                return 0;
            } else if constexpr (std::is_same_v<Value, DateTime>) {
                return formatDate(out, given, type, format);
            } else if constexpr (std::is_same_v<Value, std::u16string_view>) {
                const std::u16string& compiled = rvDisplayFormatCompile(format, type);
                // The default format of strings is empty, so the text is then appended unchanged
                // and without a color.
                if (!compiled.empty()) return shrFormatString(out, compiled, given);
                out += given;
                return 0;
            } else {
                const std::u16string& compiled = rvDisplayFormatCompile(format, type);
                // Integers have no formatter of their own and share the one for double, which
                // represents each 32-bit integer exactly.
                if constexpr (std::is_same_v<Value, Decimal>)
                    return shrFormatDecimal(out, compiled, given);
                else if constexpr (std::is_same_v<Value, float>)
                    return shrFormatReal(out, compiled, given);
                else
                    return shrFormatDouble(out, compiled, given);
            }
        },
        value);
}

std::uint32_t rvNullFormatText(std::u16string& out, RVColumnType type, std::u16string_view format) {
    const std::u16string& compiled = rvDisplayFormatCompile(format, type);
    const bool isText = type == RVColumnType::Char || type == RVColumnType::Timestamp;
    // For numbers, the formatter receives nullNumber and chooses the output itself. Strings and
    // dates have no such value, so the section is checked below.
    if (!isText && !dateKindOf(type)) return shrFormatDouble(out, compiled, nullNumber);
    // Without a section of its own for null, the format would treat the empty value like an
    // ordinary one, so nothing is appended.
    if (!SectionWalk(compiled, 1).isOwnSection()) return 0;
    return isText ? shrFormatString(out, compiled, {}) : shrFormatDateTime(out, compiled, {});
}

}  // namespace rowvane
