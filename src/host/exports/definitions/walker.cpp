#include "host/exports/definitions/walker.h"

#include <algorithm>

#include "core/instance_registry.h"
#include "crosstab/crosstab_root.h"
#include "host/api_frame.h"
#include "host/handles.h"

// Iterates over the bands and objects of a definition.

using namespace rowvane;

RVInstance* DefinitionWalk::instance() const {
    return findInstance(id);
}

const RVBand* DefinitionWalk::band() const {
    const RVInstance* report = instance();
    if (!report || region == 0) return nullptr;
    const std::vector<RVBand*> there = report->bands();
    const RVBand* wanted = bands[region - 1];
    return std::ranges::find(there, wanted) != there.end() ? wanted : nullptr;
}

RVGob* DefinitionWalk::find(const RVInfoObject* wanted) const {
    const RVInstance* report = instance();
    if (!report || !wanted) return nullptr;
    for (const RVBand* band : report->bands())
        for (const auto& gob : band->objects())
            if (gob.get() == reinterpret_cast<const RVGob*>(wanted)) return gob.get();
    return nullptr;
}

const char16_t* DefinitionWalk::keep(std::u16string_view text) {
    if (text.empty()) return nullptr;
    auto copy = std::make_shared<const std::u16string>(text);
    kept_.push_back(copy);
    return copy->c_str();
}

const char16_t* DefinitionWalk::keep(const RVAttribute& attribute) {
    if (!attribute) return nullptr;
    kept_.push_back(attribute);  // attributes are never modified in place
    return attribute->source.c_str();
}

std::vector<RVInfoSortKey> DefinitionWalk::sortKeys(const std::vector<SortKey>& keys) {
    std::vector<RVInfoSortKey> records;
    for (const SortKey& key : keys) records.push_back({keep(key.expression), key.descending});
    return records;
}

std::vector<const char16_t*> DefinitionWalk::sources(const std::vector<RVAttribute>& attributes) {
    std::vector<const char16_t*> texts;
    for (const RVAttribute& attribute : attributes) texts.push_back(keep(attribute));
    return texts;
}

namespace {

Handles<DefinitionWalk>& walks() {
    static Handles<DefinitionWalk> all;
    return all;
}

// Returns the report to describe. For a crosstab, this is the definition from which its columns are
// generated.
const RVInstance& described(const RVInstance& instance) {
    const RVCrosstabRV* crosstab = instance.crosstabDynamic ? crosstabRoot(instance) : nullptr;
    return crosstab && crosstab->definition ? *crosstab->definition : instance;
}

class Regions {
 public:
    explicit Regions(DefinitionWalk& walker) : walker_(walker) {}

    RVInfoRegion& add(RVInfoRegionKind kind, const RVBand* band, int index = 0) {
        RVInfoRegion region{.kind = kind, .index = index};
        if (band) {
            region.height = band->height;
            region.pointer = walker_.keep(band->pointer);
            region.color = walker_.keep(band->color);
            region.height_autosize = band->heightAutosize;
        }
        walker_.bands.push_back(band);
        return walker_.regions.emplace_back(region);
    }
    RVInfoRegion& addGroup(RVInfoRegionKind kind, const RVGroup& group, const RVBand* band, int index) {
        RVInfoRegion& region = add(kind, band, index);
        region.byCount = static_cast<int32_t>(group.by.size());
        region.by = walker_.keep(walker_.sources(group.by));
        return region;
    }

