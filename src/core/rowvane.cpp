#include "core/rowvane.h"

#include <algorithm>

#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/report_attributes.h"
#include "core/definition/statement.h"
#include "core/instance.h"
#include "core/rich_text.h"
#include "core/rows/table_block.h"
#include "platform/text/text.h"

namespace rowvane {

Answer RVRowvane::describe(RVDescribeContext& context, std::u16string_view property) {
    // For reports without a tree, its properties have the value "?", so that programs can read them from any
    // report.
    if (!instance.tree && property.starts_with(u"tree.")) {
        answerText(context, u"?");
        return Answer::Done;
    }
    return describeAttribute(context, reportProperties(), &instance, property);
}

Answer RVRowvane::modify(RVSyntaxContext& context, std::u16string_view property) {
    return modifyAttribute(context, reportProperties(), &instance, property);
}

std::optional<std::u16string> RVRowvane::editValueText() const {
    return instance.editing.typedText;
}

namespace {

// Writes the bands, the data source and the objects.
void writeContents(RVDescribeContext& context) {
    RVInstance& instance = context.instance;
    if (instance.style == RVPresentationStyle::RichText) {
        richTextOf(instance).writeSyntax(context);
    } else {
        for (auto& header : instance.headers) header->writeSyntax(context);
        for (auto* band : {instance.summary.get(), instance.footer.get(), instance.detail.get()})
            band->writeSyntax(context);
    }
    if (RVObject* table = reportPart(instance, u"table")) table->writeSyntax(context);
    for (auto& group : instance.groups) group->writeSyntax(context);

    auto writeObjects = [&](const RVBand& band) {
        for (auto& object : band.objects()) object->writeSyntax(context);
    };
    if (instance.background) writeObjects(*instance.background);
    for (auto& header : instance.headers) writeObjects(*header);
    for (auto* band : {instance.summary.get(), instance.footer.get(), instance.detail.get()})
        writeObjects(*band);
    if (instance.foreground) writeObjects(*instance.foreground);
    for (auto& group : instance.groups) {
        writeObjects(*group->header);
        writeObjects(*group->trailer);
    }
}

// Returns the value of "sparse(names=…)": column names or numbers, separated by tabs.
std::u16string writtenSparseNames(const RVInstance& instance) {
    std::u16string written;
    std::u16string_view names = instance.sparseNames;
    while (!names.empty()) {
        const std::size_t end = std::min(names.find(u'\t'), names.size());
        const std::u16string_view name = names.substr(0, end);
        const std::size_t mark = name.starts_with(u'#');
        const int column = textToLong(name.substr(mark));
        written += column > 0 ? std::u16string(mark, u'#') + numberText(writtenColumnNumber(instance, column))
                              : std::u16string(name);
        if (end < names.size()) written += u'\t';
        names.remove_prefix(std::min(end + 1, names.size()));
    }
    return written;
}

}  // namespace

void RVRowvane::writeSyntax(RVDescribeContext& context) {
    context.output += u"release 10.5;\r\nrowvane ( ";
    writeAttributes(context, reportAttributes(), &instance);
    if (instance.style == RVPresentationStyle::RichText) {
        RVRichTextSettings& document = richTextOf(instance);
        writeAttributes(context, document.attributes(), document.self());
    }
    context.output.back() = u')';
    context.output += u"\r\n";
    if (context.definition)
        context.continueWith(*context.definition, writeContents);
    else
        writeContents(context);
    if (!instance.sparseNames.empty()) {
        context.output += u"sparse(names=";
        appendQuotedSyntax(context.output, writtenSparseNames(instance));
        context.output += u")\r\n";
    }
    for (const Statement& statement : statements())
        if (statement.defaults) reportPart(instance, statement.keyword)->writeSyntax(context);
    if (RVObject* tree = reportPart(instance, u"tree")) tree->writeSyntax(context);
}

}  // namespace rowvane
