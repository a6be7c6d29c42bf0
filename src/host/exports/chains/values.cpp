#include "host/exports/chains/values.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <new>

#include "host/api_frame.h"
#include "platform/values/nearest_decimal.h"

namespace rowvane {

RVFunctionValue* ValueMemory::list(std::size_t count) {
    void* room = memory_.allocate(std::max<std::size_t>(count, 1) * sizeof(RVFunctionValue));
    std::memset(room, 0, count * sizeof(RVFunctionValue));
    return static_cast<RVFunctionValue*>(room);
}

const char16_t* ValueMemory::text(std::u16string_view text) {
    auto* copy = static_cast<char16_t*>(memory_.allocate((text.size() + 1) * sizeof(char16_t)));
    std::ranges::copy(text, copy);
    copy[text.size()] = u'\0';
    return copy;
}

RVFunctionValue listValue(const RVFunctionValue* items, std::size_t count) {
    return {.type = RV_LIST, .count = static_cast<std::int32_t>(count), .items = items};
}

RVFunctionValue textValue(std::u16string_view text, ValueMemory& memory) {
    return {.type = RV_TEXT, .text = memory.text(text)};
}

RVFunctionValue copyOf(const RVFunctionValue& value, ValueMemory& memory) {
    RVFunctionValue copy = value;
    copy.memory = nullptr;
    if (value.type == RV_TEXT) copy.text = memory.text(textOf(value.text));
    if (value.type != RV_LIST && value.type != RV_STRUCTURE) return copy;
    const std::size_t count = value.items ? static_cast<std::size_t>(std::max(value.count, 0)) : 0;
    RVFunctionValue* items = memory.list(count);
    for (std::size_t i = 0; i < count; ++i) items[i] = copyOf(value.items[i], memory);
    copy.items = items;
    copy.count = static_cast<std::int32_t>(count);
    return copy;
}

RVFunctionValue cellValue(const RowSet& rows, const RVRowRecord& row, int column, CellVersion version,
                          ValueMemory& memory) {
    if (rows.isNull(row, column, version)) return {};
    const RVColumnType type = rows.columnType(column);
    switch (type) {
        case RVColumnType::Char:
        case RVColumnType::Timestamp:
            return textValue(rows.text(row, column, version), memory);
        case RVColumnType::Number:
        case RVColumnType::Real:
        case RVColumnType::Long:
        case RVColumnType::ULong:
            return {.type = static_cast<std::int32_t>(type), .number = rows.number(row, column, version)};
        case RVColumnType::Decimal:
            return {.type = RV_DECIMAL,
                    .number = rows.number(row, column, version),
                    .decimal = std::bit_cast<::RVDecimal>(rows.decimal(row, column, version))};
        case RVColumnType::DateTime:
        case RVColumnType::Date:
        case RVColumnType::Time:
            return {.type = static_cast<std::int32_t>(type),
                    .moment = std::bit_cast<::RVDateTime>(rows.dateTime(row, column, version))};
        default:
            return {};
    }
}

namespace {

template <typename Integer>
std::optional<CellValue> wholeNumber(double number) {
    const bool fits = number > static_cast<double>(std::numeric_limits<Integer>::min()) - 1 &&
                      number < static_cast<double>(std::numeric_limits<Integer>::max()) + 1;
    return fits ? std::optional<CellValue>(static_cast<Integer>(nearestDecimal(number))) : std::nullopt;
}

std::optional<CellValue> numberFor(const RVFunctionValue& value, RVColumnType type) {
    const auto decimal = std::bit_cast<Decimal>(value.decimal);
    const double number = value.type == RV_DECIMAL ? toDouble(decimal) : value.number;
    switch (type) {
        case RVColumnType::Decimal:
            return value.type == RV_DECIMAL ? CellValue(decimal) : CellValue(number);
        case RVColumnType::Real:
            return static_cast<float>(number);
        case RVColumnType::Long:
            return wholeNumber<std::int32_t>(number);
        case RVColumnType::ULong:
            return wholeNumber<std::uint32_t>(number);
        default:
            return number;
    }
}

}  // namespace

std::optional<CellValue> itemValue(const RVFunctionValue& value, RVColumnType type) {
    const auto moment = std::bit_cast<DateTime>(value.moment);
    switch (type) {
        case RVColumnType::Char:
            if (value.type != 0 && value.type != RV_TEXT) return std::nullopt;
            return value.type != 0 && value.text ? CellValue(textOf(value.text)) : CellValue();
        case RVColumnType::Number:
        case RVColumnType::Decimal:
        case RVColumnType::Real:
        case RVColumnType::Long:
        case RVColumnType::ULong:
            if (value.type == 0) return CellValue();
            return value.type == RV_NUMBER || (value.type >= RV_DECIMAL && value.type <= RV_ULONG)
                       ? numberFor(value, type)
                       : std::nullopt;
        case RVColumnType::DateTime:
        case RVColumnType::Date:
            if (value.type == 0) return CellValue();
            return value.type == RV_DATETIME || value.type == RV_DATE ? std::optional<CellValue>(moment)
                                                                      : std::nullopt;
        case RVColumnType::Time:
            if (value.type == 0) return CellValue();
            return value.type == RV_TIME ? std::optional<CellValue>(moment) : std::nullopt;
        default:
            return std::nullopt;
    }
}

}  // namespace rowvane

void rvFreeValue(RVFunctionValue* value) {
    if (!value) return;
    delete static_cast<rowvane::ValueMemory*>(value->memory);
    *value = {};
}
