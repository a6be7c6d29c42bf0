#include "xml/xml_properties.h"

#include "core/definition/describe_write.h"
#include "core/definition/report_properties.h"
#include "core/instance.h"
#include "data/query/query_mode.h"
#include "data/report_job.h"
#include "data/retrieve/retrieve.h"
#include "xml/metadata.h"

namespace rowvane {

namespace {

Result<std::u16string> xmlDocument(RVInstance& instance, XmlExport& wanted) {
    if (!hasAllRows(instance)) return Error{-1, u"Some rows are missing."};
    return rowsAsXml(instance, wanted, metaDataFileName(wanted, wanted.rootName));
}
Result<std::u16string> xmlType(RVInstance& instance, XmlExport& wanted) {
    wanted.encoding = u"UTF-16LE";
    return typeDocument(instance, wanted);
}
Result<std::u16string> xmlSchema(RVInstance& instance, XmlExport& wanted) {
    wanted.metaData = MetaData::Schema;
    return schemaDocument(instance, wanted);
}
template <auto document>
Answer describeXml(RVDescribeContext& context, void* holder, const Attribute&) {
    RVInstance& instance = *static_cast<RVInstance*>(holder);
    Result<XmlExport> wanted = xmlExportOf(instance);
    if (!wanted) return Answer::Failed;
    const ReportJob job(instance, ReportJob::Message::Kept);
    const Result<std::u16string> text = withDataShown(instance, [&] { return document(instance, *wanted); });
    if (const Status whole = job.status(); !whole) instance.messageText = whole.error().text;
    if (!text || !job.status()) return Answer::Failed;
    answerDocument(context, *text);
    return Answer::Done;
}
template <auto document>
constexpr AttributeHooks xmlData = {.describe = describeXml<document>};

constexpr Attribute rows[] = {
    readOnlyProperty(u"data.xml", &xmlData<xmlDocument>),
    readOnlyProperty(u"data.xmldtd", &xmlData<xmlType>),
    readOnlyProperty(u"data.xmlschema", &xmlData<xmlSchema>),
};

}  // namespace

const AttributeTable& xmlProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
