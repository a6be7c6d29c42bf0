#include "core/rich_text.h"

#include "core/attributes/attribute_table.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"

namespace rowvane {

namespace {

using Settings = RVRichTextSettings;

constexpr Attribute color(const char16_t* name, FieldAccess field) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .fallback = static_cast<std::int32_t>(windowColor),
            .written = Written::Always,
            .effects = Effect::Relayout};
}

constexpr Attribute option(const char16_t* name, FieldAccess field, bool fallback = false,
                           Written written = Written::WhenSet) {
    return {.name = name,
            .field = field,
            .form = Form::YesNo,
            .fallback = fallback,
            .written = written,
            .effects = Effect::Relayout};
}

// The file is only read when the document is created, so a later change has no effect.
Answer modifyInitialFile(RVSyntaxContext& context, void*, const Attribute&) {
    return readString(context) ? Answer::Done : Answer::Failed;
}
constexpr AttributeHooks initialFileHooks = {.modify = modifyInitialFile};

constexpr Attribute rows[] = {
    color(u"richtext.inputfieldbackcolor", at<&Settings::inputFieldBackColor>()),
    color(u"richtext.backcolor", at<&Settings::backColor>()),
    {.name = u"richtext.headerfooter",
     .field = at<&Settings::headerFooter>(),
     .form = Form::YesNo,
     .fallback = 1,
     .inModify = false},
    option(u"richtext.popmenu", at<&Settings::popMenu>(), true),
    option(u"richtext.wordwrap", at<&Settings::wordWrap>(), true),
    option(u"richtext.inputfieldnamesvisible", at<&Settings::inputFieldNamesVisible>()),
    option(u"richtext.inputfieldsvisible", at<&Settings::inputFieldsVisible>()),
    option(u"richtext.pictureframe", at<&Settings::pictureFrame>()),
    option(u"richtext.tabsvisible", at<&Settings::tabsVisible>()),
    option(u"richtext.returnsvisible", at<&Settings::returnsVisible>()),
    option(u"richtext.spacesvisible", at<&Settings::spacesVisible>()),
    option(u"richtext.tabbar", at<&Settings::tabBar>()),
    option(u"richtext.rulerbar", at<&Settings::rulerBar>()),
    option(u"richtext.toolbar", at<&Settings::toolBar>()),
    option(u"richtext.displayonly", at<&Settings::displayOnly>()),
    option(u"richtext.readonly", at<&Settings::displayOnly>(), false, Written::Never),
    option(u"richtext.statusbar", at<&Settings::statusBar>()),
    option(u"richtext.controlcharsvisible", at<&Settings::controlCharsVisible>()),
    {.name = u"richtext.initialfile",
     .field = at<&Settings::initialFile>(),
     .form = Form::String,
     .inDescribe = false,
     .hooks = &initialFileHooks},
};

std::u16string fullName(std::u16string_view property) {
    return std::u16string(u"richtext.").append(property);
}

}  // namespace

const AttributeTable& RVRichTextSettings::attributes() const {
    static const AttributeTable table{std::span(rows)};
    return table;
}

Answer RVRichTextSettings::describe(RVDescribeContext& context, std::u16string_view property) {
    if (context.instance.style != RVPresentationStyle::RichText) return Answer::Failed;
    return RVSettings::describe(context, fullName(property));
}

// In reports of other styles, changes succeed but have no effect.
Answer RVRichTextSettings::modify(RVSyntaxContext& context, std::u16string_view property) {
    if (context.instance.style == RVPresentationStyle::RichText)
        return RVSettings::modify(context, fullName(property));
    RVRichTextSettings nowhere;
    return nowhere.RVSettings::modify(context, fullName(property));
}

void RVRichTextSettings::writeSyntax(RVDescribeContext& context) {
    std::u16string& out = context.output;
    for (auto [band, text] :
         {std::pair{u" detail(", &detail}, {u" header(", &header}, {u" footer(", &footer}}) {
        out += band;
        writeQuoted(out, u"text", *text);
        out.back() = u')';
        out += u"\r\n";
    }
}

std::u16string* RVRichTextSettings::text(RVBandKind band) {
    switch (band) {
        case RVBandKind::Detail:
            return &detail;
        case RVBandKind::Header:
            return &header;
        case RVBandKind::Footer:
            return &footer;
        default:
            return nullptr;
    }
}

RVRichTextSettings& richTextOf(RVInstance& instance) {
    return static_cast<RVRichTextSettings&>(*reportPart(instance, u"richtext"));
}

}  // namespace rowvane
