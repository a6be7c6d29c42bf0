#include "objects/shared_attributes.h"

#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"

namespace rowvane {

namespace {

constexpr Effect look = Effect::Repaint | Effect::Dependencies;
constexpr Effect textSize = look | Effect::RowHeights;

constexpr Attribute fontRows[] = {
    {.name = u"font.charset", .field = at<&RVFont::charset>(), .effects = textSize},
    {.name = u"font.face", .field = at<&RVFont::face>(), .kind = RootKind::Text, .effects = textSize},
    {.name = u"font.family", .field = at<&RVFont::family>(), .effects = textSize},
    {.name = u"font.height", .field = at<&RVFont::height>(), .effects = textSize},
    {.name = u"font.italic", .field = at<&RVFont::italic>(), .effects = textSize},
    {.name = u"font.pitch", .field = at<&RVFont::pitch>(), .effects = textSize},
    {.name = u"font.strikethrough", .field = at<&RVFont::strikethrough>(), .effects = look},
    {.name = u"font.weight", .field = at<&RVFont::weight>(), .effects = textSize},
    {.name = u"font.width", .field = at<&RVFont::width>(), .axis = Axis::Horizontal, .effects = textSize},
    {.name = u"font.underline", .field = at<&RVFont::underline>(), .effects = look},
    {.name = u"font.escapement", .field = at<&RVFont::escapement>(), .effects = look},
    {.name = u"font.orientation", .field = at<&RVFont::orientation>(), .effects = look},
};

constexpr Attribute backgroundRows[] = {
    {.name = u"background.mode", .field = at<&RVBackground::mode>(), .effects = look},
    {.name = u"background.color", .field = at<&RVBackground::color>(), .effects = look},
};

constexpr Attribute penRows[] = {
    {.name = u"pen.style", .field = at<&RVPen::style>(), .effects = look},
    {.name = u"pen.width", .field = at<&RVPen::width>(), .axis = Axis::Horizontal, .effects = look},
    {.name = u"pen.color", .field = at<&RVPen::color>(), .effects = look},
};

constexpr Attribute brushRows[] = {
    {.name = u"brush.hatch", .field = at<&RVBrush::hatch>(), .effects = look},
    {.name = u"brush.color", .field = at<&RVBrush::color>(), .effects = look},
};

// The arguments are parsed in a separate token stream, so that the position in the surrounding statement
// doesn't change.
bool readLinkArguments(RVSyntaxContext& context, void* holder, const Attribute&) {
    RVHtmlLink& link = *static_cast<RVHtmlLink*>(holder);
    auto text = readString(context);
    if (!text) return false;

    std::vector<RVHtmlLink::Argument> arguments;
    RVSyntaxContext inner(context.instance, *text, context.mode);
    while (!inner.tokens.match(TokenKind::End)) {
        if (!arguments.empty() && !inner.tokens.matchOperator(u"|")) return false;
        auto name = inner.tokens.next(TokenKind::Word);
        if (!name || !inner.tokens.matchOperator(u"=")) return false;
        std::u16string nameText(*name);
        RVAttribute value = readExpression(inner, RootKind::Any);
        if (!value) return false;
        arguments.push_back({std::move(nameText), std::move(value)});
    }
    context.placeholders.insert(context.placeholders.end(), inner.placeholders.begin(),
                                inner.placeholders.end());
    link.arguments = std::move(arguments);
    link.argumentText = std::move(*text);
    return true;
}

void forEachLinkArgument(void* holder, const std::function<void(RVAttribute&)>& visit) {
    for (RVHtmlLink::Argument& argument : static_cast<RVHtmlLink*>(holder)->arguments) visit(argument.value);
}

void writeLinkArguments(RVDescribeContext& context, void* holder, const Attribute& attribute) {
    const RVHtmlLink& link = *static_cast<RVHtmlLink*>(holder);
    if (link.argumentText.empty()) return;
    std::u16string text;
    bool isSame = true;
    for (const RVHtmlLink::Argument& argument : link.arguments) {
        const std::u16string source = writtenSource(context.instance, *argument.value);
        isSame &= source == argument.value->source;
        if (!text.empty()) text += u'|';
        text.append(argument.name).append(u"=");
        appendQuotedSyntax(text, source);
    }
    writeQuoted(context.output, attribute.name, isSame ? link.argumentText : text);
}

constexpr AttributeHooks linkArgumentHooks = {
    .read = readLinkArguments, .write = writeLinkArguments, .expressions = forEachLinkArgument};

constexpr Attribute htmlLinkRows[] = {
    {.name = u"html.link", .field = at<&RVHtmlLink::link>(), .kind = RootKind::Text},
    {.name = u"html.linkargs",
     .field = at<&RVHtmlLink::argumentText>(),
     .form = Form::String,
     .kind = RootKind::Any,
     .hooks = &linkArgumentHooks},
    {.name = u"html.linktarget", .field = at<&RVHtmlLink::target>(), .kind = RootKind::Text},
};

constexpr Attribute selfLinkRows[] = {
    {.name = u"selfLink", .field = at<&RVHtmlLink::link>(), .kind = RootKind::Text},
    {.name = u"selfLinkArgs",
     .field = at<&RVHtmlLink::argumentText>(),
     .form = Form::String,
     .kind = RootKind::Any,
     .hooks = &linkArgumentHooks},
};

constexpr Attribute htmlValueRows[] = {
    {.name = u"html.valueishtml", .field = at<&HtmlValue::isHtml>(), .kind = RootKind::Boolean},
    {.name = u"html.appendedhtml", .field = at<&HtmlValue::appended>(), .kind = RootKind::Text},
};

}  // namespace

RVAttribute rvGobDefaultFormat(RVColumnType type) {
    const char16_t* text = type == RVColumnType::Time       ? u"[time]"
                           : type == RVColumnType::DateTime ? u"[shortdate] [time]"
                                                            : u"[general]";
    auto format = std::make_shared<RVExprRoot>(RootKind::Format, text);
    format->literal = std::u16string(text);
    return format;
}

#define TABLE(function, rows, listed)                                                         \
    const AttributeTable& function() {                                                        \
        static const AttributeTable table{{std::span(rows)}, AttributeTable::Listed::listed}; \
        return table;                                                                         \
    }

TABLE(fontAttributes, fontRows, Behind)
TABLE(backgroundAttributes, backgroundRows, Behind)
TABLE(penAttributes, penRows, Behind)
TABLE(brushAttributes, brushRows, Behind)
TABLE(htmlLinkAttributes, htmlLinkRows, WithTheOthers)
TABLE(selfLinkAttributes, selfLinkRows, WithTheOthers)
TABLE(htmlValueAttributes, htmlValueRows, WithTheOthers)
#undef TABLE

}  // namespace rowvane
