#include "core/attributes/attribute_table.h"

#include <algorithm>

#include "core/attributes/number_field.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

using Entry = AttributeTable::Entry;

std::u16string& textField(FieldPointer field) {
    return *std::get<std::u16string*>(field);
}
RVAttribute& expressionField(FieldPointer field) {
    return *std::get<RVAttribute*>(field);
}

const Choice* choiceOf(const Attribute& attribute, std::int64_t value) {
    for (const Choice& choice : attribute.choices)
        if (choice.value == value) return &choice;
    return nullptr;
}

enum class Reading : std::uint8_t { Stored, Kept, Refused };

Reading readNumber(RVSyntaxContext& context, const Attribute& attribute, NumberField field) {
    auto number = readInteger(context);
    if (!number || *number < attribute.least || *number > attribute.most) {
        bool lenient = attribute.keepsOnBadNumber && context.mode == RVSyntaxContext::Mode::Modify;
        return lenient ? Reading::Kept : Reading::Refused;
    }
    field.set(*number);
    return Reading::Stored;
}

// Reads a word, which can be quoted. In a definition, the quoted text can also be a column name that isn't a
// word.
std::optional<std::u16string> readOneWord(RVSyntaxContext& context) {
    if (auto word = readWord(context)) return word;
    auto quoted = readString(context);
    if (!quoted || quoted->empty()) return std::nullopt;
    TokenStream tokens(*quoted);
    const bool isWord = tokens.next(TokenKind::Word) == quoted;
    const bool isKept = isWord || context.mode == RVSyntaxContext::Mode::Definition;
    return isKept ? std::optional(toLower(*quoted)) : std::nullopt;
}

Reading readChoice(RVSyntaxContext& context, const Attribute& attribute, NumberField field) {
    auto word = readWord(context);
    if (!word && context.mode == RVSyntaxContext::Mode::Modify) word = readString(context);
    if (!word) return Reading::Refused;
    for (const Choice& choice : attribute.choices) {
        if (!equalCaseBlind(*word, choice.word)) continue;
        field.set(choice.value);
        return Reading::Stored;
    }
    return Reading::Refused;
}

Reading readValue(RVSyntaxContext& context, const Entry& entry, void* object) {
    const Attribute& attribute = *entry.attribute;
    void* holder = entry.holder(object);
    if (attribute.hooks && attribute.hooks->read)
        return attribute.hooks->read(context, holder, attribute) ? Reading::Stored : Reading::Refused;
    if (!attribute.field) return Reading::Refused;

    FieldPointer field = attribute.field(holder);
    switch (attribute.form) {
        case Form::Expression: {
            RVAttribute value = readExpression(context, attribute.kind, attribute.axis);
            if (!value) return Reading::Refused;
            expressionField(field) = std::move(value);
            return Reading::Stored;
        }
        case Form::Integer:
        case Form::ZeroOne:
            return readNumber(context, attribute, {field});
        case Form::YesNo: {
            auto value = readYesNo(context);
            if (!value) return Reading::Refused;
            NumberField{field}.set(*value);
            return Reading::Stored;
        }
        case Form::String:
        case Form::Word: {
            auto text = attribute.form == Form::String ? readString(context) : readOneWord(context);
            if (!text) return Reading::Refused;
            textField(field) = std::move(*text);
            return Reading::Stored;
        }
        case Form::Choice:
            return readChoice(context, attribute, {field});
    }
    return Reading::Refused;
}

bool isSet(const Attribute& attribute, FieldPointer field) {
    switch (attribute.form) {
        case Form::Expression:
            return expressionField(field) != nullptr;
        case Form::String:
        case Form::Word:
            return !textField(field).empty();
        default:
            return NumberField{field}.get() != attribute.fallback;
    }
}

