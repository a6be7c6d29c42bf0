#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "rowvane/definition_walk.h"

// Where a walk over a definition is, and what it handed out. The definition may change or go meanwhile: what
// is remembered of it is looked for again before it is used.
struct RVInfoWalker {
    std::uint32_t id = 0;  // of the instance
    std::vector<RVInfoRegion> regions;
    std::vector<const rowvane::RVBand*> bands;  // of each region; null for one that the report lacks
    std::size_t region = 0;                     // from 1, 0 before the first
    const rowvane::RVGob* object = nullptr;
    int column = 0;

    // Null when it is gone.
    rowvane::RVInstance* instance() const;
    const rowvane::RVBand* band() const;
    rowvane::RVGob* find(const RVInfoObject*) const;

    // For the program, until the walk ends. Null for what isn't there.
    const char16_t* keep(std::u16string_view text);
    const char16_t* keep(const rowvane::RVAttribute&);
    template <typename Record>
    const Record* keep(std::vector<Record> records) {
        if (records.empty()) return nullptr;
        auto list = std::make_shared<const std::vector<Record>>(std::move(records));
        kept_.push_back(list);
        return list->data();
    }
    std::vector<RVInfoSortKey> sortKeys(const std::vector<rowvane::SortKey>&);
    std::vector<const char16_t*> sources(const std::vector<rowvane::RVAttribute>&);

 private:
    std::vector<std::shared_ptr<const void>> kept_;
};
