#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/values/cell_value.h"

namespace rowvane {

// Finds rows by their keys as databases do: some take "a" for "A", and many "A  " for "A". Texts are lent.
class RowKeys {
 public:
    void add(std::vector<CellValue> key, std::size_t row);
    // The row with this key, or else the only one whose key the database may take for it.
    std::optional<std::size_t> find(std::span<const CellValue> key) const;

 private:
    struct Entry {
        std::vector<CellValue> key;
        std::size_t row;
    };
    std::unordered_multimap<std::size_t, Entry> entries_;
};

}  // namespace rowvane