void writeValue(RVDescribeContext& context, const Attribute& attribute, FieldPointer field) {
    std::u16string& out = context.output;
    auto writeName = [&] {
        out += attribute.name;
        out += u'=';
    };
    switch (attribute.form) {
        case Form::Expression:
            if (auto& value = expressionField(field))
                writeQuoted(out, attribute.name, writtenSource(context.instance, *value));
            return;
        case Form::String:
            writeQuoted(out, attribute.name, textField(field));
            return;
        case Form::Word:
            writeWord(out, attribute.name, textField(field));
            return;
        case Form::Integer:
        case Form::ZeroOne:
            writeName();
            writeNumber(out, NumberField{field}.get());
            break;
        case Form::YesNo:
            writeName();
            out += NumberField{field}.get() ? u"yes" : u"no";
            break;
        case Form::Choice:
            writeName();
            if (auto* choice = choiceOf(attribute, NumberField{field}.get())) out += choice->word;
            break;
    }
    out += u' ';
}

}  // namespace

AttributeTable::AttributeTable(std::initializer_list<Section> sections, Listed listed) {
    for (const Section& section : sections) {
        if (auto* rows = std::get_if<std::span<const Attribute>>(&section)) {
            for (const Attribute& row : *rows) {
                std::erase_if(entries_, [&](const Entry& entry) {
                    return !entry.path.empty() && equalCaseBlind(entry.attribute->name, row.name);
                });
                entries_.push_back({&row, {}, listed});
            }
            continue;
        }
        const Part& part = std::get<Part>(section);
        for (const Entry& entry : part.table.entries()) {
            Entry own{entry.attribute, {part.member}, entry.listed};
            own.path.insert(own.path.end(), entry.path.begin(), entry.path.end());
            entries_.push_back(std::move(own));
        }
    }
    byName_.resize(entries_.size());
    for (std::size_t i = 0; i < entries_.size(); ++i) byName_[i] = static_cast<std::uint16_t>(i);
    std::sort(byName_.begin(), byName_.end(), [this](auto a, auto b) {
        return compareCaseBlind(entries_[a].attribute->name, entries_[b].attribute->name) < 0;
    });
}

const Entry* AttributeTable::find(std::u16string_view name) const {
    auto found = std::partition_point(byName_.begin(), byName_.end(), [&](std::uint16_t index) {
        return compareCaseBlind(entries_[index].attribute->name, name) < 0;
    });
    if (found == byName_.end() || !equalCaseBlind(entries_[*found].attribute->name, name)) return nullptr;
    return &entries_[*found];
}

std::u16string AttributeTable::listedNames(std::u16string_view prefix) const {
    std::u16string names;
    for (Listed place : {Listed::WithTheOthers, Listed::Behind}) {
        for (std::uint16_t index : byName_) {
            const Entry& entry = entries_[index];
            if (!entry.attribute->listed || entry.listed != place) continue;
            if (!names.empty()) names += u'\t';
            names += prefix;
            names += toLower(entry.attribute->name);
        }
    }
    return names;
}

bool readAttribute(RVSyntaxContext& context, std::u16string_view keyword, const Entry* entry, void* object) {
    const auto refuse = [&](std::u16string_view name, std::u16string_view fault) {
        return syntaxError(context, std::u16string(u"'").append(name).append(u"' ").append(fault));
    };
    if (!entry || !entry->attribute->inStatement) return refuse(keyword, u"has no place here.");
    const char16_t* name = entry->attribute->name;
    if (!context.tokens.matchOperator(u"=")) return refuse(name, u"needs a value.");
    return readValue(context, *entry, object) == Reading::Stored ||
           refuse(name, u"doesn't take this value, or not with these quotes.");
}

bool readAttributes(RVSyntaxContext& context, const AttributeTable& table, void* object) {
    while (auto keyword = context.tokens.next(TokenKind::Word))
        if (!readAttribute(context, *keyword, table.find(*keyword), object)) return false;
    return true;
}

bool hasAttribute(const AttributeTable& table, void* object, std::u16string_view name) {
    const Entry* entry = table.find(name);
    return entry && entry->attribute->field &&
           isSet(*entry->attribute, entry->attribute->field(entry->holder(object)));
}

