#include "objects/tree_settings.h"

#include <algorithm>

#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool readLevel(RVSyntaxContext&, void* holder, const Attribute&);

bool readExpandLevel(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto level = readInteger(context);
    if (level) static_cast<RVTree*>(holder)->expandToLevel = std::max(*level, 1) - 1;
    return level.has_value();
}
Answer describeExpandLevel(RVDescribeContext& context, void* holder, const Attribute&) {
    answerNumber(context, static_cast<RVTree*>(holder)->expandToLevel + 1);
    return Answer::Done;
}
void writeExpandLevel(RVDescribeContext& context, void* holder, const Attribute& attribute) {
    context.output.append(attribute.name).append(u"=");
    writeNumber(context.output, static_cast<RVTree*>(holder)->expandToLevel + 1);
    context.output += u' ';
}
Answer describeRightToLeft(RVDescribeContext& context, void* holder, const Attribute&) {
    answerNumber(context, static_cast<RVTree*>(holder)->rightToLeft);
    return Answer::Done;
}

constexpr AttributeHooks levelHooks = {.read = readLevel};
constexpr AttributeHooks expandHooks = {
    .read = readExpandLevel, .describe = describeExpandLevel, .write = writeExpandLevel};
constexpr AttributeHooks rightToLeftHooks = {.describe = describeRightToLeft};

bool selects(const void* holder) {
    const RVTree& tree = *static_cast<const RVTree*>(holder);
    return tree.selectsByMouse || tree.rightToLeft;
}

constexpr Attribute yesNo(const char16_t* name, FieldAccess field, bool (*writtenIf)(const void*) = nullptr,
                          const AttributeHooks* hooks = nullptr) {
    return {.name = name,
            .field = field,
            .form = Form::YesNo,
            .written = Written::Always,
            .writtenIf = writtenIf,
            .effects = Effect::Repaint,
            .hooks = hooks};
}
constexpr Attribute number(const char16_t* name, FieldAccess field, bool listed = true) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .written = Written::Always,
            .effects = Effect::Repaint,
            .listed = listed};
}

constexpr AttributeHooks blankHooks = {
    .write = [](RVDescribeContext& context, void*, const Attribute&) { context.output += u' '; }};
// Writes a space between groups of attributes.
constexpr Attribute blank(bool (*writtenIf)(const void*) = nullptr) {
    return {.name = u"",
            .writtenIf = writtenIf,
            .inStatement = false,
            .inModify = false,
            .listed = false,
            .hooks = &blankHooks};
}

constexpr Attribute treeRows[] = {
    number(u"type", at<&RVTree::type>(), false),
    yesNo(u"showconnectlines", at<&RVTree::connectLines>()),
    yesNo(u"showleafnodeconnectLines", at<&RVTree::leafConnectLines>()),
    blank(),
    number(u"indent", at<&RVTree::indent>()),
    yesNo(u"showtreenodeicon", at<&RVTree::nodeIcons>()),
    {.name = u"defaultexpandtolevel",
     .form = Form::Integer,
     .written = Written::Always,
     .hooks = &expandHooks},
    number(u"stateiconalignmode", at<&RVTree::iconAlignment>()),
    blank(selects),
    yesNo(u"selectnodebymouse", at<&RVTree::selectsByMouse>(), selects),
    yesNo(u"rtollayout", at<&RVTree::rightToLeft>(), selects, &rightToLeftHooks),
    {.name = u"level", .written = Written::Never, .inModify = false, .listed = false, .hooks = &levelHooks},
};

constexpr Attribute icon(const char16_t* name, FieldAccess field, Written written = Written::WhenSet) {
    return {
        .name = name, .field = field, .kind = RootKind::Text, .written = written, .effects = Effect::Repaint};
}
constexpr Attribute iconColor(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .effects = Effect::Repaint, .listed = false};
}

constexpr Attribute levelRows[] = {
    icon(u"expandedtreenodeiconname", at<&RVTree::Level::expandedIcon>()),
    icon(u"treenodeiconname", at<&RVTree::Level::expandedIcon>(), Written::Never),
    icon(u"collapsedtreenodeIconname", at<&RVTree::Level::collapsedIcon>()),
    iconColor(u"expandedtreenodeicontranscolor", at<&RVTree::Level::expandedTransparentColor>()),
    iconColor(u"collapsedtreenodeicontranscolor", at<&RVTree::Level::collapsedTransparentColor>()),
};

}  // namespace