 private:
    DefinitionWalk& walker_;
};

void addRegions(DefinitionWalk& walker, const RVInstance& report) {
    Regions regions(walker);
    if (report.background) regions.add(RV_REGION_BACKGROUND, report.background.get());
    for (const auto& header : report.headers)
        regions.add(RV_REGION_HEADER, header.get(), header->headerIndex);
    int number = 0;
    for (const auto& group : report.groups) {
        RVInfoRegion& region =
            regions.addGroup(RV_REGION_GROUP_HEADER, *group, group->header.get(), ++number);
        region.sortCount = static_cast<int32_t>(group->sort.size());
        region.sort = walker.keep(walker.sortKeys(group->sort));
        region.newpage = group->newPage;
        region.resetpagecount = group->resetPageCount;
        region.header_suppress = group->suppressHeader;
    }
    regions.add(RV_REGION_DETAIL, report.detail.get());
    number = 0;
    for (auto group = report.groups.rbegin(); group != report.groups.rend(); ++group)
        regions.addGroup(RV_REGION_GROUP_TRAILER, **group, (*group)->trailer.get(), ++number);
    regions.add(RV_REGION_SUMMARY, report.summary.get());
    regions.add(RV_REGION_FOOTER, report.footer.get());
    if (report.foreground) regions.add(RV_REGION_FOREGROUND, report.foreground.get());
}

// Returns the object at a position in the current band, or null.
RVInfoObject* objectAt(DefinitionWalk& walker, std::size_t place) {
    const RVBand* band = walker.band();
    const bool isThere = band && place < band->objects().size();
    walker.object = isThere ? band->objects()[place].get() : nullptr;
    return reinterpret_cast<RVInfoObject*>(const_cast<RVGob*>(walker.object));
}

}  // namespace

std::shared_ptr<DefinitionWalk> rowvane::findWalk(const RVInfoWalker* walker) {
    return walks().find(walker);
}

RVInfoWalker* rvInfoBegin(RVHandle control) {
    return guarded([=]() -> RVInfoWalker* {
        const RVInstance* instance = findControl(control);
        if (!instance) return nullptr;
        const RVInstance& report = described(*instance);
        auto walk = std::make_shared<DefinitionWalk>();
        walk->id = report.id;
        addRegions(*walk, report);
        return walks().enter<RVInfoWalker*>(std::move(walk));
    });
}

void rvInfoEnd(RVInfoWalker* walker) {
    walks().take(walker);
}

int32_t rvInfoRegionFirst(RVInfoWalker* walker, RVInfoRegion* region) {
    if (const auto walk = findWalk(walker)) walk->region = 0;
    return rvInfoRegionNext(walker, region);
}

int32_t rvInfoRegionNext(RVInfoWalker* walker, RVInfoRegion* region) {
    const auto walk = findWalk(walker);
    if (!walk || !region || walk->region == walk->regions.size()) return 0;
    *region = walk->regions[walk->region++];
    walk->object = nullptr;
    return 1;
}

RVInfoObject* rvInfoGetFirstObject(RVInfoWalker* walker) {
    return guarded([=]() -> RVInfoObject* {
        const auto walk = findWalk(walker);
        return walk ? objectAt(*walk, 0) : nullptr;
    });
}

RVInfoObject* rvInfoGetNextObject(RVInfoWalker* walker) {
    return guarded([=]() -> RVInfoObject* {
        const auto walk = findWalk(walker);
        const RVBand* band = walk && walk->object ? walk->band() : nullptr;
        if (!band) return nullptr;
        const auto& objects = band->objects();
        const auto last = std::ranges::find(objects, walk->object, [](const auto& gob) { return gob.get(); });
        if (last == objects.end()) return nullptr;
        return objectAt(*walk, static_cast<std::size_t>(last - objects.begin()) + 1);
    });
}

int32_t rvInfoGetObjectType(RVInfoWalker* walker, const RVInfoObject* object) {
    return guarded([=]() -> int32_t {
        const auto walk = findWalk(walker);
        const RVGob* gob = walk ? walk->find(object) : nullptr;
        return gob ? static_cast<int32_t>(gob->kind()) : RV_ERR_FAILED;
    });
}

const char16_t* rvInfoSparse(RVInfoWalker* walker) {
    return guarded([=]() -> const char16_t* {
        const auto walk = findWalk(walker);
        const RVInstance* report = walk ? walk->instance() : nullptr;
        return report ? walk->keep(report->sparseNames) : nullptr;
    });
}
