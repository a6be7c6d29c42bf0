#include "syntaxgen/style_description.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/attributes/units.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr std::int32_t mostCopies = 1000;  // of all columns, in one detail band
constexpr std::int32_t mostHeaders = 100;
constexpr std::int32_t plainBackground = 536870912, seeThrough = 1073741824;

// --- Fonts, as statements give them

struct FontWords {
    std::int32_t height = 0, width = 0, weight = 0, italic = 0, underline = 0, strikeOut = 0;
    std::int32_t charSet = 0, pitch = 0, family = 0;
    std::u16string face;

    bool operator==(const FontWords&) const = default;
};

// Heights below 0 are points, others are lengths. What isn't said stays as it is without any statement.
Font fontOf(const RVInstance& scale, const FontWords& words) {
    Font font = GeneratedLook().font;
    if (words.height != 0)
        font.height = words.height < 0 ? -mulDiv(-words.height, scale.screen.dpiY, 72)
                                       : rvUnitsToPixelsY(scale, words.height);
    if (words.weight != 0) font.weight = words.weight;
    font.width = words.width;
    font.italic = words.italic != 0;
    font.underline = words.underline != 0;
    font.strikeOut = words.strikeOut != 0;
    font.charSet = static_cast<std::uint8_t>(words.charSet);
    if (words.pitch != 0 || words.family != 0)
        font.pitchAndFamily = static_cast<std::uint8_t>((words.pitch & 3) | (words.family & 15) << 4);
    if (!words.face.empty()) font.face = words.face;
    return font;
}

// --- Statements

constexpr std::int32_t mostLength = 500'000;  // of a thousand columns the sum is still a number
constexpr Attribute number(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::Integer, .least = -mostLength, .most = mostLength};
}
constexpr Attribute color(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::Integer};
}
constexpr Attribute yesNo(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::YesNo};
}
constexpr Attribute string(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::String};
}

struct TypeWord {
    std::u16string_view word;
    Layout layout;
    RVPresentationStyle processing;
    bool isQuery = false;
};
using Style = RVPresentationStyle;
constexpr TypeWord types[] = {
    {u"tabular", Layout::Tabular, Style::Tabular},
    {u"grid", Layout::Tabular, Style::Grid},
    {u"spreadsheet", Layout::Tabular, Style::Grid},
    {u"query", Layout::Tabular, Style::Grid, true},
    {u"richtext", Layout::RichText, Style::RichText},
    {u"form", Layout::Form, Style::Tabular},
    {u"graph", Layout::Graph, Style::Graph},
    {u"ole", Layout::Ole, Style::Ole},
    {u"group", Layout::Group, Style::Tabular},
    {u"label", Layout::Label, Style::Label},
    {u"crosstab", Layout::Crosstab, Style::Crosstab},
    {u"nested", Layout::Nested, Style::Composite},
    {u"tree", Layout::Group, Style::Tree},
    {u"gridtree", Layout::Group, Style::GridTree},
};

bool readType(RVSyntaxContext& context, void* holder, const Attribute&) {
    const auto word = readWord(context);
    const auto type = std::ranges::find(types, word.value_or(u""), &TypeWord::word);
    if (type == std::end(types)) return false;
    StyleDescription& style = *static_cast<StyleDescription*>(holder);
    style.layout = type->layout;
    style.processing = type->processing;
    style.isQuery = type->isQuery;
    return true;
}
constexpr AttributeWays typeWays = {.read = readType};