const AttributeTable& treeAttributes() {
    static const AttributeTable table{std::span(treeRows)};
    return table;
}
const AttributeTable& levelAttributes() {
    static const AttributeTable table{std::span(levelRows)};
    return table;
}

namespace {

bool readLevel(RVSyntaxContext& context, void* holder, const Attribute&) {
    RVTree::Level level;
    if (!context.tokens.match(TokenKind::OpenParen) || !readAttributes(context, levelAttributes(), &level) ||
        !context.tokens.match(TokenKind::CloseParen))
        return false;
    static_cast<RVTree*>(holder)->levels.push_back(std::move(level));
    return true;
}

// A property such as "level.2.height" or "leaf.treenodeiconname", split into the level, from 1, and the rest
// of its name. `level` is 0 for the properties of the tree itself.
struct LevelProperty {
    int level = 0;
    std::u16string_view property;
};

LevelProperty levelProperty(const RVTree& tree, const RVInstance& instance, std::u16string_view name) {
    int groups = static_cast<int>(instance.groups.size());
    if (name.starts_with(u"leaf."))
        return {tree.type == 1 ? groups + 1 : static_cast<int>(tree.levels.size()), name.substr(5)};
    std::size_t dot = name.find(u'.', 6);
    if (!name.starts_with(u"level.") || dot == name.npos) return {};
    constexpr int mostLevels = 255;
    const int level = textToLong(name.substr(6)), most = tree.type == 1 ? groups + 1 : mostLevels;
    return {level >= 1 && level <= most ? level : 0, name.substr(dot + 1)};
}

RVGroup* groupOfLevel(const RVInstance& instance, int level) {
    std::size_t index = static_cast<std::size_t>(level) - 1;
    return index < instance.groups.size() ? instance.groups[index].get() : nullptr;
}

}  // namespace

Answer RVTree::describe(RVDescribeContext& context, std::u16string_view property) {
    if (property == u"attributes") {
        answerText(context,
                   treeAttributes().listedNames() + u'\t' + levelAttributes().listedNames(u"level.#."));
        return Answer::Done;
    }
    auto [level, name] = levelProperty(*this, context.instance, property);
    if (level == 0) return describeAttribute(context, treeAttributes(), this, property);
    if (level > static_cast<int>(levels.size()) && levelAttributes().find(name)) {
        answerText(context, u"");
        return Answer::Done;
    }
    Level none;
    Level& described =
        level <= static_cast<int>(levels.size()) ? levels[static_cast<std::size_t>(level) - 1] : none;
    Answer answer = describeAttribute(context, levelAttributes(), &described, name);
    RVGroup* group = groupOfLevel(context.instance, level);
    if (answer != Answer::NotMine || !group) return answer;
    return group->describe(context, std::u16string(u"header.").append(name));
}

Answer RVTree::modify(RVSyntaxContext& context, std::u16string_view property) {
    auto [level, name] = levelProperty(*this, context.instance, property);
    if (level == 0) {
        Answer answer = modifyAttribute(context, treeAttributes(), this, property);
        if (property == u"selectnodebymouse" && !selectsByMouse) state.select(context.instance, {});
        return answer;
    }
    if (levelAttributes().find(name)) {
        if (levels.size() < static_cast<std::size_t>(level)) levels.resize(static_cast<std::size_t>(level));
        return modifyAttribute(context, levelAttributes(), &levels[static_cast<std::size_t>(level) - 1],
                               name);
    }
    RVGroup* group = groupOfLevel(context.instance, level);
    return group ? group->modify(context, std::u16string(u"header.").append(name)) : Answer::NotMine;
}

void RVTree::writeSyntax(RVDescribeContext& context) {
    context.output += u"tree(";
    writeAttributes(context, treeAttributes(), this);
    for (Level& level : levels) {
        context.output += u"\r\nlevel=(";
        writeAttributes(context, levelAttributes(), &level);
        context.output += u") ";
    }
    context.output += u"\r\n) ";
}

bool readTree(RVSyntaxContext& context) {
    if (!context.instance.tree) context.instance.tree = makeOwned<RVTree>();
    return readAttributes(context, treeAttributes(), context.instance.tree.get());
}

}  // namespace rowvane
