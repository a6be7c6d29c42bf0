#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "rowvane/definition_walk.h"

namespace rowvane {

// The state of an iteration over a definition, and the data that it has passed to the host program. The
// definition can change or be destroyed in the meantime. So pointers to its parts are checked before each
// use.
struct DefinitionWalk {
    std::uint32_t id = 0;  // of the instance
    std::vector<RVInfoRegion> regions;
    std::vector<const RVBand*> bands;  // of each region; null if the report doesn't have it
    std::size_t region = 0;            // from 1; 0 before the first one
    const RVGob* object = nullptr;
    int column = 0;

    // Returns null if the control no longer exists.
    RVInstance* instance() const;
    const RVBand* band() const;
    RVGob* find(const RVInfoObject*) const;

    // Stores data for the host program until the iteration ends. Returns null if there is none.
    const char16_t* keep(std::u16string_view text);
    const char16_t* keep(const RVAttribute&);
    template <typename Record>
    const Record* keep(std::vector<Record> records) {
        if (records.empty()) return nullptr;
        auto list = std::make_shared<const std::vector<Record>>(std::move(records));
        kept_.push_back(list);
        return list->data();
    }
    std::vector<RVInfoSortKey> sortKeys(const std::vector<SortKey>&);
    std::vector<const char16_t*> sources(const std::vector<RVAttribute>&);

 private:
    std::vector<std::shared_ptr<const void>> kept_;
};

// Returns the iteration for a handle of the host program, or null if it has ended.
std::shared_ptr<DefinitionWalk> findWalk(const RVInfoWalker*);

}  // namespace rowvane
