#include "core/report_lists.h"

#include "core/describe_write.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

std::u16string newName(const RVInstance& instance) {
    for (int number = 1;; ++number) {
        std::u16string name = u"obj_" + numberText(number);
        if (!instance.findObject(name) && instance.table->findColumn(name) == 0) return name;
    }
}

struct Names {
    std::u16string text;
    void add(std::u16string_view name) {
        if (!text.empty()) text += u'\t';
        text += name;
    }
};

}  // namespace

std::u16string bandNames(const RVInstance& instance) {
    Names names;
    auto add = [&](const std::unique_ptr<RVBand>& band) {
        if (band) names.add(band->reference(instance));
    };
    add(instance.background);
    for (auto& header : instance.headers) add(header);
    for (auto* band : {&instance.detail, &instance.summary, &instance.footer}) add(*band);
    for (auto& group : instance.groups) {
        if (instance.tree) {
            names.add(u"tree.level." + numberText(group->header->groupLevel + 1));
        } else {
            add(group->header);
        }
        add(group->trailer);
    }
    add(instance.foreground);
    return std::move(names.text);
}

std::u16string objectNames(RVInstance& instance, Listed listed) {
    Names names;
    auto addObject = [&](RVGob& object) {
        if (object.name.empty()) {
            object.name = newName(instance);
            instance.enterName(object);
        }
        names.add(object.name);
    };
    // The fields of a document stand before everything else.
    const bool isDocument = instance.style == RVPresentationStyle::RichText;
    if (isDocument) {
        for (RVGobKind kind : {RVGobKind::Column, RVGobKind::Compute})
            for (RVBand* band : instance.bands())
                for (auto& object : band->objects())
                    if (object->kind() == kind) addObject(*object);
    }
    if (listed == Listed::ObjectsAndColumns) {
        nameColumns(instance);
        for (int number = 1; number <= instance.table->columnCount(); ++number) {
            const RVColumnDef& column = instance.table->column(number);
            if (column.destroyed) continue;
            const RVGob* object = instance.findColumnObject(number);
            if (!object || !equalCaseBlind(object->name, column.name)) names.add(column.name);
        }
    }
    if (isDocument) return std::move(names.text);

    auto addObjects = [&](const std::unique_ptr<RVBand>& band) {
        if (!band) return;
        for (auto& object : band->objects())
            if (object->kind() != RVGobKind::Crosstab) addObject(*object);
    };
    addObjects(instance.background);
    for (auto& header : instance.headers) addObjects(header);
    for (auto* band : {&instance.detail, &instance.footer, &instance.summary}) addObjects(*band);
    for (auto& group : instance.groups) {
        addObjects(group->header);
        addObjects(group->trailer);
    }
    addObjects(instance.foreground);
    return std::move(names.text);
}

void nameColumns(RVInstance& instance) {
    for (int number = 1; number <= instance.table->columnCount(); ++number) {
        RVColumnDef& column = instance.table->column(number);
        if (column.name.empty() && !column.destroyed) column.name = newName(instance);
    }
}

}  // namespace rowvane
