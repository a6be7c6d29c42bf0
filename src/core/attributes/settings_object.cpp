/*
 * Reads, describes, changes and writes a statement of settings by passing the attribute table and
 * the object of the derived class to the shared attribute functions. A statement or a successful
 * change marks the settings as given, which later decides whether they are written.
 */
#include "core/attributes/settings_object.h"

#include "core/attributes/attribute_table.h"
#include "core/definition/describe_write.h"
#include "core/instance.h"

namespace rowvane {

bool RVSettings::read(RVSyntaxContext& context) {
    given_ = true;
    const bool done = readAttributes(context, attributes(), self());
    // This runs even if reading failed, so the derived class also learns of a statement that was
    // read only in part.
    changed();
    return done;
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
    if (answer == Answer::Done) {
        given_ = true;
        changed();
    }
    return answer;
}

void RVSettings::writeSyntax(RVDescribeContext& context) {
    if (!given_ && !context.instance.running) return;
    context.output += keyword();
    context.output += u'(';
    writeAttributes(context, attributes(), self());
    context.output += end();
}

}  // namespace rowvane
