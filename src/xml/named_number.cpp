#include "xml/named_number.h"

#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

std::int32_t& numberOf(void* holder, const Attribute& attribute) {
    FieldPointer field = attribute.field(holder);
    return **std::get_if<std::int32_t*>(&field);
}

Answer describeNamed(RVDescribeContext& context, void* holder, const Attribute& attribute) {
    std::u16string_view name = attribute.absent;
    for (const Choice& choice : attribute.choices)
        if (choice.value == numberOf(holder, attribute)) name = choice.word;
    answerText(context, name);
    return Answer::Done;
}

Answer modifyNamed(RVSyntaxContext& context, void* holder, const Attribute& attribute) {
    auto word = readWord(context);
    if (word && !context.tokens.matchOperator(u"!")) return Answer::Failed;
    auto value = word ? std::nullopt : readInteger(context);
    for (const Choice& choice : attribute.choices) {
        if (word ? !equalCaseBlind(*word + u'!', choice.word) : value != choice.value) continue;
        numberOf(holder, attribute) = choice.value;
        return Answer::Done;
    }
    return Answer::Failed;
}

}  // namespace

const AttributeHooks namedNumberHooks = {.describe = describeNamed, .modify = modifyNamed};

}  // namespace rowvane
