#include "core/rowvane.h"

#include "core/describe.h"
#include "core/describe_write.h"
#include "core/instance.h"
#include "core/report_attributes.h"
#include "core/rich_text.h"
#include "core/table_block.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// "detail.height" belongs to the detail band, "export.xml.headgroups" to the XML settings, "header.2.height"
// to the second group. Null when no part of the report has such a prefix.
struct PartProperty {
    RVObject* part = nullptr;
    std::u16string property;
};

PartProperty partOfReport(RVInstance& instance, std::u16string_view name) {
    std::size_t dot = name.find(u'.');
    if (dot == name.npos) return {};
    std::u16string_view rest = name.substr(dot + 1);
    if (!rest.empty() && isDigit(rest[0])) {
        std::size_t end = rest.find(u'.');
        std::u16string_view prefix = name.substr(0, dot);
        if (end == rest.npos || (prefix != u"header" && prefix != u"trailer")) return {};
        // Counted from 1; 0 is the first group as well.
        std::size_t group = static_cast<std::size_t>(std::max(textToLong(rest) - 1, 0));
        if (group >= instance.groups.size()) return {};
        return {instance.groups[group].get(), std::u16string(prefix).append(rest.substr(end))};
    }
    if (name.starts_with(u"export.") || name.starts_with(u"import.")) dot = name.find(u'.', dot + 1);
    if (dot == name.npos) return {};
    return {reportPart(instance, name.substr(0, dot)), std::u16string(name.substr(dot + 1))};
}

}  // namespace

Answer RVRowvane::describe(RVDescribeContext& context, std::u16string_view property) {
    // Whoever asks every report for its tree gets nothing from most.
    if (!instance.tree && property.starts_with(u"tree.")) return Answer::Done;
    if (auto [part, name] = partOfReport(instance, property); part) {
        Answer answer = part->describe(context, name);
        if (answer != Answer::NotMine) return answer;
    }
    return describeAttribute(context, reportProperties(), &instance, property);
}

Answer RVRowvane::modify(RVSyntaxContext& context, std::u16string_view property) {
    if (auto [part, name] = partOfReport(instance, property); part) {
        Answer answer = part->modify(context, name);
        if (answer != Answer::NotMine) return answer;
    }
    return modifyAttribute(context, reportProperties(), &instance, property);
}

std::optional<std::u16string> RVRowvane::editValueText() const {
    return instance.editing.typedText;
}

void RVRowvane::writeSyntax(RVDescribeContext& context) {
    std::u16string& out = context.output;
    out += u"release 10.5;\r\nrowvane ( ";
    writeAttributes(context, reportAttributes(), &instance);
    RVRichTextSettings* document =
        instance.style == RVPresentationStyle::RichText ? &richTextOf(instance) : nullptr;
    if (document) writeAttributes(context, document->attributes(), document->self());
    out.back() = u')';
    out += u"\r\n";

    if (document) {
        document->writeSyntax(context);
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
    if (!instance.sparseNames.empty()) {
        out += u"sparse(names=\"";
        appendEscapedSyntax(out, instance.sparseNames);
        out += u"\")\r\n";
    }
    for (const char16_t* part :
         {u"htmltable", u"htmlgen", u"xhtmlgen", u"cssgen", u"xmlgen", u"xsltgen", u"jsgen", u"export.xml",
          u"import.xml", u"export.pdf", u"export.xhtml", u"tree"})
        if (RVObject* settings = reportPart(instance, part)) settings->writeSyntax(context);
}

}  // namespace rowvane
