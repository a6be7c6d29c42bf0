#include "saveas/column_formats.h"

#include <algorithm>
#include <bit>

namespace rowvane {

std::optional<double> spreadsheetDate(const DateTime& value) {
    constexpr int lastYear = 9999;
    double days = 0;
    if (value.hasDate()) {
        const int day = shrDateDaysAfter(value, shrDateTimeMake(1900, 1, 1)) + 1;
        if (day < 1 || value.year + 1900 > lastYear) return std::nullopt;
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