Answer describeAttribute(RVDescribeContext& context, const AttributeTable& table, void* object,
                         std::u16string_view name) {
    const Entry* entry = table.find(name);
    if (!entry) return Answer::NotMine;
    const Attribute& attribute = *entry->attribute;
    if (!attribute.inDescribe) return Answer::Failed;
    void* holder = entry->holder(object);
    if (attribute.hooks && attribute.hooks->describe)
        return attribute.hooks->describe(context, holder, attribute);
    if (!attribute.field) return Answer::Failed;

    FieldPointer field = attribute.field(holder);
    switch (attribute.form) {
        case Form::Expression:
            answerExpression(context, expressionField(field), attribute.absent);
            break;
        case Form::Integer:
        case Form::ZeroOne:
            answerNumber(context, NumberField{field}.get());
            break;
        case Form::YesNo:
            if (attribute.answersOneZero)
                answerNumber(context, NumberField{field}.get());
            else
                answerYesNo(context, NumberField{field}.get() != 0);
            break;
        case Form::String:
        case Form::Word: {
            const std::u16string& text = textField(field);
            if (text.empty()) {
                answerText(context, attribute.absent);
            } else if (attribute.answersEscaped) {
                std::u16string escaped;
                appendEscapedSyntax(escaped, text);
                answerText(context, escaped);
            } else {
                answerText(context, text);
            }
            break;
        }
        case Form::Choice: {
            const Choice* choice = choiceOf(attribute, NumberField{field}.get());
            answerText(context, choice ? choice->word : attribute.absent);
            break;
        }
    }
    return Answer::Done;
}

Answer modifyAttribute(RVSyntaxContext& context, const AttributeTable& table, void* object,
                       std::u16string_view name) {
    const Entry* entry = table.find(name);
    if (!entry) return Answer::NotMine;
    const Attribute& attribute = *entry->attribute;
    if (!attribute.inModify || (attribute.fixedIf && attribute.fixedIf(entry->holder(object))))
        return Answer::Failed;
    if (attribute.hooks && attribute.hooks->modify) {
        Answer answer = attribute.hooks->modify(context, entry->holder(object), attribute);
        if (answer == Answer::Done) context.effects |= attribute.effects;
        return answer;
    }
    switch (readValue(context, *entry, object)) {
        case Reading::Stored:
            context.effects |= attribute.effects;
            return Answer::Done;
        case Reading::Kept:
            return Answer::Done;
        case Reading::Refused:
            break;
    }
    return Answer::Failed;
}

void writeAttributes(RVDescribeContext& context, const AttributeTable& table, void* object) {
    for (const Entry& entry : table.entries()) {
        const Attribute& attribute = *entry.attribute;
        if (attribute.written == Written::Never) continue;
        void* holder = entry.holder(object);
        if (attribute.writtenIf && !attribute.writtenIf(holder)) continue;
        if (attribute.hooks && attribute.hooks->write) {
            attribute.hooks->write(context, holder, attribute);
            continue;
        }
        if (!attribute.field) continue;
        FieldPointer field = attribute.field(holder);
        if (attribute.written == Written::Always || isSet(attribute, field))
            writeValue(context, attribute, field);
    }
}

void forEachExpression(const AttributeTable& table, void* object,
                       const std::function<void(RVAttribute&, const Attribute&)>& visit) {
    for (const Entry& entry : table.entries()) {
        const Attribute& attribute = *entry.attribute;
        if (attribute.hooks && attribute.hooks->expressions)
            attribute.hooks->expressions(entry.holder(object),
                                         [&](RVAttribute& value) { visit(value, attribute); });
        if (attribute.form != Form::Expression || !attribute.field) continue;
        RVAttribute& value = expressionField(attribute.field(entry.holder(object)));
        if (value) visit(value, attribute);
    }
}

}  // namespace rowvane
