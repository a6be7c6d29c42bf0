#include <bit>

#include "host/api_frame.h"
#include "platform/values/decimal.h"

// Conversion of decimal numbers from and to strings.

using namespace rowvane;

namespace {

// Returns the digits after the decimal point.
std::u16string_view decimalsOf(std::u16string_view number) {
    const std::size_t mark = number.find(u'.');
    if (mark == number.npos) return {};
    number.remove_prefix(mark + 1);
    return number.substr(0, number.find_first_not_of(u"0123456789"));
}

}  // namespace

int32_t rvDecimalFromText(const char16_t* text, ::RVDecimal* decimal) {
    return guarded([=]() -> int32_t {
        if (!text || !decimal) return RV_ERR_HANDLE;
        const rowvane::Decimal value = shrDecimalFromText(text);
        *decimal = std::bit_cast<::RVDecimal>(value);
        if (value.isNull()) return RV_ERR_FAILED;
        return decimalsOf(text) == decimalsOf(shrDecimalToText(value));
    });
}

int32_t rvDecimalToText(const ::RVDecimal* decimal, char16_t* text, int32_t length) {
    return guarded([=]() -> int32_t {
        if (!decimal) return RV_ERR_HANDLE;
        const auto value = std::bit_cast<rowvane::Decimal>(*decimal);
        const int32_t copied = copyText(shrDecimalToText(value), text, length);
        return copied < 0 ? copied : value.isNull() ? int32_t{RV_ERR_NULL} : int32_t{RV_DONE};
    });
}
