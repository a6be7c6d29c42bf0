/*
 * Reads and writes the definition of a crosstab and applies its source names to the columns of the
 * table. The names are kept as one string and are split and checked when they are needed. They are
 * used completely or not at all, so a table never ends up with only some of them.
 */
#include "objects/crosstab_gob.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/band.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool readBand(RVSyntaxContext& context, void* object, const Attribute&) {
    // The reference writes straight into the object, so a band that can't be read leaves null
    // there and makes the statement fail.
    RVBand*& band = static_cast<RVCrosstabGob*>(object)->band;
    band = readBandReference(context);
    return band != nullptr;
}

// Always writes the foreground, regardless of the band in the statement.
void writeBand(RVDescribeContext& context, void*, const Attribute&) {
    context.output += u" band=foreground ";
}

constexpr AttributeHooks bandHooks = {.read = readBand, .write = writeBand};

constexpr Attribute list(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .kind = RootKind::List};
}

}  // namespace

const AttributeTable& RVCrosstabGob::attributes() const {
    static constexpr Attribute rows[] = {
        list(u"columns", at<&RVCrosstabGob::columns>()),
        list(u"rows", at<&RVCrosstabGob::rows>()),
        list(u"values", at<&RVCrosstabGob::values>()),
        {.name = u"sourcenames",
         .field = at<&RVCrosstabGob::sourceNames>(),
         .form = Form::String,
         .listed = false},
        {.name = u"crosstabonly",
         .field = at<&RVCrosstabGob::crosstabOnly>(),
         .form = Form::YesNo,
         .written = Written::Always,
         .listed = false},
        {.name = u"band", .listed = false, .hooks = &bandHooks},
    };
    static const AttributeTable table{
        std::span(rows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVCrosstabGob, &RVGob::accessible>()},
    };
    return table;
}

// Attributes that aren't listed only exist in the statement.
Answer RVCrosstabGob::describe(RVDescribeContext& context, std::u16string_view property) {
    const AttributeTable::Entry* entry = attributes().find(property);
    return entry && entry->attribute->listed ? RVGob::describe(context, property) : Answer::Failed;
}

std::vector<std::u16string> RVCrosstabGob::sourceNameList() const {
    // The name arrives in lower case, so "Column" is refused as well as "column". A digit, `_` or
    // `$` is allowed after the first letter only.
    auto fits = [](std::u16string_view name) {
        return !name.empty() && isLetter(name[0]) && name != u"column" && name != u"rowvane" &&
               name != u"data" && std::ranges::all_of(name, [](char16_t c) {
                   return isLetterOrDigit(c) || c == u'_' || c == u'$';
               });
    };
    std::vector<std::u16string> names;
    std::u16string_view rest = sourceNames;
    while (!rest.empty()) {
        // For "Id, Name", `comma` is 2 and the name is "id". Removing 3 characters and then the
        // space leaves "Name". There `find` returns npos, so `comma` becomes 4, and min(5, 4)
        // removes the rest without going past the end.
        const std::size_t comma = std::min(rest.find(u','), rest.size());
        std::u16string name = toLower(rest.substr(0, comma));
        // One invalid or repeated name discards the whole list. Since case is already removed,
        // "id,ID" counts as a repetition.
        if (!fits(name) || std::ranges::find(names, name) != names.end()) return {};
        names.push_back(std::move(name));
        rest.remove_prefix(std::min(comma + 1, rest.size()));
        rest.remove_prefix(std::min(rest.find_first_not_of(u' '), rest.size()));
    }
    return names;
}

void RVCrosstabGob::nameColumns(RVTableBlock& table) const {
    std::vector<std::u16string> names = sourceNameList();
    // A discarded list is empty, so it doesn't match a table that has columns, and their names
    // stay as they are.
    if (std::ssize(names) != table.columnCount()) return;
    // Columns are counted from 1 and the list from 0: column 1 gets names[0].
    for (int column = 1; column <= table.columnCount(); ++column)
        table.column(column).name = std::move(names[static_cast<std::size_t>(column) - 1]);
}

RVCrosstabGob* findCrosstab(const RVInstance& instance) {
    // Only the foreground is searched, the band that writeBand always writes. The band still owns
    // the object that is returned.
    if (instance.style != RVPresentationStyle::Crosstab || !instance.foreground) return nullptr;
    for (auto& object : instance.foreground->objects())
        if (object->kind() == RVGobKind::Crosstab) return static_cast<RVCrosstabGob*>(object.get());
    return nullptr;
}

}  // namespace rowvane
