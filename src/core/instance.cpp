#include "core/instance.h"

#include <algorithm>

#include "core/control_view.h"
#include "core/generation.h"
#include "core/instance_registry.h"
#include "core/rows/table_block.h"

namespace rowvane {

namespace {

// Returns a sort key for the band. If several objects have the same name, the first one in this order is
// found.
std::pair<int, int> orderOf(const RVBand& band) {
    switch (band.kind()) {
        case RVBandKind::Background:
            return {0, 0};
        case RVBandKind::Header:
            return {1, band.headerIndex};
        case RVBandKind::Detail:
            return {2, 0};
        case RVBandKind::Summary:
            return {3, 0};
        case RVBandKind::Footer:
            return {4, 0};
        case RVBandKind::Foreground:
            return {5, 0};
        case RVBandKind::GroupHeader:
            return {6, 2 * band.groupLevel};
        case RVBandKind::GroupTrailer:
            break;
    }
    return {6, 2 * band.groupLevel + 1};
}

bool standsBefore(const RVGob* one, const RVGob* other) {
    if (one->band != other->band) return orderOf(*one->band) < orderOf(*other->band);
    const auto& objects = one->band->objects();
    // Search from the end, because new objects are appended.
    const auto last = std::find_if(objects.rbegin(), objects.rend(), [&](const auto& object) {
        return object.get() == one || object.get() == other;
    });
    return last != objects.rend() && last->get() == other;
}

}  // namespace

RVInstance::RVInstance()
    : detail(std::make_unique<RVBand>(RVBandKind::Detail)),
      footer(std::make_unique<RVBand>(RVBandKind::Footer)),
      summary(std::make_unique<RVBand>(RVBandKind::Summary)),
      id(enterInstance(*this)) {
    headers.push_back(std::make_unique<RVBand>(RVBandKind::Header));
}

RVInstance::~RVInstance() {
    // Destroy nested reports first, while the report around them is still complete.
    view.reset();
    for (RVBand* band : bands()) band->clear();
    // Other controls that show these rows must no longer refer to them.
    if (table && table->sharePrimary) std::erase(table->sharePrimary->table->sharers, this);
    for (RVInstance* sharer : table ? table->sharers : std::vector<RVInstance*>()) {
        sharer->table->sharePrimary = nullptr;
        sharer->table->showData(nullptr);
    }
    forgetInstance(id);
}

RVBand* RVInstance::header(int number) const {
    for (auto& band : headers)
        if (band->headerIndex + 1 == number) return band.get();
    return nullptr;
}

std::vector<RVBand*> RVInstance::bands() const {
    std::vector<RVBand*> all;
    auto add = [&all](const std::unique_ptr<RVBand>& band) {
        if (band) all.push_back(band.get());
    };
    add(foreground);
    for (auto& header : headers) add(header);
    add(detail);
    add(footer);
    add(summary);
    for (auto& group : groups) {
        add(group->header);
        add(group->trailer);
    }
    add(background);
    return all;
}

bool RVInstance::holdsReports() const {
    for (const RVBand* band : bands())
        for (auto& object : band->objects())
            if (object->kind() == RVGobKind::Report) return true;
    return false;
}

RVGob* RVInstance::findObject(std::u16string_view lowerCaseName) const {
    auto found = objectNames.find(std::u16string(lowerCaseName));
    return found == objectNames.end() ? nullptr : found->second.front();
}

void RVInstance::enterName(RVGob& gob) {
    if (gob.name.empty()) return;
    std::vector<RVGob*>& same = objectNames[gob.name];
    same.insert(std::ranges::upper_bound(same, &gob, standsBefore), &gob);
    namesGeneration = nextGeneration();
}

void RVInstance::forgetName(const RVGob& gob) {
    auto named = objectNames.find(gob.name);
    if (named == objectNames.end() || std::erase(named->second, &gob) == 0) return;
    if (named->second.empty()) objectNames.erase(named);
    namesGeneration = nextGeneration();
}

RVGob* RVInstance::findColumnObject(int column) const {
    for (RVBand* band : bands())
        for (auto& object : band->objects())
            if (object->tableColumn() == column) return object.get();
    return nullptr;
}

}  // namespace rowvane
