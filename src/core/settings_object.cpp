#include "core/settings_object.h"

#include "core/describe_write.h"

namespace rowvane {

bool RVSettings::read(RVSyntaxContext& context) {
    given_ = true;
    return readAttributes(context, attributes(), self());
}

Answer RVSettings::describe(RVDescribeContext& context, std::u16string_view property) {
    if (property == u"attributes") {
        answerText(context, attributes().listedNames());
        return Answer::Done;
    }
    return describeAttribute(context, attributes(), self(), property);
}

Answer RVSettings::modify(RVSyntaxContext& context, std::u16string_view property) {
    Answer answer = modifyAttribute(context, attributes(), self(), property);
    given_ |= answer == Answer::Done;
    return answer;
}

void RVSettings::writeSyntax(RVDescribeContext& context) {
    if (!given_) return;
    context.output += keyword();
    context.output += u'(';
    writeAttributes(context, attributes(), self());
    context.output += u")\r\n";
}

}  // namespace rowvane
