#include "core/group.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/compile.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

template <auto band, auto member>
auto& ofBand(RVGroup& group) {
    return (*(group.*band)).*member;
}
template <auto band, auto member>
constexpr FieldAccess of() {
    return at<RVGroup, ofBand<band, member>>();
}

// Reads by=("region", 3), a list of expressions and column numbers.
bool readBy(RVSyntaxContext& context, void* holder, const Attribute&) {
    TokenStream& tokens = context.tokens;
    std::vector<RVAttribute> by;
    if (!tokens.match(TokenKind::OpenParen)) return false;
    while (!tokens.match(TokenKind::CloseParen)) {
        if (auto number = tokens.next(TokenKind::Integer)) {
            int column = textToLong(*number);
            if (column < 1 || column > context.instance.table->columnCount()) return false;
            by.push_back(rvExprFromColumn(context.instance, column));
        } else {
            by.push_back(readExpression(context, RootKind::Any));
        }
        if (!by.back()) return false;
        tokens.matchOperator(u",");
    }
    static_cast<RVGroup*>(holder)->by = std::move(by);
    return true;
}

void writeBy(RVDescribeContext& context, void* holder, const Attribute&) {
    context.output += u"by=(";
    for (const RVAttribute& expression : static_cast<RVGroup*>(holder)->by) {
        appendQuotedSyntax(context.output, writtenSource(context.instance, *expression));
        context.output += u' ';
    }
    context.output += u" ) ";
}

bool readLevel(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto level = readInteger(context);
    if (level) static_cast<RVGroup*>(holder)->level = std::max(*level, 0) - 1;
    return level.has_value();
}

void writeLevel(RVDescribeContext& context, void* holder, const Attribute&) {
    context.output += u"level=";
    writeNumber(context.output, static_cast<RVGroup*>(holder)->level + 1);
    context.output += u' ';
}

bool readGroupSort(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto keys = readSort(context);
    if (keys) static_cast<RVGroup*>(holder)->sort = std::move(*keys);
    return keys.has_value();
}

void writeSort(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVGroup& group = *static_cast<RVGroup*>(holder);
    if (!group.sort.empty())
        writeQuoted(context.output, u"sort", withWrittenNumbers(context.instance, sortText(group.sort)));
}

constexpr AttributeHooks byHooks = {.read = readBy, .write = writeBy};
constexpr AttributeHooks levelHooks = {.read = readLevel, .write = writeLevel};
constexpr AttributeHooks sortHooks = {.read = readGroupSort, .write = writeSort};

constexpr auto header = &RVGroup::header;
constexpr auto trailer = &RVGroup::trailer;

constexpr Attribute heightRow(const char16_t* name, FieldAccess field) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .least = 0,
            .keepsOnBadNumber = true,
            .written = Written::Always,
            .effects = Effect::Relayout};
}
constexpr Attribute layoutSwitch(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::YesNo, .effects = Effect::Relayout};
}
constexpr Attribute pointerRow(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .kind = RootKind::Pointer, .effects = Effect::Pointer};
}
constexpr Attribute colorRow(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .effects = Effect::Repaint};
}
constexpr Attribute fixedSwitch(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::YesNo, .inModify = false};
}

constexpr Attribute rows[] = {
    {.name = u"level", .written = Written::Always, .inModify = false, .hooks = &levelHooks},
    heightRow(u"header.height", of<header, &RVBand::height>()),
    layoutSwitch(u"header.height.autosize", of<header, &RVBand::heightAutosize>()),
    heightRow(u"trailer.height", of<trailer, &RVBand::height>()),
    layoutSwitch(u"trailer.height.autosize", of<trailer, &RVBand::heightAutosize>()),
    layoutSwitch(u"header.suppress", at<&RVGroup::suppressHeader>()),
    {.name = u"by", .written = Written::Always, .inModify = false, .hooks = &byHooks},
    colorRow(u"header.color", of<header, &RVBand::color>()),
    pointerRow(u"header.pointer", of<header, &RVBand::pointer>()),
    colorRow(u"trailer.color", of<trailer, &RVBand::color>()),
    pointerRow(u"trailer.pointer", of<trailer, &RVBand::pointer>()),
    {.name = u"sort", .inModify = false, .hooks = &sortHooks},
    fixedSwitch(u"newpage", at<&RVGroup::newPage>()),
    fixedSwitch(u"resetpagecount", at<&RVGroup::resetPageCount>()),
};

}  // namespace

const AttributeTable& groupAttributes() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

RVGroup::RVGroup()
    : header(std::make_unique<RVBand>(RVBandKind::GroupHeader)),
      trailer(std::make_unique<RVBand>(RVBandKind::GroupTrailer)) {}

Answer RVGroup::describe(RVDescribeContext& context, std::u16string_view property) {
    const AttributeTable::Entry* entry = groupAttributes().find(property);
    if (!entry) return Answer::NotMine;
    // Attributes that can't be modified can't be described either.
    if (!entry->attribute->inModify) return Answer::Failed;
    return describeAttribute(context, groupAttributes(), this, property);
}

Answer RVGroup::modify(RVSyntaxContext& context, std::u16string_view property) {
    return modifyAttribute(context, groupAttributes(), this, property);
}

void RVGroup::writeSyntax(RVDescribeContext& context) {
    context.output += u"group(";
    writeAttributes(context, groupAttributes(), this);
    context.output += u")\r\n";
}

bool readGroup(RVSyntaxContext& context) {
    auto group = std::make_unique<RVGroup>();
    if (!readAttributes(context, groupAttributes(), group.get())) return false;
    if (group->level < 0) return syntaxError(context, u"'group' needs 'level', from 1.");
    if (group->by.empty()) return syntaxError(context, u"'group' needs 'by'.");
    group->header->groupLevel = group->trailer->groupLevel = group->level;
    auto& groups = context.instance.groups;
    auto place =
        std::find_if(groups.begin(), groups.end(), [&](const auto& g) { return g->level >= group->level; });
    groups.insert(place, std::move(group));
    return true;
}

}  // namespace rowvane