const AttributeTable& styleKeywords() {
    using S = StyleDescription;
    static constexpr Attribute rows[] = {
        {.name = u"type", .ways = &typeWays},
        yesNo(u"report", at<&S::isReport>()),
        yesNo(u"table_qualify_names", at<&S::namesTables>()),
        number(u"left_margin", at<&S::leftMargin>()),
        number(u"horizontal_spread", at<&S::horizontalSpread>()),
        number(u"vertical_spread", at<&S::verticalSpread>()),
        number(u"vertical_size", at<&S::verticalSize>()),
        number(u"header_top_margin", at<&S::headerTop>()),
        number(u"header_bottom_margin", at<&S::headerBottom>()),
        number(u"detail_top_margin", at<&S::detailTop>()),
        number(u"detail_bottom_margin", at<&S::detailBottom>()),
        {.name = u"headers",
         .field = at<&S::headers>(),
         .form = Form::Integer,
         .least = 0,
         .most = mostHeaders},
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

// An unknown one changes nothing.
bool readShape(RVSyntaxContext& context, void* holder, const Attribute&) {
    static constexpr Choice shapes[] = {
        {u"rectangle", 5}, {u"oval", 3}, {u"ellipse", 3}, {u"roundrectangle", 6}};
    const auto word = readWord(context);
    const auto shape = std::ranges::find(shapes, word.value_or(u""), &Choice::word);
    if (shape != std::end(shapes)) static_cast<StyleDescription*>(holder)->label.shape = shape->value;
    return word.has_value();
}
constexpr AttributeWays shapeWays = {.read = readShape};

const AttributeTable& reportKeywords() {
    using S = StyleDescription;
    using L = S::Label;
    static constexpr Attribute rows[] = {
        color(u"color", at<&S::color>()),
        {.name = u"units", .field = at<&S::units>(), .form = Form::Integer, .least = 0, .most = 3},
        number(u"timer_interval", at<&S::timerInterval>()),
        {.name = u"processing", .field = at<&S::processing>(), .form = Form::Integer, .least = 0, .most = 9},
        {.name = u"rows_per_detail",
         .field = at<&S::rowsPerDetail>(),
         .form = Form::Integer,
         .least = 1,
         .most = mostCopies},
        number(u"row.resize", at<&S::rowResize>()),
        yesNo(u"crosstab.dynamic", at<&S::crosstabFollowsRows>()),
        string(u"message.title", at<&S::messageTitle>()),
        number(u"print.margin.left", at<&S::marginLeft>()),
        number(u"print.margin.right", at<&S::marginRight>()),
        number(u"print.margin.top", at<&S::marginTop>()),
        number(u"print.margin.bottom", at<&S::marginBottom>()),
        yesNo(u"print.preview.buttons", at<&S::previewButtons>()),
        string(u"label.name", at<&S::label, &L::name>()),
        number(u"label.width", at<&S::label, &L::width>()),
        number(u"label.height", at<&S::label, &L::height>()),
        number(u"label.columns", at<&S::label, &L::columns>()),
        number(u"label.columns.spacing", at<&S::label, &L::columnSpacing>()),
        number(u"label.rows", at<&S::label, &L::rows>()),
        number(u"label.rows.spacing", at<&S::label, &L::rowSpacing>()),
        number(u"label.ellipse_height", at<&S::label, &L::ellipseHeight>()),
        number(u"label.ellipse_width", at<&S::label, &L::ellipseWidth>()),
        {.name = u"label.shape", .ways = &shapeWays},
        yesNo(u"label.topdown", at<&S::label, &L::topDown>()),
        yesNo(u"label.sheet", at<&S::label, &L::sheet>()),
    };
    static const AttributeTable table{
        std::span(rows), AttributeTable::Part{RVRichTextSettings().attributes(), memberPart<&S::richText>()}};
    return table;
}

const AttributeTable& htmlTableKeywords() {
    using H = StyleDescription::HtmlTable;
    static constexpr Attribute rows[] = {
        number(u"border", at<&H::border>()),
        number(u"cellpadding", at<&H::cellPadding>()),
        number(u"cellspacing", at<&H::cellSpacing>()),
        yesNo(u"generatecss", at<&H::generateCss>()),
        yesNo(u"nowrap", at<&H::noWrap>()),
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

// Without a text behind it the list is empty.
bool readList(RVSyntaxContext& context, void* holder, const Attribute& attribute) {
    *std::get<std::u16string*>(attribute.field(holder)) = readString(context).value_or(u"");
    return true;
}
constexpr AttributeWays listWays = {.read = readList};

// computations="sum" "count"
bool readComputations(RVSyntaxContext& context, void* holder, const Attribute&) {
    std::vector<std::u16string>& functions = static_cast<StyleDescription::Crosstab*>(holder)->computations;
    functions.clear();
    while (auto function = readString(context))
        if (!function->empty()) functions.push_back(toLower(*function));
    return true;
}
constexpr AttributeWays computationsWays = {.read = readComputations};

const AttributeTable& crosstabKeywords() {
    using C = StyleDescription::Crosstab;
    constexpr auto list = [](const char16_t* name, FieldAccess field) {
        return Attribute{.name = name, .field = field, .ways = &listWays};
    };
    static constexpr Attribute rows[] = {
        list(u"columns", at<&C::columns>()),
        list(u"rows", at<&C::rows>()),
        list(u"values", at<&C::values>()),
        list(u"sourcenames", at<&C::sourceNames>()),
        yesNo(u"crosstabonly", at<&C::only>()),
        number(u"numrows", at<&C::rowCount>()),
        number(u"numcolumns", at<&C::columnCount>()),
        number(u"numvalues", at<&C::valueCount>()),
        {.name = u"computations", .ways = &computationsWays},
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

struct LookStatement {
    GeneratedLook& look;
    FontWords font;
};
template <auto member>
auto& ofLook(LookStatement& statement) {
    return statement.look.*member;
}
template <auto member>
constexpr FieldAccess look() {
    return at<LookStatement, ofLook<member>>();
}

const AttributeTable& lookKeywords() {
    using S = LookStatement;
    using L = GeneratedLook;
    static constexpr Attribute rows[] = {
        number(u"font.height", at<&S::font, &FontWords::height>()),
        number(u"font.width", at<&S::font, &FontWords::width>()),
        number(u"font.weight", at<&S::font, &FontWords::weight>()),
        number(u"font.italic", at<&S::font, &FontWords::italic>()),
        number(u"font.underline", at<&S::font, &FontWords::underline>()),
        number(u"font.strikethrough", at<&S::font, &FontWords::strikeOut>()),
        number(u"font.charset", at<&S::font, &FontWords::charSet>()),
        number(u"font.pitch", at<&S::font, &FontWords::pitch>()),
        number(u"font.family", at<&S::font, &FontWords::family>()),
        string(u"font.face", at<&S::font, &FontWords::face>()),
        color(u"color", look<&L::color>()),
        color(u"background.color", look<&L::backgroundColor>()),
        number(u"background.mode", look<&L::backgroundMode>()),
        number(u"border", look<&L::border>()),
        number(u"alignment", look<&L::alignment>()),
        yesNo(u"edit.autoselect", look<&L::autoSelect>()),
        yesNo(u"edit.autohscroll", look<&L::autoHScroll>()),
        yesNo(u"edit.autovscroll", look<&L::autoVScroll>()),
        yesNo(u"edit.focusrectangle", look<&L::focusRectangle>()),
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

// group(2 1 newpage)
bool readGroup(RVSyntaxContext& context, StyleDescription& style) {
    while (context.tokens.peek() != TokenKind::CloseParen) {
        if (auto column = readInteger(context))
            style.groupColumns.push_back(*column);
        else if (context.tokens.matchWord(u"newpage"))
            style.newPage = true;
        else if (context.tokens.matchWord(u"resetpagecount"))
            style.resetPageCount = true;
        else
            return false;
    }
    return true;
}

struct Fonts {
    FontWords column, text;
};

bool readLook(RVSyntaxContext& context, GeneratedLook& look, FontWords& font) {
    LookStatement statement{look, {}};
    const bool read = readAttributes(context, lookKeywords(), &statement);
    if (statement.font != FontWords()) font = std::move(statement.font);
    return read;
}

bool readStatement(RVSyntaxContext& context, std::u16string_view keyword, StyleDescription& style,
                   Fonts& fonts) {
    if (keyword == u"style") return readAttributes(context, styleKeywords(), &style);
    if (keyword == u"rowvane") return readAttributes(context, reportKeywords(), &style);
    if (keyword == u"htmltable") return readAttributes(context, htmlTableKeywords(), &style.htmlTable);
    if (keyword == u"crosstab") return readAttributes(context, crosstabKeywords(), &style.crosstab);
    if (keyword == u"column") return readLook(context, style.column, fonts.column);
    if (keyword == u"text") return readLook(context, style.text, fonts.text);
    if (keyword == u"group") return readGroup(context, style);
    if (keyword != u"title") return false;
    auto title = readString(context);
    if (title) style.title = std::move(*title);
    return title.has_value();
}

// --- What follows from the layout where nothing is said

void fillIn(std::int32_t& value, std::int32_t usual) {
    if (value == notGiven) value = usual;
}

void completeLooks(StyleDescription& style) {
    const bool onPaper = style.layout == Layout::Form || style.layout == Layout::Label;
    for (GeneratedLook* look : {&style.column, &style.text}) {
        fillIn(look->backgroundMode, onPaper ? 0 : 1);
        fillIn(look->backgroundColor, onPaper ? seeThrough : plainBackground);
        fillIn(look->alignment, onPaper ? 1 : 2);
        fillIn(look->autoHScroll, !style.isReport);
        fillIn(look->focusRectangle, style.layout == Layout::Tabular);
    }
    fillIn(style.column.border, style.layout == Layout::Form ? 1 : 0);
    fillIn(style.text.border, 0);
}

void completeSpacing(StyleDescription& style, const RVInstance& scale) {
    const bool isPlainTable = style.layout == Layout::Tabular && style.processing == Style::Tabular;
    const bool isGroup = style.layout == Layout::Group && style.processing != Style::GridTree;
    const bool hasBorders = style.column.border != 0 || style.text.border != 0;
    int across = 1, down = 1;  // pixels
    if (style.layout == Layout::Tabular && style.processing == Style::Grid) {
        across = 3;
        down = 2;
    } else if (isGroup || (isPlainTable && hasBorders)) {
        across = down = 4;
    } else if (style.layout == Layout::Form) {
        across = 8;
    }
    const int spread = style.layout == Layout::Label ? 6 : across;
    fillIn(style.horizontalSpread, rvPixelsToUnitsX(scale, spread));
    fillIn(style.leftMargin, rvPixelsToUnitsX(scale, across));
    fillIn(style.verticalSpread, rvPixelsToUnitsY(scale, 15));
    for (std::int32_t* margin :
         {&style.headerTop, &style.headerBottom, &style.detailTop, &style.detailBottom})
        fillIn(*margin, rvPixelsToUnitsY(scale, down));
}

}  // namespace

StyleDescription rvStyleDescParse(RVInstance& scale, std::u16string_view text, const RVInstance* other) {
    StyleDescription style;
    if (other) style.color = other->color;
    Fonts fonts;
    RVSyntaxContext context(scale, text, RVSyntaxContext::Mode::Definition);
    while (style.isValid && !context.tokens.match(TokenKind::End)) {
        const auto keyword = readWord(context);
        style.isValid = keyword && context.tokens.match(TokenKind::OpenParen) &&
                        readStatement(context, *keyword, style, fonts) &&
                        context.tokens.match(TokenKind::CloseParen);
    }
    if (style.layout == Layout::Group && style.groupColumns.empty()) style.layout = Layout::Tabular;
    // Its fields have no places, which only documents do without.
    if (style.layout == Layout::RichText) style.processing = Style::RichText;

    constexpr int thousandthsOfAnInch = 2;
    fillIn(style.units, style.layout == Layout::Label ? thousandthsOfAnInch
                        : other                       ? static_cast<std::int32_t>(other->units)
                                                      : 0);
    scale.units = static_cast<RVUnits>(style.units);
    if (fonts.column != FontWords()) style.column.font = fontOf(scale, fonts.column);
    if (fonts.text != FontWords()) style.text.font = fontOf(scale, fonts.text);
    if (text.empty()) fillIn(style.column.focusRectangle, 0);
    completeLooks(style);
    completeSpacing(style, scale);
    if (text.empty()) return style;
    // A quarter of an inch.
    for (std::int32_t* margin : {&style.marginLeft, &style.marginRight})
        if (*margin == 0) *margin = rvPixelsToUnitsX(scale, scale.screen.dpiX / 4);
    for (std::int32_t* margin : {&style.marginTop, &style.marginBottom})
        if (*margin == 0) *margin = rvPixelsToUnitsY(scale, scale.screen.dpiY / 4);
    return style;
}

}  // namespace rowvane
