#include "core/band.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "core/rich_text.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

std::u16string* documentText(RVInstance& instance, void* band) {
    return instance.style == RVPresentationStyle::RichText
               ? richTextOf(instance).text(static_cast<RVBand*>(band)->kind())
               : nullptr;
}

// In the rich-text style, the bands contain text of the document.
bool readText(RVSyntaxContext& context, void* holder, const Attribute&) {
    std::u16string* text = documentText(context.instance, holder);
    auto value = text ? readString(context) : std::nullopt;
    if (value) *text = std::move(*value);
    return value.has_value();
}

Answer describeText(RVDescribeContext& context, void* holder, const Attribute&) {
    const std::u16string* text = documentText(context.instance, holder);
    std::u16string escaped;
    if (text) appendEscapedSyntax(escaped, *text);
    answerText(context, escaped);
    return Answer::Done;
}

constexpr AttributeHooks textHooks = {.read = readText, .describe = describeText};

constexpr Attribute bandRows[] = {
    {.name = u"height",
     .field = at<&RVBand::height>(),
     .form = Form::Integer,
     .keepsOnBadNumber = true,
     .written = Written::Always,
     .effects = Effect::Relayout},
    {.name = u"color", .field = at<&RVBand::color>(), .effects = Effect::Repaint},
    {.name = u"pointer",
     .field = at<&RVBand::pointer>(),
     .kind = RootKind::Pointer,
     .effects = Effect::Pointer},
    {.name = u"height.autosize",
     .field = at<&RVBand::heightAutosize>(),
     .form = Form::YesNo,
     .effects = Effect::Relayout},
    {.name = u"text", .written = Written::Never, .effects = Effect::Relayout, .hooks = &textHooks},
};

constexpr std::span allRows(bandRows);

// Returns the attributes that can be read and changed while the control is running.
const AttributeTable& bandAttributes(RVBandKind kind) {
    static const AttributeTable all{allRows}, summary{allRows.first(4)};
    return kind == RVBandKind::Summary ? summary : all;
}

std::u16string numbered(std::u16string_view before, int number, std::u16string_view after = {}) {
    std::u16string text(before);
    writeNumber(text, number);
    return text.append(after);
}

}  // namespace

// In the rich-text style, most bands only have a text.
const AttributeTable& statementAttributes(RVPresentationStyle style, RVBandKind kind) {
    static const AttributeTable strip{allRows.first(4)}, document{allRows.first(1), allRows.last(1)},
        documentSummary{allRows.first(3)};
    if (style != RVPresentationStyle::RichText) return strip;
    return kind == RVBandKind::Summary ? documentSummary : document;
}

RVBand::RVBand(RVBandKind kind) : kind_(kind) {}

std::u16string RVBand::reference(const RVInstance& instance) const {
    switch (kind_) {
        case RVBandKind::Background:
            return u"background";
        case RVBandKind::Detail:
            return u"detail";
        case RVBandKind::Footer:
            return u"footer";
        case RVBandKind::Foreground:
            return u"foreground";
        case RVBandKind::GroupHeader:
            return numbered(u"header.", groupLevel + 1);
        case RVBandKind::GroupTrailer:
            return numbered(u"trailer.", groupLevel + 1);
        case RVBandKind::Header:
            return instance.headers.size() > 1 ? numbered(u"header[", headerIndex + 1, u"]") : u"header";
        case RVBandKind::Summary:
            return u"summary";
    }
    return u"?";
}

Answer RVBand::describe(RVDescribeContext& context, std::u16string_view property) {
    if (property == u"attributes") {
        answerText(context, bandAttributes(kind_).listedNames());
        return Answer::Done;
    }
    return describeAttribute(context, bandAttributes(kind_), this, property);
}

Answer RVBand::modify(RVSyntaxContext& context, std::u16string_view property) {
    std::int32_t before = height;
    Answer answer = modifyAttribute(context, bandAttributes(kind_), this, property);
    if (height < 0) height = before;
    if (pointer) context.instance.hasPointers = true;
    return answer;
}

