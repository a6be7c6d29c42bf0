/*
 * Follows export and import settings through a report: compiled from statements, asked for as
 * properties, written back as syntax, changed by property statements and edited through the list
 * interfaces. compile() builds the report, and ask() reads the state that the other calls leave
 * behind. Each test compiles its own instance from the text in written, so a change to that text
 * can shift expected answers throughout. Within the second and third tests, later steps build on
 * earlier ones.
 */
#include "xml/export_settings.h"

#include <gtest/gtest.h>

#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// The settings take the place of {} in a minimal definition. A refused definition throws
// std::runtime_error.
std::unique_ptr<RVInstance> compile(const std::u16string& settings) {
    return compileReport(withValues({settings}, uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id"))
        {})"));
}

// Puts the prefix before the first property only. A request for several must spell it out for the
// others, and their answers come back separated by line breaks.
std::string ask(RVInstance& instance, const char16_t* property) {
    return toUtf8(describeProperties(instance, std::u16string(u"rowvane.") + property));
}

// The first test expects the writer to reproduce this text character by character, so spacing,
// keyword case, the order of template members, ~" for a quotation mark and the \r\n line ends all
// matter.
const std::u16string written =
    u"export.xml(useTemplate=\"b\" headGroups=\"1\t id > 1\" metadatatype=1 savemetadata=0 "
    u" template=(name=\"a\" xml=\"<a x=~\"1~\"/>\" ) template=(comment=\"second\" name=\"b\" ))\r\n"
    u"import.xml(useTemplate=\"a\" trace=yes tracefile=\"t.log\" )\r\n"
    u"export.pdf(method=1 xslfop.print=\"1\" )\r\n"
    u"export.xhtml( template=(name=\"page\" xhtml=\"<p/>\" ))\r\n";

}  // namespace

TEST(ExportSettings, AreReadDescribedAndWritten) {
    auto instance = compile(written);
    struct {
        const char16_t* property;
        const char* answer;
    } cases[] = {
        {u"export.xml.templatecount", "2"},
        {u"export.xml.template[2].name", "b"},
        {u"export.xml.template[1].xml", "<a x=\"1\"/>"},
        {u"export.xml.template[2].xml", ""},
        {u"export.xml.template[3].name", "!"},
        {u"export.xml.template[1].size", "!"},
        {u"export.xml.metadatatype", "XMLSchema!"},
        {u"export.xml.savemetadata", "MetaDataInternal!"},
        {u"import.xml.trace", "yes"},
        {u"import.xml.tracefile", "t.log"},
        {u"export.pdf.method", "XSLFOP!"},
        {u"export.pdf.distill.custompostscript", "?"},
        {u"export.xhtml.template[1].xhtml", "<p/>"},
    };
    // A lone ! answers an index past the end, such as template 3 of 2, and an unknown member such
    // as size. A known setting without a value can answer ?, but the missing xml of template b
    // gives an empty text.
    for (const auto& test : cases) EXPECT_EQ(test.answer, ask(*instance, test.property));

    RVDescribeContext context(*instance);
    for (auto& settings : instance->settings) settings->writeSyntax(context);
    EXPECT_EQ(toUtf8(written), toUtf8(context.output));
    EXPECT_THROW(compile(u"export.xml(templatecount=1)"), std::runtime_error);
    EXPECT_THROW(compile(u"export.xml(template=(name=1))"), std::runtime_error);
}

