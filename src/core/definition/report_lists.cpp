/*
 * Collects the names of bands, objects and columns into texts separated by tabs. Both lists walk
 * through the bands of the instance in a fixed order and skip those that don't exist. Listing
 * objects also changes the report: nameless objects and columns receive a generated name, which is
 * stored before it is listed.
 */
#include "core/definition/report_lists.h"

#include "core/definition/describe_write.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Returns the names "obj_1", "obj_2", … that aren't in use.
class NewNames {
 public:
    explicit NewNames(const RVInstance& instance) : instance_(instance) {}

    // Objects and columns are both searched, because a name has to be unique among the two. The
    // counter only goes up, so one generator never returns the same name twice.
    std::u16string next() {
        for (;;) {
            std::u16string name = u"obj_" + numberText(++last_);
            if (!instance_.findObject(name) && instance_.table->findColumn(name) == 0) return name;
        }
    }

 private:
    const RVInstance& instance_;
    int last_ = 0;
};

struct Names {
    std::u16string text;
    void add(std::u16string_view name) {
        if (!text.empty()) text += u'\t';
        text += name;
    }
};

}  // namespace

std::u16string bandName(const RVInstance& instance, const RVBand& band) {
    if (!instance.tree || band.kind() != RVBandKind::GroupHeader) return band.reference(instance);
    // Levels are counted from 1 in names: the header with groupLevel 0 is "tree.level.1". Group
    // trailers keep their usual names, even in a tree.
    return u"tree.level." + numberText(band.groupLevel + 1);
}

std::u16string bandNames(const RVInstance& instance) {
    Names names;
    auto add = [&](const std::unique_ptr<RVBand>& band) {
        if (band) names.add(bandName(instance, *band));
    };
    add(instance.background);
    for (auto& header : instance.headers) add(header);
    for (auto* band : {&instance.detail, &instance.summary, &instance.footer}) add(*band);
    for (auto& group : instance.groups) {
        add(group->header);
        add(group->trailer);
    }
    add(instance.foreground);
    // The text is a member of a local object, so it would be copied without the move.
    return std::move(names.text);
}

std::u16string objectNames(RVInstance& instance, Listed listed) {
    Names names;
    NewNames newNames(instance);
    auto addObject = [&](RVGob& object) {
        if (object.name.empty()) {
            object.name = newNames.next();
            // nameColumns starts a counter of its own at obj_1. It only skips the names given here
            // because they have been entered.
            instance.enterName(object);
        }
        names.add(object.name);
    };
    // In a rich-text report, the fields are listed first.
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
            // A column is left out if its object has the same name, ignoring case, since the
            // object is listed itself.
            if (!object || !equalCaseBlind(object->name, column.name)) names.add(column.name);
        }
    }
    // The remaining objects of a rich-text report aren't listed.
    if (isDocument) return std::move(names.text);

    auto addObjects = [&](const std::unique_ptr<RVBand>& band) {
        if (!band) return;
        for (auto& object : band->objects())
            if (object->kind() != RVGobKind::Crosstab) addObject(*object);
    };
    addObjects(instance.background);
    for (auto& header : instance.headers) addObjects(header);
    // The footer comes before the summary here, unlike in bandNames.
    for (auto* band : {&instance.detail, &instance.footer, &instance.summary}) addObjects(*band);
    for (auto& group : instance.groups) {
        addObjects(group->header);
        addObjects(group->trailer);
    }
    addObjects(instance.foreground);
    return std::move(names.text);
}

void nameColumns(RVInstance& instance) {
    NewNames newNames(instance);
    for (int number = 1; number <= instance.table->columnCount(); ++number) {
        RVColumnDef& column = instance.table->column(number);
        // Destroyed columns still occupy their numbers, but get no name.
        if (column.name.empty() && !column.destroyed) column.name = newNames.next();
    }
}

}  // namespace rowvane
