#include "platform/database/value_conversion.h"

#include <algorithm>
#include <charconv>

#include "platform/text/text.h"
#include "platform/values/sql_datetime.h"

namespace rowvane {

namespace {

std::string_view trimBlanks(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n";
    std::size_t start = std::min(text.find_first_not_of(blanks), text.size());
    return text.substr(start, text.find_last_not_of(blanks) + 1 - start);
}

}  // namespace

bool storeText(CellValue& cell, DbType type, std::string_view text, std::u16string& buffer) {
    if (type == DbType::Text || type == DbType::Binary || type == DbType::Timestamp) {
        assignUtf8(buffer, text);
        cell = std::u16string_view(buffer);
        return true;
    }
    text = trimBlanks(text);
    cell = CellValue();
    if (text.empty() || type == DbType::Blob) return true;
    if (type == DbType::Date || type == DbType::Time || type == DbType::DateTime) {
        std::optional<DateTime> moment = readSqlDateTime(text);
        if (!moment || (type == DbType::Time ? !moment->hasTime() : !moment->hasDate())) return false;
        if (type == DbType::Date) {
            // Use the date as it is written, without converting the time zone.
            constexpr std::size_t day = 10;
            if (text.size() > day) moment = readSqlDateTime(text.substr(0, day));
        } else if (type == DbType::Time) {
            moment->year = DateTime::noDate;
            moment->month = moment->day = 0;
        } else if (!moment->hasTime()) {
            moment->hour = 0;
        }
        cell = *moment;
        return true;
    }
    if (type == DbType::Decimal) {
        assignUtf8(buffer, text);
        Decimal decimal = shrDecimalFromText(buffer);
        cell = decimal;
        return !decimal.isNull();
    }
    const char* end = text.data() + text.size();
    std::int64_t integer = 0;
    if (auto read = std::from_chars(text.data(), end, integer); read.ptr == end && read.ec == std::errc())
        return storeInteger(cell, type, integer);
    double number = 0;
    auto read = std::from_chars(text.data(), end, number);
    return read.ptr == end && read.ec == std::errc() && storeReal(cell, type, number);
}

void storeHexadecimal(CellValue& cell, std::span<const std::byte> bytes, std::u16string& buffer) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF";
    buffer = u"0x";
    buffer.reserve(2 + 2 * bytes.size());
    for (std::byte byte : bytes) {
        buffer += digits[std::to_integer<unsigned>(byte) >> 4];
        buffer += digits[std::to_integer<unsigned>(byte) & 15];
    }
    cell = std::u16string_view(buffer);
}

std::optional<std::string> bytesOf(std::u16string_view hexadecimal) {
    if (startsWithCaseBlind(hexadecimal, u"0x")) hexadecimal.remove_prefix(2);
    std::string digits = toUtf8(hexadecimal);
    if (digits.size() % 2 != 0) return std::nullopt;
    std::string bytes;
    for (std::size_t at = 0; at < digits.size(); at += 2) {
        unsigned char byte = 0;
        const char* end = digits.data() + at + 2;
        if (std::from_chars(digits.data() + at, end, byte, 16).ptr != end) return std::nullopt;
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

std::u16string misfitText(std::int64_t row, std::u16string_view column, std::string_view value) {
    constexpr std::size_t enough = 80;
    return u"Row " + fromUtf8(std::to_string(row)) + u" of the column \"" + std::u16string(column) +
           u"\" holds a value that doesn't fit its type: " + fromUtf8(value).substr(0, enough);
}

}  // namespace rowvane