TEST(ExportSettings, ChangeWithinTheirLimits) {
    auto instance = compile(written);
    struct {
        const char16_t* statement;
        const char16_t* property;
        const char* answer;
        bool succeeds = true;
    } cases[] = {
        {u"export.xml.metadatatype=XMLDTD!", u"export.xml.metadatatype", "XMLDTD!"},
        {u"export.xml.metadatatype=3", u"export.xml.metadatatype", "XMLDTD!", false},
        {u"export.pdf.method=0", u"export.pdf.method", "Distill!"},
        {u"export.pdf.method=2", u"export.pdf.method", "Distill!", false},
        // An unknown template is ignored. Import and export share their templates.
        {u"export.xml.usetemplate=\"none\"", u"export.xml.usetemplate", "b"},
        {u"export.xml.usetemplate=\"a\"", u"export.xml.usetemplate", "a"},
        {u"import.xml.usetemplate=\"b\"", u"import.xml.usetemplate", "b"},
        {u"import.xml.usetemplate=\"page\"", u"import.xml.usetemplate", "b"},
        {u"export.xml.templatecount=1", u"export.xml.templatecount", "2", false},
        {u"import.xml.trace=no", u"import.xml.trace", "no"},
        {u"export.xml.headgroups=0", u"export.xml.headgroups", "0"},
        {u"import.xml.tracefile=5", u"import.xml.tracefile", "", false},
    };
    // The rows share one instance, so their order matters: metadatatype=3 fails and still answers
    // XMLDTD! from the row before. The name page is unknown to import.xml because that template
    // belongs to export.xhtml.
    for (const auto& test : cases) {
        std::u16string error = modifyProperties(*instance, std::u16string(u"rowvane.") + test.statement);
        EXPECT_EQ(test.succeeds, error.empty()) << toUtf8(test.statement) << ": " << toUtf8(error);
        EXPECT_EQ(test.answer, ask(*instance, test.property)) << toUtf8(test.statement);
    }
}

TEST(ExportSettings, AreSharedWithHostPrograms) {
    auto instance = compile(written);
    auto settings = [&](const char16_t* keyword) -> RVExportSettings& {
        return dynamic_cast<RVExportSettings&>(*reportPart(*instance, keyword));
    };
    IRV_DataTemplateList& xml = settings(u"export.xml").list();
    IRV_DataTemplateList& import = settings(u"import.xml").list();
    EXPECT_EQ(xml.FindById(1), &settings(u"export.pdf").list());
    EXPECT_EQ(xml.FindById(2), &settings(u"export.xhtml").list());
    // This is the template selected by useTemplate, not the first in the list.
    EXPECT_EQ(std::u16string(xml.GetName()->GetText()), u"b");
    auto& properties = *static_cast<IRV_ExportDataXMLTemplateListProp*>(xml.GetProperties());
    EXPECT_EQ(std::u16string(properties.GetHeadGroupsText()->GetText()), u" id > 1");

    // The report returns changes that a program has made. The import uses the templates of the export.
    properties.SetMetaDataType(2);
    auto* added = new CRV_ExportDataXMLTemplate;
    added->SetName(heldText(u"c").Get());
    // The list starts as a, b. Inserting c gives a, b, c; SetValue makes b the start, and removing
    // its predecessor a leaves b, c. So the count is still 2, and template[2] is now c.
    auto* second = static_cast<IRV_ExportDataXMLTemplate*>(xml.GetValue()->Next());
    second->InsertAfter(added);
    xml.SetValue(second);
    second->Prev()->Remove();
    EXPECT_EQ(import.GetValue(), second);
    EXPECT_EQ(ask(*instance, u"export.xml.metadatatype rowvane.export.xml.templatecount"), "XMLDTD!\n2");
    EXPECT_EQ(ask(*instance, u"export.xml.template[2].name"), "c");
    EXPECT_TRUE(modifyProperties(*instance, u"rowvane.import.xml.usetemplate=\"c\"").empty());
    EXPECT_EQ(std::u16string(import.GetName()->GetText()), u"c");

    // The lists exist longer than the report, and the templates longer than the lists if a program references
    // them.
    import.AddRef();
    instance.reset();
    EXPECT_EQ(import.GetValue()->Next(), added);
    // A count of 0 shows that the report had given up its own references and the test held the
    // last one.
    EXPECT_EQ(import.Release(), 0u);
}

TEST(ExportSettings, OfASecondStatementReplaceThoseOfTheFirst) {
    // The second statement isn't merged with the first: templates, metadatatype and usetemplate
    // are gone although it names only savemetadata. export.xhtml keeps its template.
    auto instance = compile(written + u"export.xml(savemetadata=1)");
    EXPECT_EQ(ask(*instance, u"export.xml.templatecount rowvane.export.xml.metadatatype "
                             u"rowvane.export.xml.usetemplate rowvane.export.xhtml.templatecount"),
              "0\nXMLNone!\n?\n1");
}
