#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>

#include "platform/values/cell_value.h"

namespace rowvane {

class RVRowRecord;
class RVUpdateContext;

// Rows may exchange their keys, but the database lets no two have one at the same time. So one of them takes
// a key that no row has, until the others have left theirs.
class FreeKeys {
 public:
    // Gives such a key to the context's row, in the last column of the key: the line of an order, not the
    // order that it belongs to. False leaves the reason in the context.
    bool take(RVUpdateContext&);

    bool has(const RVRowRecord& row) const { return !keys_.empty() && keys_.contains(idOf(row)); }
    // What the database has in the column of such a row; null for any other.
    const CellValue* find(const RVRowRecord& row, int column) const {
        if (keys_.empty()) return nullptr;
        const auto found = keys_.find(idOf(row));
        return found != keys_.end() && found->second.column == column ? &found->second.value : nullptr;
    }

 private:
    struct Key {
        int column = 0;
        CellValue value;
        std::u16string text;  // that is lent to it
    };
    static std::uint32_t idOf(const RVRowRecord&);

    std::unordered_map<std::uint32_t, Key> keys_;  // by the ids of the rows
};

}  // namespace rowvane
