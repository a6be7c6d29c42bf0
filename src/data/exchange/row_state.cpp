#include "data/exchange/row_state.h"

#include <algorithm>
#include <random>

namespace rowvane {

namespace {

// Rows come from this control and one other.
constexpr std::size_t mostOrigins = 2;

}  // namespace

std::uint32_t newOwner() {
    std::random_device random;
    while (true)
        if (std::uint32_t owner = random()) return owner;
}

void rvRsmSave(RVRsmList& list) {
    for (RowOrigin& origin : list) origin.savedChanges = origin.changes;
}

std::optional<std::vector<std::uint32_t>> rvRsmLoad(RVRsmList& own, std::span<const RowOrigin> incoming) {
    if (incoming.size() > mostOrigins) return std::nullopt;
    RVRsmList merged = own;
    for (std::size_t i = 0; i < std::min(merged.size(), incoming.size()); ++i)
        if (merged[i].changes != merged[i].savedChanges) return std::nullopt;
    std::vector<std::uint32_t> places;
    for (const RowOrigin& origin : incoming) {
        auto free = [](const RowOrigin& entry) { return entry.owner == 0; };
        auto known = std::find_if(merged.begin(), merged.end(),
                                  [&](const RowOrigin& entry) { return entry.owner == origin.owner; });
        if (known == merged.end()) {
            known = std::find_if(merged.begin(), merged.end(), free);
            if (known == merged.end()) {
                if (merged.size() == mostOrigins) return std::nullopt;
                known = merged.emplace(merged.end());
            }
            *known = origin;
        }
        places.push_back(static_cast<std::uint32_t>(known - merged.begin()));
    }
    own = std::move(merged);
    return places;
}

}  // namespace rowvane
