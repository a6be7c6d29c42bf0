/*
 * Gives number and boolean attributes one integer interface, whatever the width of the variable
 * that the field points to.
 */
#pragma once

#include <cassert>

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Reads and writes a number or boolean of any width.
struct NumberField {
    FieldPointer field;

    std::int64_t get() const {
        if (auto* value = std::get_if<std::int32_t*>(&field)) return **value;
        // The bits are read as a signed number, so -1 written by set() comes back as -1, not as
        // 4294967295.
        if (auto* value = std::get_if<std::uint32_t*>(&field)) return static_cast<std::int32_t>(**value);
        if (auto* value = std::get_if<std::uint8_t*>(&field)) return **value;
        if (auto* value = std::get_if<bool*>(&field)) return **value ? 1 : 0;
        assert(false && "the attribute holds no number");
        return 0;
    }

    // An 8-bit field keeps the low 8 bits, so 300 is stored as 44. A pointer to another type is
    // ignored here, without the assertion of get().
    void set(std::int32_t number) const {
        if (auto* value = std::get_if<std::int32_t*>(&field)) **value = number;
        if (auto* value = std::get_if<std::uint32_t*>(&field)) **value = static_cast<std::uint32_t>(number);
        if (auto* value = std::get_if<std::uint8_t*>(&field)) **value = static_cast<std::uint8_t>(number);
        if (auto* value = std::get_if<bool*>(&field)) **value = number != 0;
    }
};

}  // namespace rowvane
