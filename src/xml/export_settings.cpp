/*
 * Connects the export and import settings of a report with the lists through which a host program
 * sees them. Attribute tables drive reading, describing and writing. Templates and named numbers
 * go straight into the lists, whereas switches and the choice of a template are first kept as
 * attributes, which `changed` then splits and copies into the lists. The settings of one instance
 * share a single ExportLists object, so creating new settings resets values in it instead of
 * replacing it.
 */
#include "xml/export_settings.h"

#include "core/attributes/settings_of.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "platform/text/text.h"
#include "xml/named_number.h"

namespace rowvane {

namespace {

// A string that a host program can share.
template <typename Template, auto get, auto set>
struct SharedText {
    // Null if the string isn't set. It is then described as empty text and left out of written
    // definitions.
    static IRV_String* of(void* holder) { return (static_cast<Template*>(holder)->*get)(); }

    static bool read(RVSyntaxContext& context, void* holder, const Attribute&) {
        auto text = readString(context);
        // The temporary string holder lasts until the end of this statement, so the pointer must
        // not be used after it.
        if (text) (static_cast<Template*>(holder)->*set)(heldText(*text).Get());
        return text.has_value();
    }
    static Answer describe(RVDescribeContext& context, void* holder, const Attribute&) {
        answerText(context, of(holder) ? of(holder)->GetText() : u"");
        return Answer::Done;
    }
    static void write(RVDescribeContext& context, void* holder, const Attribute& attribute) {
        if (of(holder)) writeQuoted(context.output, attribute.name, of(holder)->GetText());
    }
    static constexpr AttributeHooks ways = {.read = read, .describe = describe, .write = write};
};
// Each pair of getter and setter gives a separate SharedText type with its own hooks, so a hook
// needs no lookup to find its string.
template <typename Template, auto get, auto set>
constexpr Attribute shared(const char16_t* name) {
    return {.name = name, .form = Form::String, .hooks = &SharedText<Template, get, set>::ways};
}

// The parameter serves just to select the overload by the type of the template. This lets
// Templates use the same code for XML and XHTML.
const AttributeTable& attributesOf(const IRV_ExportDataXMLTemplate&) {
    using Each = IRV_ExportDataXMLTemplate;
    static constexpr Attribute rows[] = {
        shared<Each, &Each::GetComment, &Each::SetComment>(u"comment"),
        shared<Each, &Each::GetEncoding, &Each::SetEncoding>(u"encoding"),
        shared<Each, &Each::GetInternalSubset, &Each::SetInternalSubset>(u"internalsubset"),
        shared<Each, &Each::GetName, &Each::SetName>(u"name"),
        shared<Each, &Each::GetPublicId, &Each::SetPublicId>(u"publicid"),
        shared<Each, &Each::GetSystemId, &Each::SetSystemId>(u"systemid"),
        shared<Each, &Each::GetXML, &Each::SetXML>(u"xml"),
        shared<Each, &Each::GetOptions, &Each::SetOptions>(u"options"),
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

const AttributeTable& attributesOf(const IRV_ExportDataXHTMLTemplate&) {
    using Each = IRV_ExportDataXHTMLTemplate;
    static constexpr Attribute rows[] = {
        shared<Each, &Each::GetComment, &Each::SetComment>(u"comment"),
        shared<Each, &Each::GetName, &Each::SetName>(u"name"),
        shared<Each, &Each::GetXHTML, &Each::SetXHTML>(u"xhtml"),
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

// Handles any number of templates: template=(name="…" xml="…")
template <typename Settings, typename Template>
struct Templates {
    static auto& of(void* holder) { return static_cast<Settings*>(holder)->list(); }

    // Handles one entry. Further entries add templates instead of replacing earlier ones. The
    // template is in the list before its attributes are read.
    static bool read(RVSyntaxContext& context, void* holder, const Attribute&) {
        auto* made = new Template;
        of(holder).append(*made);
        return context.tokens.match(TokenKind::OpenParen) &&
               readAttributes(context, attributesOf(*made), made) &&
               context.tokens.match(TokenKind::CloseParen);
    }

    static void write(RVDescribeContext& context, void* holder, const Attribute&) {
        // The space in front separates an entry from the text before it. An empty list writes
        // nothing.
        for (auto* each = of(holder).first(); each; each = each->Next()) {
            context.output += u" template=(";
            writeAttributes(context, attributesOf(*each), each);
            context.output += u')';
        }
    }

    // Describes a property of one template, such as template[2].name.
    static Answer describe(RVDescribeContext& context, void* holder, const Attribute& attribute) {
        auto* each = of(holder).first();
        if (!each) {
            answerText(context, attribute.absent);
            return Answer::Failed;
        }
        // Without a selector in brackets, the request succeeds and no text is added.
        if (!context.tokens || !context.tokens->matchOperator(u"[")) return Answer::Done;
        TokenStream& tokens = *context.tokens;
        auto digits = tokens.next(TokenKind::Integer);
        if (!digits || !tokens.matchOperator(u"]") || !tokens.match(TokenKind::Dot)) return Answer::Failed;
        // The word is checked after the loop, together with a number beyond the end. For
        // template[2] the loop takes one step; with a single template, `each` is then null and the
        // request fails.
        auto property = tokens.next(TokenKind::Word);
        // The number 0 also selects the first template.
        for (std::int32_t number = textToLong(*digits); number > 1 && each; --number) each = each->Next();
        if (!property || !each) return Answer::Failed;
        // The tables list the properties in lower case, so the requested name is converted first.
        // Any answer other than Done becomes a failure.
        Answer answer = describeAttribute(context, attributesOf(*each), each, toLower(*property));
        return answer == Answer::Done ? answer : Answer::Failed;
    }

    static Answer count(RVDescribeContext& context, void* holder, const Attribute&) {
        int number = 0;
        for (auto* each = of(holder).first(); each; each = each->Next()) ++number;
        answerNumber(context, number);
        return Answer::Done;
    }

    static constexpr AttributeHooks ways = {.read = read, .describe = describe, .write = write};
    static constexpr AttributeHooks countHooks = {.describe = count};

    // Templates can be read from a definition and described, but a Modify request can't set them.
    static constexpr Attribute all = {.name = u"template", .inModify = false, .hooks = &ways};
    // The count is derived from the list each time, so it is neither written nor accepted as
    // input.
    static constexpr Attribute number = {.name = u"templatecount",
                                         .written = Written::Never,
                                         .inStatement = false,
                                         .inModify = false,
                                         .hooks = &countHooks};
};
using XMLTemplates = Templates<RVXMLExport, CRV_ExportDataXMLTemplate>;
using XHTMLTemplates = Templates<RVXHTMLExport, CRV_ExportDataXHTMLTemplate>;

// Ignores a name that no template has. An expression is always accepted, since it can return any name.
template <typename Settings>
Answer chooseTemplate(RVSyntaxContext& context, void* holder, const Attribute&) {
    // An unknown name still answers Done and keeps the previous choice: with templates "a" and
    // "b", choosing "c" changes nothing. An empty name is stored and so replaces the choice. A tab
    // marks an expression. Without any templates, just empty names and expressions are stored.
    auto& settings = *static_cast<Settings*>(holder);
    RVAttribute chosen = readExpression(context, RootKind::Text);
    if (!chosen) return Answer::Failed;
    IRV_DataTemplate* first = settings.list().GetValue();
    const std::u16string& name = chosen->source;
    if (name.empty() || name.find(u'\t') != name.npos || (first && first->FindByName(heldText(name).Get())))
        settings.useTemplate = std::move(chosen);
    return Answer::Done;
}
template <typename Settings>
constexpr AttributeHooks chooseHooks = {.modify = chooseTemplate<Settings>};
template <typename Settings>
constexpr Attribute templateChoice() {
    return {.name = u"useTemplate",
            .field = at<&Settings::useTemplate>(),
            .kind = RootKind::Text,
            .hooks = &chooseHooks<Settings>};
}

// Statements contain true or false. A Modify request can also contain a number.
Answer modifySwitch(RVSyntaxContext& context, void* holder, const Attribute& attribute) {
    // Reads a measure although the attribute itself is Boolean, which is what lets numbers
    // through.
    RVAttribute value = readExpression(context, RootKind::Measure);
    if (!value) return Answer::Failed;
    // The field must refer to an RVAttribute, since the result of get_if is used without a check.
    // All rows made by yesNo meet this condition.
    FieldPointer field = attribute.field(holder);
    **std::get_if<RVAttribute*>(&field) = std::move(value);
    return Answer::Done;
}
constexpr AttributeHooks switchHooks = {.modify = modifySwitch};

template <auto member>
constexpr Attribute yesNo(const char16_t* name) {
    return {.name = name, .field = at<member>(), .kind = RootKind::Boolean, .hooks = &switchHooks};
}

// For values stored as integers whose names come from `choices`. They have no expression, so
// `changed` doesn't deal with them.
constexpr Attribute named(const char16_t* name, FieldAccess field, std::span<const Choice> choices) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .choices = choices,
            .written = Written::Always,
            .hooks = &namedNumberHooks};
}

// Clears the file name if the new one is invalid.
Answer modifyTraceFile(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto name = readString(context);
    static_cast<RVXMLImport*>(holder)->traceFile = name.value_or(u"");
    return name ? Answer::Done : Answer::Failed;
}
constexpr AttributeHooks traceFileHooks = {.modify = modifyTraceFile};

// Splits an attribute into its literal and its expression, which a tab separates. The lists store the literal
// as a name or number, and the expression as a string.
struct Parts {
    // Both views point into the source of the attribute, so they are valid just as long as that
    // attribute exists unchanged.
    std::u16string_view literal, expression;
    bool hasExpression = false;

    // The source "yes\tif(a, 1, 0)" gives the literal "yes" and the expression "if(a, 1, 0)".
    // Without a tab everything is literal, and a null attribute leaves both parts empty.
    explicit Parts(const RVAttribute& attribute) {
        if (!attribute) return;
        literal = attribute->source;
        const std::size_t tab = literal.find(u'\t');
        hasExpression = tab != literal.npos;
        if (!hasExpression) return;
        // Must come before the next line, which cuts off the text behind the tab.
        expression = literal.substr(tab + 1);
        literal = literal.substr(0, tab);
    }
    // Null stands for no expression. A tab with nothing behind it still gives a string, though an
    // empty one.
    RVStringPtr text() const { return hasExpression ? heldText(expression) : RVStringPtr(); }
};

// Definitions, Modify requests and host programs use yes, true or a number.
std::int32_t switchValue(const RVAttribute& attribute) {
    // The view stays valid after the temporary Parts is gone, because it refers to the text of the
    // attribute.
    const std::u16string_view literal = Parts(attribute).literal;
    // A number is passed on as it is and not reduced to 0 or 1.
    return equalCaseBlind(literal, u"yes") || equalCaseBlind(literal, u"true") ? 1 : textToLong(literal);
}

// A null name means that no template was chosen, unlike an empty name. Both values are set each
// time, so an expression from an earlier choice doesn't remain.
void showTemplate(IRV_DataTemplateList& list, const RVAttribute& useTemplate) {
    const Parts parts(useTemplate);
    list.SetName(useTemplate ? heldText(parts.literal).Get() : nullptr);
    list.SetText(parts.text().Get());
}

// The lists store these numbers. The constructors below reset to 0, which is the first choice in
// each of the three tables.
constexpr Choice metaDataTypes[] = {{u"XMLNone!", 0}, {u"XMLSchema!", 1}, {u"XMLDTD!", 2}};
constexpr Choice metaDataPlaces[] = {{u"MetaDataInternal!", 0}, {u"MetaDataExternal!", 1}};
constexpr Choice pdfMethods[] = {{u"Distill!", 0}, {u"XSLFOP!", 1}};

}  // namespace

RVExportSettings::RVExportSettings(const RVInstance& instance) {
    // Takes over the lists from settings that the instance already has, so that a host program and
    // the other settings keep using the same object. The old settings must therefore still belong
    // to the instance while new ones are created.
    if (const auto* other = settingsOf<RVExportSettings>(instance)) lists_ = other->lists_;
    if (!lists_) lists_ = ListsPtr(new ExportLists);
}

// New settings replace old ones completely.
RVXMLExport::RVXMLExport(const RVInstance& instance) : RVExportSettings(instance) {
    // The shared lists still hold the templates and numbers of the previous settings. The switches
    // need no reset here, because `changed` overwrites them.
    list().removeAll();
    list().SetMetaDataType(0);
    list().SetSaveMetaData(0);
}
RVXHTMLExport::RVXHTMLExport(const RVInstance& instance) : RVExportSettings(instance) {
    list().removeAll();
}
RVPDFExport::RVPDFExport(const RVInstance& instance) : RVExportSettings(instance) {
    // The other PDF values are set in `changed`, even if their attributes are absent.
    list().SetMethod(0);
}
// The base class is initialized first, so `lists_` is set when ImportLists receives it. Nothing is
// cleared, as the import has no attribute that defines templates.
RVXMLImport::RVXMLImport(const RVInstance& instance)
    : RVExportSettings(instance), own_(new ImportLists(lists_)) {}

// Must run after the attributes change, or the lists keep the old values. A missing `headGroups`
// counts as 1, whereas a missing `includeWhitespace` is converted from empty text. Setting the
// text to null removes an earlier expression.
void RVXMLExport::changed() {
    showTemplate(list(), useTemplate);
    list().SetHeadGroupsValue(headGroups ? switchValue(headGroups) : 1);
    list().SetHeadGroupsText(Parts(headGroups).text().Get());
    list().SetIncludeWhitespaceValue(switchValue(includeWhitespace));
    list().SetIncludeWhitespaceText(Parts(includeWhitespace).text().Get());
}
void RVXMLImport::changed() {
    showTemplate(list(), useTemplate);
}
// Each switch is stored twice, as a number from the literal and as the text of its expression, or
// null if it has none.
void RVPDFExport::changed() {
    list().SetDistillValue(switchValue(distillCustomPostScript));
    list().SetDistillText(Parts(distillCustomPostScript).text().Get());
    list().SetXslfopValue(switchValue(xslFopPrint));
    list().SetXslfopText(Parts(xslFopPrint).text().Get());
}
void RVXHTMLExport::changed() {
    showTemplate(list(), useTemplate);
}

const AttributeTable& RVXMLExport::attributes() const {
    using Export = RVXMLExport;
    // Returns a reference into the shared list, so that reading the attribute changes the list
    // directly and `changed` has nothing to copy. The same applies to `saveMetaData`.
    static constexpr auto metaDataType = [](Export & each) -> auto& {
        return each.list().MetaDataType();
    };
    static constexpr auto saveMetaData = [](Export & each) -> auto& {
        return each.list().SaveMetaData();
    };
    static constexpr Attribute rows[] = {
        templateChoice<Export>(),
        yesNo<&Export::headGroups>(u"headGroups"),
        yesNo<&Export::includeWhitespace>(u"includewhitespace"),
        named(u"metadatatype", at<Export, metaDataType>(), metaDataTypes),
        named(u"savemetadata", at<Export, saveMetaData>(), metaDataPlaces),
        XMLTemplates::all,
        XMLTemplates::number,
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

// The trace attributes are fields of the settings object itself, and `changed` doesn't copy them
// to the lists. Templates can be chosen here but not defined.
const AttributeTable& RVXMLImport::attributes() const {
    static constexpr Attribute rows[] = {
        templateChoice<RVXMLImport>(),
        {.name = u"trace", .field = at<&RVXMLImport::trace>(), .form = Form::YesNo},
        {.name = u"tracefile",
         .field = at<&RVXMLImport::traceFile>(),
         .form = Form::String,
         .absent = u"",
         .hooks = &traceFileHooks},
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

const AttributeTable& RVPDFExport::attributes() const {
    // Gives the table direct access to the number in the list, as for the metadata of the XML
    // export.
    static constexpr auto method = [](RVPDFExport & each) -> auto& {
        return each.list().Method();
    };
    static constexpr Attribute rows[] = {
        named(u"method", at<RVPDFExport, method>(), pdfMethods),
        yesNo<&RVPDFExport::distillCustomPostScript>(u"distill.customPostScript"),
        yesNo<&RVPDFExport::xslFopPrint>(u"xslfop.print"),
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

// Has the same template attributes as the XML export, but no switches or metadata.
const AttributeTable& RVXHTMLExport::attributes() const {
    static constexpr Attribute rows[] = {
        templateChoice<RVXHTMLExport>(),
        XHTMLTemplates::all,
        XHTMLTemplates::number,
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
