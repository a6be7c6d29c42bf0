#include "core/instance.h"

#include <atomic>

#include "core/control_view.h"
#include "core/instance_registry.h"
#include "core/table_block.h"

namespace rowvane {

namespace {

std::uint64_t nextGeneration() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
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
    // Nobody may go on showing the rows that end here.
    if (table && table->sharePrimary) std::erase(table->sharePrimary->table->sharers, this);
    for (RVInstance* sharer : table ? table->sharers : std::vector<RVInstance*>()) {
        sharer->table->sharePrimary = nullptr;
        sharer->table->currentRow = -1;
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
    return found == objectNames.end() ? nullptr : found->second;
}

void RVInstance::enterName(RVGob& gob) {
    if (gob.name.empty()) return;
    objectNames.insert_or_assign(gob.name, &gob);
    namesGeneration = nextGeneration();
}

void RVInstance::forgetName(const RVGob& gob) {
    auto named = objectNames.find(gob.name);
    if (named == objectNames.end() || named->second != &gob) return;
    objectNames.erase(named);
    namesGeneration = nextGeneration();
}

RVGob* RVInstance::findColumnObject(int column) const {
    for (RVBand* band : bands())
        for (auto& object : band->objects())
            if (object->tableColumn() == column) return object.get();
    return nullptr;
}

}  // namespace rowvane
