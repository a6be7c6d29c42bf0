#include "data/text_value.h"

#include "core/compare.h"
#include "core/table_block.h"
#include "platform/text/text.h"
#include "platform/values/datetime_text.h"
#include "platform/values/number_text.h"

namespace rowvane {

namespace {

std::optional<CellValue> dateOf(std::u16string_view text, DateTimeKind kind) {
    RVDateTime value = parseDateTime(text, kind);
    if (value.isNull()) return std::nullopt;
    return value;
}

}  // namespace

std::optional<CellValue> valueOfText(std::u16string_view text, const RVColumnDef& column) {
    auto number = [&] { return textToDouble(shrDecimalTextPrepare(text)); };
    switch (column.type) {
        case RVColumnType::Char:
            return text;
        case RVColumnType::Number:
        case RVColumnType::Real:
        case RVColumnType::Long:
        case RVColumnType::ULong:
            return number();
        case RVColumnType::Decimal:
            return shrDecimalParseText(shrDecimalTextPrepare(text), column.length);
        case RVColumnType::DateTime:
            return dateOf(text, DateTimeKind::DateTime);
        case RVColumnType::Date:
            return dateOf(text, DateTimeKind::Date);
        case RVColumnType::Time:
            return dateOf(text, DateTimeKind::Time);
        default:
            return CellValue();
    }
}

bool sameValue(const CellValue& a, const CellValue& b) {
    if (a.index() != b.index()) return false;
    return std::visit(
        [&](const auto& value) {
            using Value = std::decay_t<decltype(value)>;
            const Value& other = *std::get_if<Value>(&b);
            if constexpr (std::is_same_v<Value, RVDateTime>)
                return rvCompareDateTime(value, other) == 0;
            else
                return value == other;
        },
        a);
}

}  // namespace rowvane
