#include "crosstab/crosstab_definition.h"

#include <algorithm>
#include <map>

#include "core/attributes/attribute_table.h"
#include "core/attributes/units.h"
#include "core/definition/compile.h"
#include "core/definition/describe.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/column_looks.h"
#include "crosstab/generated_layout.h"
#include "crosstab/generated_parts.h"
#include "crosstab/length.h"
#include "crosstab/own_objects.h"
#include "data/exchange/sharing.h"
#include "layout/control_setup.h"
#include "objects/compute_gob.h"
#include "objects/crosstab_gob.h"
#include "objects/paint_context.h"
#include "objects/text_gob.h"
#include "platform/draw/text_layout.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

std::u16string_view textOf(const RVGob& object) {
    const RVAttribute& text = static_cast<const RVTextGob&>(object).text;
    return text ? std::u16string_view(text->source) : std::u16string_view();
}

void fitWidth(RVInstance& layout, RVTextGob& title) {
    constexpr int margin = 4;
    RVPaintContext context(layout);
    const TextStyle style{.font = &context.font(title.font)};
    const int width = measureText(style, textOf(title), 0, DT_NOPREFIX).width + margin;
    setLength(layout, title.place.width,
              std::max(lengthOf(title.place.width), rvPixelsToUnitsX(layout, width)));
}

// Replaces the headings of the former column values, such as "@year" and "Year", by those of the new ones at
// the same positions.
class Headings {
 public:
    Headings(const CrosstabLists& before, const CrosstabLists& now)
        : lists_(before),
          before_(splitList(before.columns)),
          now_(splitList(now.columns)),
          formerTitle_(headerTitle(before.columns)),
          title_(headerTitle(now.columns)) {}

    void rename(RVInstance& layout) const {
        const GeneratedParts parts(layout, lists_);
        for (const RVBand* band : layout.bands())
            for (auto& object : band->objects())
                if (object->kind() != RVGobKind::Crosstab) rename(layout, *object, parts.of(*object));
    }

 private:
    void rename(RVInstance& layout, RVGob& object, const GeneratedPart* part) const {
        const bool isTitle =
            part && part->kind == GeneratedPart::Kind::Title && textOf(object) == formerTitle_;
        forEachExpression(object.attributes(), object.self(),
                          [&](RVAttribute& value, const Attribute& attribute) {
                              const bool isText = attribute.name == std::u16string_view(u"text");
                              std::u16string text = isText && isTitle ? title_ : renamed(value->source);
                              if (text == value->source) return;
                              if (RVAttribute changed = compileAgain(layout, *value, text))
                                  value = std::move(changed);
                          });
        if (isTitle) fitWidth(layout, static_cast<RVTextGob&>(object));
    }

    std::u16string renamed(std::u16string_view text) const {
        std::u16string out;
        for (std::size_t at = 0; at < text.size();) {
            std::size_t end = at + 1;
            if (text[at] == u'@')
                while (end < text.size() &&
                       (isLetterOrDigit(text[end]) || text[end] == u'_' || text[end] == u'$'))
                    ++end;
            const std::u16string_view piece = text.substr(at, end - at);
            const auto column = std::ranges::find_if(
                before_, [&](const std::u16string& name) { return headerReference(name) == piece; });
            const bool isReference = piece.front() == u'@' && column != before_.end();
            out += isReference ? headerReference(now_[static_cast<std::size_t>(column - before_.begin())])
                               : std::u16string(piece);
            at = end;
        }
        return out;
    }

    const CrosstabLists& lists_;
    std::vector<std::u16string> before_, now_;
    std::u16string formerTitle_, title_;
};

// Adapts a layout to new lists. Returns false if this isn't possible, because more than the column values has
// changed, or their number.
bool adapt(RVInstance& layout, const CrosstabLists& before, const CrosstabLists& now) {
    if (before == now) return true;
    if (before.rows != now.rows || before.values != now.values ||
        splitList(before.columns).size() != splitList(now.columns).size())
        return false;
    Headings(before, now).rename(layout);
    return true;
}

