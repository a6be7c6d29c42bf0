#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/values/cell_value.h"

namespace rowvane {

// Finds rows by their keys as databases compare them: some treat "a" and "A" as equal, and many ignore blanks
// at the end. Strings aren't copied.
class RowKeys {
 public:
    void add(std::vector<CellValue> key, std::size_t row);
    // Returns the row with exactly this key. Otherwise, returns the row with a similar key if there is only
    // one.
    std::optional<std::size_t> find(std::span<const CellValue> key) const;

 private:
    struct Entry {
        std::vector<CellValue> key;
        std::size_t row;
    };
    std::unordered_multimap<std::size_t, Entry> entries_;
};

}  // namespace rowvane
