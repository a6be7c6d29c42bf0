#include <bit>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "data/item.h"
#include "host/api_frame.h"

// Reading and changing the items of a control.

using namespace rowvane;

namespace {

// The records of the interface and those of the library are the same bytes.

// Computed fields may sum up groups that a change has moved.
void prepareToRead(RVInstance& instance, const ItemPlace& place) {
    if (place.column >= firstComputedField && instance.view) instance.view->bringUpToDate();
}

template <typename Value, typename Given>
int32_t getItem(RVHandle control, const ItemPlace& place, Given* given,
                int (*get)(RVInstance&, const ItemPlace&, Value&)) {
    return askControl(control, [&](RVInstance& instance) -> int32_t {
        if (!given) return RV_ERR_HANDLE;
        prepareToRead(instance, place);
        Value value;
        int answer = get(instance, place, value);
        if (answer == 0) *given = std::bit_cast<Given>(value);
        return answer;
    });
}

template <typename Value, typename Given>
int32_t setItem(RVHandle control, int32_t row, int32_t column, const Given* given, RVColumnType type) {
    return withRows(control, [&](RVInstance& instance) {
        return given ? rvItemSetTyped(instance, {row, column}, std::bit_cast<Value>(*given))
                     : rvItemSetNull(instance, {row, column}, type);
    });
}

}  // namespace

int32_t rvGetItemDouble(RVHandle control, int32_t row, int32_t column, double* value, int32_t buffer,
                        int32_t original) {
    return getItem(control, {row, column, buffer, original != 0}, value, rvItemGetDouble);
}
int32_t rvGetItemDecimal(RVHandle control, int32_t row, int32_t column, ::RVDecimal* value, int32_t buffer,
                         int32_t original) {
    return getItem(control, {row, column, buffer, original != 0}, value, rvItemGetDecimal);
}
int32_t rvGetItemDateTime(RVHandle control, int32_t row, int32_t column, ::RVDateTime* value, int32_t buffer,
                          int32_t original) {
    return getItem(control, {row, column, buffer, original != 0}, value, rvItemGetDateTime);
}

int32_t rvGetItemStringLong(RVHandle control, int32_t row, int32_t column, char16_t* text, int32_t length,
                            int32_t buffer, int32_t original) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        if (!text || length < 1) return RV_ERR_HANDLE;
        const ItemPlace place{row, column, buffer, original != 0};
        prepareToRead(instance, place);
        std::u16string found;
        int answer = rvItemGetText(instance, place, found);
        if (answer == 0 || answer == noItemValue) copyText(found, text, length);
        return answer;
    });
}
int32_t rvGetItemString(RVHandle control, int32_t row, int32_t column, char16_t* text, int32_t length,
                        int32_t buffer, int32_t original) {
    return rvGetItemStringLong(control, row, column, text, length, buffer, original);
}

int32_t rvGetItemLengthLong(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original) {
    return askControl(control, [=](RVInstance& instance) {
        return rvItemGetLength(instance, {row, column, buffer, original != 0});
    });
}
int32_t rvGetItemLength(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t original) {
    return rvGetItemLengthLong(control, row, column, buffer, original);
}

int32_t rvGetItemStatus(RVHandle control, int32_t row, int32_t column, int32_t buffer) {
    return askControl(control, [=](RVInstance& instance) {
        return column == 0 ? rvRowGetStatus(instance, row, buffer)
                           : rvItemGetStatus(instance, {row, column, buffer});
    });
}
int32_t rvSetItemStatus(RVHandle control, int32_t row, int32_t column, int32_t buffer, int32_t status) {
    return withRows(control, [=](RVInstance& instance) {
        return column == 0 ? rvRowSetStatus(instance, row, buffer, status)
                           : rvItemSetStatus(instance, {row, column, buffer}, status);
    });
}

int32_t rvSetItemString(RVHandle control, int32_t row, int32_t column, const char16_t* value) {
    return withRows(control, [=](RVInstance& instance) {
        return value ? rvItemSetTyped(instance, {row, column}, textOf(value))
                     : rvItemSetNull(instance, {row, column}, RVColumnType::Char);
    });
}
int32_t rvSetItemDouble(RVHandle control, int32_t row, int32_t column, const double* value) {
    return setItem<double>(control, row, column, value, RVColumnType::Number);
}
int32_t rvSetItemDateTime(RVHandle control, int32_t row, int32_t column, const ::RVDateTime* value) {
    return setItem<rowvane::RVDateTime>(control, row, column, value, RVColumnType::DateTime);
}
int32_t rvSetItemDecimal(RVHandle control, int32_t row, int32_t column, const ::RVDecimal* value) {
    return setItem<rowvane::RVDecimal>(control, row, column, value, RVColumnType::Decimal);
}
int32_t rvSetItemReal(RVHandle control, int32_t row, int32_t column, const float* value) {
    return setItem<float>(control, row, column, value, RVColumnType::Real);
}
int32_t rvSetItemLong(RVHandle control, int32_t row, int32_t column, const int32_t* value) {
    return setItem<std::int32_t>(control, row, column, value, RVColumnType::Long);
}
int32_t rvSetItemULong(RVHandle control, int32_t row, int32_t column, const uint32_t* value) {
    return setItem<std::uint32_t>(control, row, column, value, RVColumnType::ULong);
}