void setLists(RVInstance& crosstab, const RVCrosstabGob& from) {
    RVCrosstabGob& own = *findCrosstab(crosstab);
    own.columns = from.columns;
    own.rows = from.rows;
    own.values = from.values;
    own.sourceNames = from.sourceNames;
}

// Returns the layout that is generated for these lists. Objects of `layout` that differ from it were changed
// by the user. Returns null if there is no layout.
std::unique_ptr<RVInstance> generatedLayout(RVInstance& crosstab, const RVInstance& layout,
                                            const CrosstabLists& lists) {
    if (!hasLayout(layout)) return nullptr;
    const std::size_t count = splitList(lists.rows).size() + splitList(lists.values).size();
    if (std::ssize(splitList(lists.columns)) == 0 ||
        count > static_cast<std::size_t>(layout.table->columnCount()))
        return nullptr;
    std::vector<LayoutColumn> columns(count);
    for (std::size_t i = 0; i < count; ++i)
        columns[i].definition = layout.table->column(static_cast<int>(i) + 1);
    return compileFor(crosstab, writeLayout(crosstab, lists, std::move(columns), &layout));
}

bool isPattern(const RVInstance& layout) {
    return layout.table->source.crosstabData.empty();
}

// Returns the text of a heading, or the expression of a label.
RVAttribute* wordingOf(RVGob& object) {
    if (object.kind() == RVGobKind::Text) return &static_cast<RVTextGob&>(object).text;
    return object.kind() == RVGobKind::Compute ? &static_cast<RVComputeGob&>(object).expression : nullptr;
}

// Returns the wording of the generated headings and labels. If several have the same purpose, returns the
// first one.
std::map<GeneratedPart, RVAttribute> wordingIn(RVInstance& layout, const CrosstabLists& lists) {
    using Kind = GeneratedPart::Kind;
    std::map<GeneratedPart, RVAttribute> wording;
    const GeneratedParts parts(layout, lists);
    for (const RVBand* band : layout.bands())
        for (auto& object : band->objects()) {
            const GeneratedPart* part = parts.of(*object);
            if (!part || part->kind == Kind::Column || part->kind == Kind::Total) continue;
            const bool hasValue =
                part->kind == Kind::ColumnHeading || (part->kind == Kind::TotalHeading && !part->of.empty());
            if (hasValue && !isPattern(layout)) continue;
            if (const RVAttribute* own = wordingOf(*object); own && *own) wording.emplace(*part, *own);
        }
    return wording;
}

// Copies headings and labels that the user has changed to the new definition.
void keepWording(RVInstance& former, RVInstance& generated, const CrosstabLists& formerLists,
                 RVInstance& definition, const CrosstabLists& lists) {
    std::map<GeneratedPart, RVAttribute> own = wordingIn(former, formerLists);
    for (const auto& [part, usual] : wordingIn(generated, formerLists))
        if (const auto found = own.find(part); found != own.end() && found->second->source == usual->source)
            own.erase(found);
    const GeneratedParts parts(definition, lists);
    for (const RVBand* band : definition.bands())
        for (auto& object : band->objects()) {
            const GeneratedPart* part = parts.of(*object);
            const auto found = part ? own.find(*part) : own.end();
            if (found == own.end()) continue;
            const RVExprRoot& wording = *found->second;
            RVAttribute changed = object->kind() == RVGobKind::Text
                                      ? compileAgain(definition, wording, wording.source)
                                      : rvExprCompile(definition, wording.source, wording.kind, Split::Whole);
            if (changed) *wordingOf(*object) = std::move(changed);
            if (part->kind == GeneratedPart::Kind::Title)
                fitWidth(definition, static_cast<RVTextGob&>(*object));
        }
}

// The crosstab itself has the sort keys and the filter, which can use generated columns.
void takeDefinition(RVCrosstabRV& root, std::unique_ptr<RVInstance> definition) {
    root.definition = std::move(definition);
    if (!root.definition) return;
    root.definition->table->source.sort.clear();
    root.definition->table->source.filter = nullptr;
    crosstabRoot(*root.definition)->crosstab = &root.instance;
    setUpDataStore(*root.definition);
}

