#include "core/rowvane.h"

#include "core/describe.h"
#include "core/describe_write.h"
#include "core/instance.h"
#include "core/report_attributes.h"
#include "core/rich_text.h"
#include "core/table_block.h"
#include "platform/text.h"

namespace rowvane {

namespace {

// "detail.height" belongs to the detail band, "export.xml.headgroups" to the XML settings, "header.2.height"
// to the second group. Null when no part of the report has such a prefix.
struct PartProperty {
    RVObject* part = nullptr;
    std::u16string_view property;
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
        RVGroup& level = *instance.groups[group];
        return {prefix == u"header" ? level.header.get() : level.trailer.get(), rest.substr(end + 1)};
    }
    if (name.starts_with(u"export.") || name.starts_with(u"import.")) dot = name.find(u'.', dot + 1);
    if (dot == name.npos) return {};
    return {reportPart(instance, name.substr(0, dot)), name.substr(dot + 1)};
}

void appendNames(std::u16string& names, const RVBand& band, const RVInstance& instance) {
    if (!names.empty()) names += u'\t';
    names += band.reference(instance);
}

std::u16string bandNames(const RVInstance& instance) {
    std::u16string names;
    if (instance.background) appendNames(names, *instance.background, instance);
    for (auto& header : instance.headers) appendNames(names, *header, instance);
    for (auto* band : {instance.detail.get(), instance.summary.get(), instance.footer.get()})
        appendNames(names, *band, instance);
    for (auto& group : instance.groups) {
        appendNames(names, *group->header, instance);
        appendNames(names, *group->trailer, instance);
    }
    if (instance.foreground) appendNames(names, *instance.foreground, instance);
    return names;
}

// Whoever asks for the names of objects wants to use them, so those without one get it now.
std::u16string newName(const RVInstance& instance) {
    for (int number = 1;; ++number) {
        std::u16string name = u"obj_";
        writeNumber(name, number);
        if (!instance.findObject(name) && instance.table->findColumn(name) == 0) return name;
    }
}

enum class Listed : std::uint8_t { Objects, ObjectsAndColumns };

std::u16string objectNames(RVInstance& instance, Listed listed) {
    std::u16string names;
    auto append = [&names](std::u16string_view name) {
        if (!names.empty()) names += u'\t';
        names += name;
    };
    if (listed == Listed::ObjectsAndColumns) {
        nameColumns(instance);
        for (int number = 1; number <= instance.table->columnCount(); ++number) {
            const RVColumnDef& column = instance.table->column(number);
            if (column.destroyed) continue;
            const RVGob* object = instance.findColumnObject(number);
            if (!object || !equalCaseBlind(object->name, column.name)) append(column.name);
        }
    }
    auto add = [&](const RVBand& band) {
        for (auto& object : band.objects()) {
            if (object->name.empty()) {
                object->name = newName(instance);
                instance.enterName(*object);
            }
            append(object->name);
        }
    };
    if (instance.background) add(*instance.background);
    for (auto& header : instance.headers) add(*header);
    for (auto* band : {instance.detail.get(), instance.footer.get(), instance.summary.get()}) add(*band);
    for (auto& group : instance.groups) {
        add(*group->header);
        add(*group->trailer);
    }
    if (instance.foreground) add(*instance.foreground);
    return names;
}

}  // namespace

void nameColumns(RVInstance& instance) {
    for (int number = 1; number <= instance.table->columnCount(); ++number) {
        RVColumnDef& column = instance.table->column(number);
        if (column.name.empty() && !column.destroyed) column.name = newName(instance);
    }
}

Answer RVRowvane::describe(RVDescribeContext& context, std::u16string_view property) {
    if (auto [part, name] = partOfReport(instance, property); part) {
        Answer answer = part->describe(context, name);
        if (answer != Answer::NotMine) return answer;
    }
    Answer answer = describeAttribute(context, reportAttributes(), &instance, property);
    if (answer != Answer::NotMine) return answer;

    if (property == u"type" || property == u"name") {
        answerText(context, u"rowvane");
    } else if (property == u"bands") {
        answerText(context, bandNames(instance));
    } else if (property == u"visualobjects") {
        answerText(context, objectNames(instance, Listed::Objects));
    } else if (property == u"objects") {
        answerText(context, objectNames(instance, Listed::ObjectsAndColumns));
    } else if (property == u"syntax") {
        answerText(context, u"");
        writeSyntax(context);
    } else {
        return describeRunning(context, property);
    }
    return Answer::Done;
}

Answer RVRowvane::modify(RVSyntaxContext& context, std::u16string_view property) {
    if (auto [part, name] = partOfReport(instance, property); part) {
        Answer answer = part->modify(context, name);
        if (answer != Answer::NotMine) return answer;
    }
    Answer answer = modifyAttribute(context, reportAttributes(), &instance, property);
    return answer == Answer::NotMine ? modifyRunning(context, property) : answer;
}

std::optional<std::u16string> RVRowvane::editValueText() const {
    return instance.typedText;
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
