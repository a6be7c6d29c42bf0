#include "html/page/page_names.h"

#include <algorithm>
#include <set>
#include <vector>

#include "core/instance.h"
#include "html/page/looks.h"
#include "html/page/page_settings.h"
#include "html/report_walk.h"

namespace rowvane {

PageNames::PageNames(const RVInstance& instance, const PageSettings& settings)
    : control_(settings.name),
      prefix_(settings.prefix),
      isInsideOther_(settings.isInsideXhtml),
      isTemplate_(settings.isTemplate) {
    if (!prefix_.empty()) firstRow_ = settings.written().first;
    int unnamed = 0;
    for (const RVBand* band : instance.bands())
        for (const auto& object : band->objects()) {
            std::u16string& name = objects_[object.get()] = object->name;
            if (!name.empty()) continue;
            name = u"no_name";
            if (++unnamed > 1) appendNumber(name, unnamed);
        }
    if (rowsPerDetail(instance) == 1) nameCopies(instance);
}

// Adds numbers to the names of columns that are on the page several times. The columns in the detail band,
// where the user edits them, are named first.
void PageNames::nameCopies(const RVInstance& instance) {
    std::vector<RVBand*> bands = instance.bands();
    std::ranges::stable_sort(bands, {},
                             [](const RVBand* band) { return band->kind() != RVBandKind::Detail; });
    std::set<std::u16string> taken;
    for (const RVBand* band : bands)
        for (const auto& object : band->objects()) {
            std::u16string& name = objects_[object.get()];
            if (object->kind() != RVGobKind::Column || taken.insert(name).second) continue;
            for (int copy = 2; instance.findObject(name) || !taken.insert(name).second; ++copy)
                appendNumber(name = object->name, copy);
        }
}

std::u16string PageNames::ofControl(std::u16string_view part) const {
    return std::u16string(control_).append(u"_").append(part);
}

std::u16string PageNames::ofField(const RVGob& object, std::int32_t row) const {
    std::u16string name(prefix_);
    name += of(object);
    if (object.band->kind() == RVBandKind::Detail && !isTemplate_)
        appendNumber(name += u'_', row - firstRow_);
    else if (isInsideOther_)
        name += u"_nested";
    return name;
}

std::u16string PageNames::ofButtons(const RVGob& object, std::int32_t row) const {
    return prefix_.empty() ? ofControl(ofField(object, row)) : ofField(object, row);
}

std::u16string PageNames::ofBand(const RVBand& band, std::int32_t row) const {
    switch (band.kind()) {
        case RVBandKind::Detail: {
            std::u16string name = ofControl(u"detail_");
            appendNumber(name, row);
            return name;
        }
        case RVBandKind::Header: {
            std::u16string name = ofControl(u"header");
            if (band.headerIndex > 0) appendNumber(name, band.headerIndex);
            return name;
        }
        case RVBandKind::Footer:
            return ofControl(u"footer");
        case RVBandKind::Summary:
            return ofControl(u"summary");
        case RVBandKind::Background:
            return ofControl(u"background");
        case RVBandKind::Foreground:
            return ofControl(u"foreground");
        default: {
            std::u16string name =
                ofControl(band.kind() == RVBandKind::GroupHeader ? u"groupheader" : u"grouptrailer");
            appendNumber(name, band.groupLevel + 1);
            appendNumber(name += u'_', row);
            return name;
        }
    }
}

int regionOf(const RVBand& band) {
    switch (band.kind()) {
        case RVBandKind::Detail:
            return 0;
        case RVBandKind::Header:
        case RVBandKind::Background:
        case RVBandKind::Foreground:
            return 1;
        case RVBandKind::Footer:
            return 2;
        case RVBandKind::Summary:
            return 3;
        default:
            return 4;
    }
}

}  // namespace rowvane