OwnObjects ownObjects(RVInstance& layout, const CrosstabLists& lists) {
    const std::size_t columns = splitList(lists.rows).size() + splitList(lists.values).size();
    return {layout, GeneratedParts(layout, lists), static_cast<int>(columns)};
}

}  // namespace

CrosstabLists listsOf(const RVCrosstabGob& crosstab) {
    auto textOf = [](const RVAttribute& list) { return list ? list->source : std::u16string(); };
    return {textOf(crosstab.columns), textOf(crosstab.rows), textOf(crosstab.values)};
}

bool canHold(RVColumnType type, const RVExprRoot& value) {
    const auto isNumber = [](RVColumnType any) {
        return any != RVColumnType::Char && any != RVColumnType::Date && any != RVColumnType::Time &&
               any != RVColumnType::DateTime && any != RVColumnType::Timestamp;
    };
    const auto hasDate = [](RVColumnType any) {
        return any == RVColumnType::Date || any == RVColumnType::DateTime;
    };
    const RVColumnType wanted = valueTypeOf(value);
    return type == wanted || (isNumber(type) && isNumber(wanted)) || (hasDate(type) && hasDate(wanted));
}

bool hasLayout(const RVInstance& crosstab) {
    return std::ranges::any_of(crosstab.detail->objects(),
                               [](const auto& object) { return object->kind() == RVGobKind::Column; });
}

bool keepDefinition(RVCrosstabRV& root, const CrossTable& table) {
    RVInstance& instance = root.instance;
    RVInstance& layout = root.definition ? *root.definition : instance;
    const CrosstabLists lists = listsOf(*findCrosstab(instance));
    // Columns that were already generated from rows can't be copied for others.
    const bool canBeCopied = hasLayout(layout) && (root.definition || isPattern(instance));
    const CrosstabLists before = std::exchange(root.laidOutFor, lists);
    if (before != lists) root.columns.clear();
    if (canBeCopied && adapt(layout, before, lists)) {
        if (root.definition) {
            setLists(*root.definition, *findCrosstab(instance));
            return true;
        }
        takeDefinition(root, compileFor(instance, describeProperties(instance, u"rowvane.syntax")));
        return root.definition != nullptr;
    }

    const bool isThere = hasLayout(layout);
    RVInstance* former = isThere ? &layout : root.former.report.get();
    const CrosstabLists& formerLists = isThere ? before : root.former.lists;
    const std::unique_ptr<RVInstance> generated =
        former ? generatedLayout(instance, *former, formerLists) : nullptr;
    const std::vector<ColumnModel> models = columnModels(root, table, former, formerLists);
    std::unique_ptr<RVInstance> definition =
        compileFor(instance, writeLayout(instance, lists, layoutColumns(root, table, models), former));
    if (!definition) return false;
    takeLooks(models, *definition);
    if (generated) keepWording(*former, *generated, formerLists, *definition, lists);
    ownObjects(layout, before).addTo(*definition);
    instance.table->source.sort = definition->table->source.sort;
    // Keep this setting if the user has changed it.
    if (instance.sparseNames == (isThere && generated ? generated->sparseNames : std::u16string()))
        instance.sparseNames = definition->sparseNames;
    takeDefinition(root, std::move(definition));
    root.former = {};
    return true;
}

void followLists(RVCrosstabRV& root) {
    RVInstance& instance = root.instance;
    const CrosstabLists lists = listsOf(*findCrosstab(instance));
    const CrosstabLists before = std::exchange(root.laidOutFor, lists);
    if (before == lists) return;
    stopSharing(instance);
    if (!hasLayout(instance) || (isPattern(instance) && adapt(instance, before, lists))) return;

    const std::unique_ptr<RVInstance> generated = generatedLayout(instance, instance, before);
    root.former = {compileFor(instance, describeProperties(instance, u"rowvane.syntax")), before};
    if (generated && instance.sparseNames == generated->sparseNames) instance.sparseNames.clear();
    ownObjects(instance, before).removeOthers();
}

}  // namespace rowvane
