/*
 * Converts column values to and from their binary form. The reader is guided by the column type
 * and checks the size before it takes a value, while the writer follows the alternative that the
 * value holds. A wrong size, a type without a stored form or an impossible date makes the
 * ByteReader fail, so callers have to check its state. The sizes in storedSize() must agree with
 * both directions.
 */
#include "core/attributes/stored_value.h"

#include <cmath>
#include <string_view>

#include "platform/text/code_page.h"

namespace rowvane {

namespace {

constexpr std::size_t timestampSize = 64;

void readText(ByteReader& reader, std::size_t size, bool isWide, std::u16string& text) {
    const std::span<const std::byte> bytes = reader.readBytes(size);
    if (isWide) return assignWideText(text, bytes);
    const std::string_view narrow(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // Narrow text ends at the first zero byte, and the rest of the field is ignored. Without a
    // zero, find() returns npos and substr() keeps all bytes.
    text = CodePage::current().decodeLossy(narrow.substr(0, narrow.find('\0')));
}

// Months run from 0 to 11. Days are accepted up to 31 whatever the month is, and a part that the
// value doesn't have isn't checked.
bool isPossible(const DateTime& value) {
    const bool dayFits = !value.hasDate() || (value.month < 12 && value.day >= 1 && value.day <= 31);
    const bool timeFits = !value.hasTime() || (value.hour < 24 && value.minute < 60 && value.second < 60 &&
                                               value.microsecond < 1'000'000);
    return dayFits && timeFits;
}

// Returns null for infinity and NaN, because they can't be sorted.
template <typename Number>
CellValue finite(Number value) {
    return std::isfinite(value) ? CellValue(value) : CellValue();
}

}  // namespace

std::size_t storedSize(RVColumnType type) {
    switch (type) {
        case RVColumnType::Number:
            return 8;
        case RVColumnType::Real:
        case RVColumnType::Long:
        case RVColumnType::ULong:
            return 4;
        case RVColumnType::Decimal:
            return 16;
        case RVColumnType::DateTime:
        case RVColumnType::Date:
        case RVColumnType::Time:
            return 12;
        default:
            return 0;
    }
}

bool hasStoredForm(RVColumnType type) {
    // The size 0 stands for strings as well as for types that can't be stored, so the two string
    // types are tested by name.
    return type == RVColumnType::Char || type == RVColumnType::Timestamp || storedSize(type) != 0;
}

CellValue readStoredValue(ByteReader& reader, std::size_t size, RVColumnType type, std::u16string& text,
                          const StoredForm& form) {
    // This must come before the size check, which would demand 16 bytes, because the length of a
    // decimal text varies.
    if (type == RVColumnType::Decimal && form.decimalTexts) {
        readText(reader, size, form.wideTexts, text);
        return shrDecimalFromText(text);
    }
    if (!hasStoredForm(type) || (storedSize(type) != 0 && size != storedSize(type))) {
        reader.fail();
        return {};
    }
    switch (type) {
        case RVColumnType::Number:
            return finite(reader.readDouble());
        case RVColumnType::Real:
            return finite(reader.readReal());
        case RVColumnType::Long:
            return static_cast<std::int32_t>(reader.readULong());
        case RVColumnType::ULong:
            return reader.readULong();
        case RVColumnType::Decimal:
            return reader.readDecimal();
        case RVColumnType::DateTime:
        case RVColumnType::Date:
        case RVColumnType::Time: {
            const DateTime value = reader.readDateTime();
            // The last of the 12 bytes has no content. Skipping it puts the reader at the start of
            // the next value, and writeStoredValue() adds a zero in its place.
            reader.skip(1);
            if (!isPossible(value)) reader.fail();
            // An impossible date is still returned, so only the state of the reader tells that it
            // can't be used.
            return value;
        }
        default:
            readText(reader, size, form.wideTexts, text);
            return std::u16string_view(text);
    }
}

// The column type only matters for the padding of timestamps. Null matches no branch and writes
// nothing.
void writeStoredValue(ByteWriter& writer, RVColumnType type, const CellValue& value) {
    if (const auto* text = std::get_if<std::u16string_view>(&value)) {
        // The padding counts from here, so that earlier content of the writer doesn't matter: a
        // timestamp whose text takes 40 bytes gets 24 zeros. A text of 64 bytes or more gets none
        // and isn't cut.
        const std::size_t start = writer.size();
        writer.writeWideText(*text);
        while (type == RVColumnType::Timestamp && writer.size() - start < timestampSize) writer.writeByte(0);
    } else if (const auto* number = std::get_if<double>(&value)) {
        writer.writeDouble(*number);
    } else if (const auto* real = std::get_if<float>(&value)) {
        writer.writeReal(*real);
    } else if (const auto* whole = std::get_if<std::int32_t>(&value)) {
        writer.writeULong(static_cast<std::uint32_t>(*whole));
    } else if (const auto* natural = std::get_if<std::uint32_t>(&value)) {
        writer.writeULong(*natural);
    } else if (const auto* decimal = std::get_if<Decimal>(&value)) {
        writer.writeDecimal(*decimal);
    } else if (const auto* moment = std::get_if<DateTime>(&value)) {
        writer.writeDateTime(*moment);
        writer.writeByte(0);
    }
}

}  // namespace rowvane
