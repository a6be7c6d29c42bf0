#include "xml/export_settings.h"

#include <algorithm>

#include "core/describe_write.h"
#include "core/instance.h"
#include "core/syntax_read.h"
#include "platform/text.h"
#include "xml/named_number.h"

namespace rowvane {

namespace {

template <auto member>
constexpr Attribute text(const char16_t* name) {
    return {.name = name, .field = at<member>(), .form = Form::String, .absent = u""};
}

const AttributeTable& attributesOf(const CRV_ExportDataXMLTemplate&) {
    using Template = CRV_ExportDataXMLTemplate;
    static constexpr Attribute rows[] = {
        text<&Template::comment>(u"comment"),
        text<&Template::encoding>(u"encoding"),
        text<&Template::internalSubset>(u"internalsubset"),
        text<&Template::name>(u"name"),
        text<&Template::publicId>(u"publicid"),
        text<&Template::systemId>(u"systemid"),
        text<&Template::xml>(u"xml"),
        text<&Template::options>(u"options"),
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

const AttributeTable& attributesOf(const CRV_ExportDataXHTMLTemplate&) {
    using Template = CRV_ExportDataXHTMLTemplate;
    static constexpr Attribute rows[] = {text<&Template::comment>(u"comment"), text<&Template::name>(u"name"),
                                         text<&Template::xhtml>(u"xhtml")};
    static const AttributeTable table{std::span(rows)};
    return table;
}

// template=(name="…" xml="…"), any number of them
template <typename Settings>
struct Templates {
    static auto& of(void* holder) { return static_cast<Settings*>(holder)->templates; }

    static bool read(RVSyntaxContext& context, void* holder, const Attribute&) {
        auto& made = of(holder).emplace_back();
        return context.tokens.match(TokenKind::OpenParen) &&
               readAttributes(context, attributesOf(made), &made) &&
               context.tokens.match(TokenKind::CloseParen);
    }

    static void write(RVDescribeContext& context, void* holder, const Attribute&) {
        for (auto& each : of(holder)) {
            context.output += u" template=(";
            writeAttributes(context, attributesOf(each), &each);
            context.output += u')';
        }
    }

    // template[2].name
    static Answer describe(RVDescribeContext& context, void* holder, const Attribute& attribute) {
        auto& all = of(holder);
        if (all.empty()) {
            answerText(context, attribute.absent);
            return Answer::Failed;
        }
        if (!context.tokens || !context.tokens->matchOperator(u"[")) return Answer::Done;
        TokenStream& tokens = *context.tokens;
        auto digits = tokens.next(TokenKind::Integer);
        std::int32_t number = digits ? textToLong(*digits) : 0;
        if (!digits || !tokens.matchOperator(u"]") || !tokens.match(TokenKind::Dot)) return Answer::Failed;
        auto property = tokens.next(TokenKind::Word);
        std::size_t index = static_cast<std::size_t>(std::max(number, 1)) - 1;  // 0 is the first as well
        if (!property || index >= all.size()) return Answer::Failed;
        Answer answer = describeAttribute(context, attributesOf(all[index]), &all[index], toLower(*property));
        return answer == Answer::Done ? answer : Answer::Failed;
    }

    static Answer count(RVDescribeContext& context, void* holder, const Attribute&) {
        answerNumber(context, static_cast<std::int64_t>(of(holder).size()));
        return Answer::Done;
    }

    // A name that no template has is passed over; an expression may give any.
    static Answer choose(RVSyntaxContext& context, void* holder, const Attribute& attribute) {
        RVAttribute chosen = readExpression(context, RootKind::Text);
        if (!chosen) return Answer::Failed;
        bool isKnown = chosen->source.empty() || chosen->source.find(u'\t') != std::u16string::npos;
        for (auto& settings : context.instance.settings)
            if (auto* owner = dynamic_cast<Settings*>(settings.get()))
                for (const auto& each : owner->templates) isKnown |= each.name == chosen->source;
        FieldPointer field = attribute.field(holder);
        if (isKnown) **std::get_if<RVAttribute*>(&field) = std::move(chosen);
        return Answer::Done;
    }

    static constexpr AttributeWays ways = {.read = read, .describe = describe, .write = write};
    static constexpr AttributeWays countWays = {.describe = count};
    static constexpr AttributeWays useWays = {.modify = choose};

    static constexpr Attribute all = {.name = u"template", .inModify = false, .ways = &ways};
    static constexpr Attribute number = {.name = u"templatecount",
                                         .written = Written::Never,
                                         .inStatement = false,
                                         .inModify = false,
                                         .ways = &countWays};
};

template <typename Settings, auto member>
constexpr Attribute templateChoice() {
    return {.name = u"useTemplate",
            .field = at<member>(),
            .kind = RootKind::Text,
            .ways = &Templates<Settings>::useWays};
}

template <auto member>
constexpr Attribute yesNo(const char16_t* name) {
    return {.name = name, .field = at<member>(), .kind = RootKind::Boolean};
}

template <auto member>
constexpr Attribute named(const char16_t* name, std::span<const Choice> choices) {
    return {.name = name,
            .field = at<member>(),
            .form = Form::Integer,
            .choices = choices,
            .written = Written::Always,
            .ways = &namedNumberWays};
}

constexpr Choice metaDataTypes[] = {{u"XMLNone!", 0}, {u"XMLSchema!", 1}, {u"XMLDTD!", 2}};
constexpr Choice metaDataPlaces[] = {{u"MetaDataInternal!", 0}, {u"MetaDataExternal!", 1}};
constexpr Choice pdfMethods[] = {{u"Distill!", 0}, {u"XSLFOP!", 1}};

}  // namespace

const AttributeTable& RVXMLExport::attributes() const {
    static constexpr Attribute rows[] = {
        templateChoice<RVXMLExport, &RVXMLExport::useTemplate>(),
        yesNo<&RVXMLExport::headGroups>(u"headGroups"),
        yesNo<&RVXMLExport::includeWhitespace>(u"includewhitespace"),
        named<&RVXMLExport::metaDataType>(u"metadatatype", metaDataTypes),
        named<&RVXMLExport::saveMetaData>(u"savemetadata", metaDataPlaces),
        Templates<RVXMLExport>::all,
        Templates<RVXMLExport>::number,
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

const AttributeTable& RVXMLImport::attributes() const {
    static constexpr Attribute rows[] = {
        templateChoice<RVXMLExport, &RVXMLImport::useTemplate>(),
        {.name = u"trace", .field = at<&RVXMLImport::trace>(), .form = Form::YesNo},
        text<&RVXMLImport::traceFile>(u"tracefile"),
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

const AttributeTable& RVPDFExport::attributes() const {
    static constexpr Attribute rows[] = {
        named<&RVPDFExport::method>(u"method", pdfMethods),
        yesNo<&RVPDFExport::distillCustomPostScript>(u"distill.customPostScript"),
        yesNo<&RVPDFExport::xslFopPrint>(u"xslfop.print"),
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

const AttributeTable& RVXHTMLExport::attributes() const {
    static constexpr Attribute rows[] = {
        templateChoice<RVXHTMLExport, &RVXHTMLExport::useTemplate>(),
        Templates<RVXHTMLExport>::all,
        Templates<RVXHTMLExport>::number,
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

std::unique_ptr<RVSettings> makeExportSettings(std::u16string_view keyword) {
    if (keyword == u"export.xml") return std::make_unique<RVXMLExport>();
    if (keyword == u"import.xml") return std::make_unique<RVXMLImport>();
    if (keyword == u"export.pdf") return std::make_unique<RVPDFExport>();
    if (keyword == u"export.xhtml") return std::make_unique<RVXHTMLExport>();
    return nullptr;
}

}  // namespace rowvane