void RVBand::writeSyntax(RVDescribeContext& context) {
    context.output += reference(context.instance);
    context.output += u'(';
    writeAttributes(context, bandAttributes(kind_), this);
    context.output += u")\r\n";
}

RVGob* RVBand::append(std::shared_ptr<RVGob> gob) {
    gob->band = this;
    return objects_.forChange().emplace_back(std::move(gob)).get();
}

RVGob* RVBand::insertFirst(std::shared_ptr<RVGob> gob) {
    gob->band = this;
    Objects::List& objects = objects_.forChange();
    return objects.insert(objects.begin(), std::move(gob))->get();
}

// The object keeps its pointer to the band, because active code may still be working with it.
std::shared_ptr<RVGob> RVBand::take(RVGob& gob) {
    Objects::List& objects = objects_.forChange();
    const auto found = std::ranges::find(objects, &gob, &std::shared_ptr<RVGob>::get);
    if (found == objects.end()) return nullptr;
    std::shared_ptr<RVGob> taken = std::move(*found);
    objects.erase(found);
    return taken;
}

void RVBand::clear() {
    while (!objects_.empty()) objects_.list_->pop_back();
}

RVBand* readBandReference(RVSyntaxContext& context) {
    auto name = readWord(context);
    if (!name) return nullptr;
    if (!context.tokens.matchOperator(u"[")) {
        context.tokens.next(TokenKind::Operator);  // older definitions can contain a comma here
        return findBand(context.instance, *name);
    }
    auto number = context.tokens.next(TokenKind::Integer);
    bool closed = number && context.tokens.matchOperator(u"]");
    return closed && *name == u"header" ? context.instance.header(textToLong(*number)) : nullptr;
}

RVBand* findBand(RVInstance& instance, std::u16string_view name) {
    constexpr std::u16string_view numberedHeader = u"header[";
    if (name.starts_with(numberedHeader))
        return instance.header(textToLong(name.substr(numberedHeader.size())));

    auto madeOnce = [](std::unique_ptr<RVBand>& band, RVBandKind kind) {
        if (!band) band = std::make_unique<RVBand>(kind);
        return band.get();
    };
    if (name == u"detail") return instance.detail.get();
    if (name == u"header") return instance.headers.front().get();
    if (name == u"footer") return instance.footer.get();
    if (name == u"summary") return instance.summary.get();
    if (name == u"background") return madeOnce(instance.background, RVBandKind::Background);
    if (name == u"foreground") return madeOnce(instance.foreground, RVBandKind::Foreground);

    std::size_t dot = name.find(u'.');
    if (dot == name.npos) return nullptr;
    int level = textToLong(name.substr(dot + 1));
    auto group = std::find_if(instance.groups.begin(), instance.groups.end(),
                              [&](const auto& candidate) { return candidate->level == level - 1; });
    if (group == instance.groups.end()) return nullptr;
    if (name.starts_with(u"header.")) return (*group)->header.get();
    return name.starts_with(u"trailer.") ? (*group)->trailer.get() : nullptr;
}

bool readBand(RVSyntaxContext& context, RVBandKind kind, int headerNumber) {
    RVInstance& instance = context.instance;
    auto read = [&](RVBand& band) {
        bool done = readAttributes(context, statementAttributes(instance.style, band.kind()), &band);
        if (band.pointer) instance.hasPointers = true;
        return done;
    };
    switch (kind) {
        case RVBandKind::Detail:
            return read(*instance.detail);
        case RVBandKind::Footer:
            return read(*instance.footer);
        case RVBandKind::Summary:
            return read(*instance.summary);
        default:
            break;
    }
    if (headerNumber <= 1) return read(*instance.headers.front());

    auto band = std::make_unique<RVBand>(RVBandKind::Header);
    band->headerIndex = headerNumber - 1;
    if (!read(*band)) return false;
    auto place = std::find_if(instance.headers.begin(), instance.headers.end(),
                              [&](const auto& header) { return header->headerIndex >= band->headerIndex; });
    instance.headers.insert(place, std::move(band));
    return true;
}

}  // namespace rowvane
