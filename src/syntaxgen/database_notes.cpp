#include "syntaxgen/database_notes.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/attributes/code_table.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_context.h"
#include "core/instance.h"
#include "objects/column_gob.h"
#include "objects/text_gob.h"
#include "platform/text/text.h"
#include "syntaxgen/criteria_edit.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

namespace {

// Returns whether all attributes are constant values. Expressions aren't allowed, because a database can come
// from an untrusted source. An expression where only a value is valid would also make the definition invalid.
template <typename Gob>
bool holdsValues(std::u16string_view attributes) {
    RVInstance scratch;
    RVSyntaxContext context(scratch, attributes, RVSyntaxContext::Mode::Definition);
    Gob object;
    bool isExpression = !isAttributeText(attributes);
    if (!isExpression) object.read(context);
    forEachExpression(object.attributes(), object.self(), [&](const RVAttribute& value, const Attribute&) {
        isExpression |= value->tree || value->placeholder;
    });
    return !isExpression && context.error.empty();
}

std::u16string_view typedValue(RVColumnType type) {
    switch (type) {
        case RVColumnType::Char:
            return u" gettext() ";
        case RVColumnType::Date:
            return u" date(gettext()) ";
        case RVColumnType::Time:
            return u" time(gettext()) ";
        case RVColumnType::DateTime:
            return u" datetime(gettext()) ";
        default:
            return u" real(gettext()) ";
    }
}

// Check boxes have a text next to them, and radio buttons can be next to each other. They need more room than
// the stored value.
void makeRoomForButtons(std::u16string attributes, const RVColumnDef& column, ResultColumn& result) {
    constexpr int button = 6, mostColumns = 100;  // characters
    if (const std::u16string text = takeAttribute(attributes, u"checkbox.text"); !text.empty())
        result.characters = std::max(result.characters, static_cast<int>(text.size()) + button);
    const int columns =
        std::clamp(textToLong(takeAttribute(attributes, u"radiobuttons.columns")), 0, mostColumns);
    if (columns == 0) return;
    const RVCodeTable choices(column.values, column.type);
    const int count = static_cast<int>(choices.entries().size());
    std::size_t longest = 0;
    for (const RVCodeTable::Entry& choice : choices.entries())
        longest = std::max(longest, choice.display.size());
    result.characters = std::max(
        result.characters, (static_cast<int>(longest) + button) * std::min(columns, std::max(count, 1)));
    result.lines = std::max(result.lines, (count + columns - 1) / columns);
}

void followEditStyle(const DbEditStyle& style, const std::u16string& name, bool isQuery, RVColumnDef& column,
                     ResultColumn& result) {
    if (!isQuery) {
        writeQuoted(result.attributes, u"edit.name", name);
        result.attributes.append(style.attributes) += u' ';
        column.values = style.values;
        makeRoomForButtons(style.attributes, column, result);
        return;
    }
    RVInstance scratch;
    RVSyntaxContext context(scratch, style.attributes, RVSyntaxContext::Mode::Definition);
    RVColumnGob object;
    object.read(context);
    CriteriaEdit edit = criteriaEdit(object, style.values);
    result.attributes += edit.attributes;
    column.values = std::move(edit.values);
}

void followRule(Database& database, const std::u16string& name, RVColumnDef& column) {
    const auto rule = name.empty() ? std::nullopt : database.validationRule(name);
    if (!rule) return;
    if (!trimSpace(rule->condition).empty())
        column.validation =
            std::make_shared<RVExprRoot>(RootKind::Boolean, withTypedValue(rule->condition, column.type));
    if (!trimSpace(rule->message).empty())
        column.validationMessage =
            std::make_shared<RVExprRoot>(RootKind::Text, withTypedValue(rule->message, RVColumnType::Char));
}

}  // namespace

// Quoted strings aren't changed. A tilde in them escapes the next character.
std::u16string withTypedValue(std::u16string_view rule, RVColumnType type) {
    std::u16string expression;
    char16_t quote = 0;
    for (std::size_t at = 0; at < rule.size();) {
        const char16_t c = rule[at++];
        if (quote == 0 && c == u'@' && at < rule.size() && isLetter(rule[at])) {
            while (at < rule.size() && (isLetterOrDigit(rule[at]) || rule[at] == u'_' || rule[at] == u'$'))
                ++at;
            expression += typedValue(type);
            continue;
        }
        expression += c;
        if (c == u'~' && at < rule.size())
            expression += rule[at++];
        else if (c == quote)
            quote = 0;
        else if (quote == 0 && (c == u'\'' || c == u'"'))
            quote = c;
    }
    return expression;
}

std::set<std::u16string> followNotes(Database& database, const DbColumn& source, bool isQuery,
                                     RVColumnDef& column, ResultColumn& result) {
    std::set<std::u16string> leftOut;
    if (source.sourceTable.empty() || source.sourceColumn.empty()) return leftOut;
    const DbColumnNotes notes = database.columnNotes(source.sourceTable, source.sourceColumn);
    const auto style = notes.editStyle.empty() ? std::nullopt : database.editStyle(notes.editStyle);
    if (style && holdsValues<RVColumnGob>(style->attributes))
        followEditStyle(*style, notes.editStyle, isQuery, column, result);
    else if (style)
        leftOut.insert(u"edit style '" + notes.editStyle + u"'");
    if (isQuery) return leftOut;
    const bool hasValues = holdsValues<RVColumnGob>(notes.attributes),
               headingHasValues = holdsValues<RVTextGob>(notes.headingAttributes);
    if (hasValues) result.attributes += notes.attributes;
    if (headingHasValues) result.headingAttributes = notes.headingAttributes;
    if (!hasValues || !headingHasValues) leftOut.insert(u"column '" + source.sourceColumn + u"'");
    followRule(database, notes.rule, column);
    column.initial = notes.initial;
    if (!notes.heading.empty()) result.heading = literalText(notes.heading);
    if (!notes.label.empty()) result.label = literalText(notes.label);
    if (notes.width > 0) result.characters = notes.width;
    constexpr int mostLines = 100;
    if (notes.height > 0) result.lines = std::min(notes.height, mostLines);
    result.format = notes.format.substr(0, notes.format.find(u'\t'));
    return leftOut;
}

}  // namespace rowvane
