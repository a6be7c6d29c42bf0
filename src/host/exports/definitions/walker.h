#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "rowvane/definition_walk.h"

namespace rowvane {

// Where a walk over a definition is, and what it handed out. The definition may change or go meanwhile: what
// is remembered of it is looked for again before it is used.
struct DefinitionWalk {
    std::uint32_t id = 0;  // of the instance
    std::vector<RVInfoRegion> regions;
    std::vector<const RVBand*> bands;  // of each region; null for one that the report lacks
    std::size_t region = 0;            // from 1, 0 before the first
    const RVGob* object = nullptr;
    int column = 0;

    // Null when it is gone.
    RVInstance* instance() const;
    const RVBand* band() const;
    RVGob* find(const RVInfoObject*) const;

    // For the program, until the walk ends. Null for what isn't there.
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

// That of a program; null when it has ended.
std::shared_ptr<DefinitionWalk> findWalk(const RVInfoWalker*);

}  // namespace rowvane
