/*
 * Parses the text that describes how a generated report should look, and completes it with
 * defaults. rvStyleDescParse() reads one statement after the other. Each keyword is looked up in
 * styleStatements, whose entry reads the content, mostly with a table that maps attribute names to
 * fields of the StyleDescription. Fonts are only collected at first, because their conversion
 * depends on units that a later statement can set. Defaults come last, in a fixed order: layout,
 * units, fonts, looks, spacing and page margins. The same statement table also supplies the list
 * of keywords for the reference.
 */
#include "syntaxgen/style_description.h"

#include <algorithm>
#include <array>

#include "core/attributes/attribute_table.h"
#include "core/attributes/units.h"
#include "core/definition/statement.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Also the upper limit for rows_per_detail.
constexpr std::int32_t mostCopies = 1000;  // of all columns in one detail band
constexpr std::int32_t mostHeaders = 100;
constexpr std::int32_t plainBackground = 536870912, seeThrough = 1073741824;

// --- Fonts, as given in statements

struct FontWords {
    // Zero means that a setting isn't given. So font.height=0 and font.weight=0 have the same
    // effect as leaving them out.
    std::int32_t height = 0, width = 0, weight = 0, italic = 0, underline = 0, strikeOut = 0;
    std::int32_t charSet = 0, pitch = 0, family = 0;
    std::u16string face;

    // Comparing with a default object tells whether a statement contained any font settings at
    // all.
    bool operator==(const FontWords&) const = default;
};

// Negative heights are points, others are report units. Omitted settings keep their defaults.
Font fontOf(const RVInstance& scale, const FontWords& words) {
    Font font = GeneratedLook().font;
    // A height of -12 at 96 dpi gives 12 * 96 / 72 = 16 pixels and is stored as -16, so the sign
    // is kept. Positive heights are converted with the units of `scale`, which must be final by
    // now.
    if (words.height != 0)
        font.height = words.height < 0 ? -mulDiv(-words.height, scale.screen.dpiY, 72)
                                       : rvUnitsToPixelsY(scale, words.height);
    if (words.weight != 0) font.weight = words.weight;
    font.width = words.width;
    font.italic = words.italic != 0;
    font.underline = words.underline != 0;
    font.strikeOut = words.strikeOut != 0;
    font.charSet = static_cast<std::uint8_t>(words.charSet);
    // Pitch and family share one byte: the pitch is in the lowest two bits, and the family in the
    // upper four. Pitch 2 and family 2 give 2 + 32 = 34. If only one of them is given, the other
    // becomes 0 instead of keeping its default.
    if (words.pitch != 0 || words.family != 0)
        font.pitchAndFamily = static_cast<std::uint8_t>((words.pitch & 3) | (words.family & 15) << 4);
    if (!words.face.empty()) font.face = words.face;
    return font;
}

// --- Statements

constexpr std::int32_t mostLength = 500'000;  // the sum of a thousand columns doesn't overflow
// Describes a length or count, with the same limit in both directions. Spaces and margins can
// therefore be negative.
constexpr Attribute number(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::Integer, .least = -mostLength, .most = mostLength};
}
// Has no limits, because color values such as `seeThrough` are far larger than `mostLength`.
constexpr Attribute color(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::Integer};
}
constexpr Attribute yesNo(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::YesNo};
}
constexpr Attribute string(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::String};
}

// Connects a word after "type=" with two independent choices: the layout and the presentation
// style. Several types share a layout, and a form has a layout of its own but the style of a
// table.
struct TypeWord {
    const char16_t* word;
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
// Derives the list of choices from `types`, so that a new type needs only one new row. The values
// are just indexes of that array, not layouts or styles.
constexpr auto typeChoices = [] {
    std::array<Choice, std::size(types)> all{};
    for (std::size_t i = 0; i < all.size(); ++i) all[i] = {types[i].word, static_cast<std::int32_t>(i)};
    return all;
}();

// One word sets three fields, which an attribute with a single field couldn't do. A missing word
// is treated like an unknown one: the style isn't changed, and the result is false.
bool readType(RVSyntaxContext& context, void* holder, const Attribute&) {
    const std::u16string word = readWord(context).value_or(u"");
    const auto type = std::ranges::find_if(types, [&](const TypeWord& known) { return word == known.word; });
    if (type == std::end(types)) return false;
    StyleDescription& style = *static_cast<StyleDescription*>(holder);
    style.layout = type->layout;
    style.processing = type->processing;
    style.isQuery = type->isQuery;
    return true;
}
constexpr AttributeHooks typeHooks = {.read = readType};

const AttributeTable& styleKeywords() {
    using S = StyleDescription;
    static constexpr Attribute rows[] = {
        {.name = u"type", .choices = typeChoices, .hooks = &typeHooks},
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
    // Built on the first call and then shared. The rows are static, so they exist as long as the
    // table.
    static const AttributeTable table{std::span(rows)};
    return table;
}

constexpr Choice shapes[] = {{u"rectangle", 5}, {u"oval", 3}, {u"ellipse", 3}, {u"roundrectangle", 6}};

// Ignores an unknown shape.
bool readShape(RVSyntaxContext& context, void* holder, const Attribute&) {
    const auto word = readWord(context);
    const auto shape = std::ranges::find(shapes, word.value_or(u""), &Choice::word);
    // An unknown word leaves the shape as it was and still succeeds. Only a missing word is an
    // error.
    if (shape != std::end(shapes)) static_cast<StyleDescription*>(holder)->label.shape = shape->value;
    return word.has_value();
}
constexpr AttributeHooks shapeHooks = {.read = readShape};

// The attributes of the whole report. Those for labels are reached through the member `label`, and
// those for rich text come from a table of their own.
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
        {.name = u"label.shape", .choices = shapes, .hooks = &shapeHooks},
        yesNo(u"label.topdown", at<&S::label, &L::topDown>()),
        yesNo(u"label.sheet", at<&S::label, &L::sheet>()),
    };
    // The second part makes the attributes of the rich text settings available here too, and
    // applies them to the member `richText`.
    static const AttributeTable table{
        std::span(rows), AttributeTable::Part{RVRichTextSettings().attributes(), memberPart<&S::richText>()}};
    return table;
}

// The fields belong to HtmlTable, so the holder passed with this table must be that member and not
// the whole style. The same is true of the crosstab table and its member.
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

// The list is empty if no string follows.
bool readList(RVSyntaxContext& context, void* holder, const Attribute& attribute) {
    *std::get<std::u16string*>(attribute.field(holder)) = readString(context).value_or(u"");
    return true;
}
constexpr AttributeHooks listHooks = {.read = readList};

// Parses functions, such as computations="sum" "count".
bool readComputations(RVSyntaxContext& context, void* holder, const Attribute&) {
    std::vector<std::u16string>& functions = static_cast<StyleDescription::Crosstab*>(holder)->computations;
    // A repeated attribute replaces the earlier functions instead of adding to them.
    functions.clear();
    // Reads strings until something else follows. "Sum" "" "COUNT" gives sum and count. No string
    // at all gives an empty list, which isn't an error.
    while (auto function = readString(context))
        if (!function->empty()) functions.push_back(toLower(*function));
    return true;
}
constexpr AttributeHooks computationsHooks = {.read = readComputations};

const AttributeTable& crosstabKeywords() {
    using C = StyleDescription::Crosstab;
    // Keeps the four lists alike: they are string fields, but are read by readList(), which
    // accepts a missing value.
    constexpr auto list = [](const char16_t* name, FieldAccess field) {
        return Attribute{.name = name, .field = field, .form = Form::String, .hooks = &listHooks};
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
        {.name = u"computations", .form = Form::String, .hooks = &computationsHooks},
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

// What a column or text statement is read into. Colors, borders and the like go directly to the
// look in the style, but font settings stay separate until the units are known.
struct LookStatement {
    GeneratedLook& look;
    FontWords font;
};
// C++ has no pointers to members that are references, so at() can't name `look` directly. It gets
// this function instead, which follows the reference to the field.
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

// The font settings from the column and text statements, kept until the whole text has been read.
struct Fonts {
    FontWords column, text;
};

// Parses groups, such as group(2 1 newpage).
bool readGroup(RVSyntaxContext& context, StyleDescription& style, Fonts&) {
    // Numbers and words can be in any order, and the numbers are added to those of earlier group
    // statements. An empty group() is accepted. If the text ends before the parenthesis, no branch
    // matches and the loop ends with an error.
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

bool readTitle(RVSyntaxContext& context, StyleDescription& style, Fonts&) {
    auto title = readString(context);
    // A missing string leaves the title as it was and makes the statement invalid. An empty string
    // is a valid title.
    if (title) style.title = std::move(*title);
    return title.has_value();
}

// whole() and part() select the object whose fields a keyword table describes: the style itself or
// one of its members. They are template arguments in the statement table below.
StyleDescription& whole(StyleDescription& style) {
    return style;
}
template <auto member>
auto& part(StyleDescription& style) {
    return style.*member;
}

// Generates the read function for a statement that contains only attributes. The table and the
// holder must belong together, because the holder is passed on as an untyped pointer.
template <auto keywords, auto holder>
bool readInto(RVSyntaxContext& context, StyleDescription& style, Fonts&) {
    return readAttributes(context, keywords(), &holder(style));
}
// Shows the attributes together with their default values, which come from parsing an empty text.
// The style is local, so a visitor mustn't keep the holder pointer after it returns.
template <auto keywords, auto holder>
void listed(const AttributeVisit& visit) {
    RVInstance scale;
    StyleDescription style = rvStyleDescParse(scale, u"");
    visit({{}, keywords(), &holder(style)});
}

template <GeneratedLook StyleDescription::*member, FontWords Fonts::*font>
bool readLook(RVSyntaxContext& context, StyleDescription& style, Fonts& fonts) {
    // The look is a reference into the style, so several statements of the same kind add up, and
    // the last value of each attribute counts.
    LookStatement statement{style.*member, {}};
    const bool read = readAttributes(context, lookKeywords(), &statement);
    // A later statement without font settings keeps the earlier font. One with any font setting
    // replaces all of them: after font.height=-10, a second statement with only font.weight=700
    // also loses the height.
    if (statement.font != FontWords()) fonts.*font = std::move(statement.font);
    return read;
}
template <GeneratedLook StyleDescription::*member>
void listedLook(const AttributeVisit& visit) {
    RVInstance scale;
    StyleDescription style = rvStyleDescParse(scale, u"");
    LookStatement statement{style.*member, {}};
    visit({{}, lookKeywords(), &statement});
}

// One kind of statement. `attributes` is null for statements such as title and group, whose values
// have no names that could be listed.
struct StyleStatement {
    const char16_t* keyword;
    const char16_t* meaning;  // for the reference
    bool (*read)(RVSyntaxContext&, StyleDescription&, Fonts&);
    void (*attributes)(const AttributeVisit&) = nullptr;
};
using D = StyleDescription;
// Used both for parsing and for the reference, so a new row adds a keyword to both.
constexpr StyleStatement styleStatements[] = {
    {u"style", u"The type of the report, and the spaces between its columns.", readInto<styleKeywords, whole>,
     listed<styleKeywords, whole>},
    {u"title",
     u"`title(\"Sales\")`: the title above the rows. Labels and rich text have no title. The library "
     u"function rvSyntaxFromSQL only writes it for type=group.",
     readTitle},
    {u"group",
     u"`group(1 2 newpage)`: groups the rows by the first two columns of the SELECT statement. This requires "
     u"type=group, tree or gridtree. With `newpage`, each group begins on a new page. With `resetpagecount`, "
     u"the page numbers of each group begin at 1.",
     readGroup},
    {u"column", u"The appearance of all columns.", readLook<&D::column, &Fonts::column>,
     listedLook<&D::column>},
    {u"text", u"The appearance of all headings.", readLook<&D::text, &Fonts::text>, listedLook<&D::text>},
    {u"crosstab",
     u"The expressions from which a crosstab (type=crosstab) generates its rows, columns and cells.",
     readInto<crosstabKeywords, part<&D::crosstab>>, listed<crosstabKeywords, part<&D::crosstab>>},
    {u"rowvane", u"Settings of the whole report, as in definitions.", readInto<reportKeywords, whole>,
     listed<reportKeywords, whole>},
    {u"htmltable", u"Tables on web pages.", readInto<htmlTableKeywords, part<&D::htmlTable>>,
     listed<htmlTableKeywords, part<&D::htmlTable>>},
};

// Reads a keyword, the opening parenthesis, the content and the closing parenthesis. Each
// condition consumes tokens, so their order is the syntax. An unknown keyword or any failed step
// makes the whole description invalid.
bool readStatement(RVSyntaxContext& context, StyleDescription& style, Fonts& fonts) {
    const std::u16string keyword = readWord(context).value_or(u"");
    const auto statement = std::ranges::find_if(
        styleStatements, [&](const StyleStatement& known) { return keyword == known.keyword; });
    return statement != std::end(styleStatements) && context.tokens.match(TokenKind::OpenParen) &&
           statement->read(context, style, fonts) && context.tokens.match(TokenKind::CloseParen);
}

// --- Defaults that depend on the layout

void fillIn(std::int32_t& value, std::int32_t usual) {
    // Only replaces the mark for an omitted value, so an explicit 0 is kept. The first call for a
    // field wins, and later ones have no effect.
    if (value == notGiven) value = usual;
}

// Chooses colors, alignment and borders that weren't given. Forms and labels get a transparent
// background, and fields in forms get a border. This must run before completeSpacing(), which
// looks at the borders.
void completeLooks(StyleDescription& style) {
    const bool onPaper = style.layout == Layout::Form || style.layout == Layout::Label;
    for (GeneratedLook* look : {&style.column, &style.text}) {
        fillIn(look->backgroundMode, onPaper ? 0 : 1);
        fillIn(look->backgroundColor, onPaper ? seeThrough : plainBackground);
        fillIn(look->alignment, onPaper ? 1 : 2);
        // Read-only reports don't scroll within a field by default.
        fillIn(look->autoHScroll, !style.isReport);
        fillIn(look->focusRectangle, style.layout == Layout::Tabular);
    }
    fillIn(style.column.border, style.layout == Layout::Form ? 1 : 0);
    fillIn(style.text.border, 0);
}

// Chooses spaces in pixels and converts them to report units, so the units in `scale` must be set
// before. Only values that weren't given are replaced.
void completeSpacing(StyleDescription& style, const RVInstance& scale) {
    const bool isPlainTable = style.layout == Layout::Tabular && style.processing == Style::Tabular;
    // Includes trees without grid lines, which have the same layout. Trees with grid lines keep
    // the narrow default of one pixel.
    const bool isGroup = style.layout == Layout::Group && style.processing != Style::GridTree;
    const bool hasBorders = style.column.border != 0 || style.text.border != 0;
    int across = 1, down = 1;  // pixels
    // Grids get 3 pixels across and 2 down. Groups, trees and tables with borders get 4 in both
    // directions. Forms get 8 across, but keep 1 down.
    if (style.layout == Layout::Tabular && style.processing == Style::Grid) {
        across = 3;
        down = 2;
    } else if (isGroup || (isPlainTable && hasBorders)) {
        across = down = 4;
    } else if (style.layout == Layout::Form) {
        across = 8;
    }
    // Only the space between columns is wider for labels. Their left margin remains one pixel.
    const int spread = style.layout == Layout::Label ? 6 : across;
    fillIn(style.horizontalSpread, rvPixelsToUnitsX(scale, spread));
    fillIn(style.leftMargin, rvPixelsToUnitsX(scale, across));
    fillIn(style.verticalSpread, rvPixelsToUnitsY(scale, 15));
    for (std::int32_t* margin :
         {&style.headerTop, &style.headerBottom, &style.detailTop, &style.detailBottom})
        fillIn(*margin, rvPixelsToUnitsY(scale, down));
}

}  // namespace

void visitStyleStatements(const std::function<void(const Statement&)>& visit) {
    // `read` stays null, so visitors can list these statements but can't parse them through this
    // entry.
    for (const StyleStatement& statement : styleStatements)
        visit({.keyword = statement.keyword,
               .meaning = statement.meaning,
               .read = nullptr,
               .attributes = statement.attributes});
}

// Returns a complete style even if the text is invalid. Then isValid is false, and the defaults
// are added to what was read before the error. `scale` is changed: it gets the units of the style.
// `other`, if given, supplies the color and units that the text doesn't specify.
StyleDescription rvStyleDescParse(RVInstance& scale, std::u16string_view text, const RVInstance* other) {
    StyleDescription style;
    // Set before parsing, so that a color in the text replaces it.
    if (other) style.color = other->color;
    Fonts fonts;
    RVSyntaxContext context(scale, text, RVSyntaxContext::Mode::Definition);
    while (style.isValid && !context.tokens.match(TokenKind::End))
        style.isValid = readStatement(context, style, fonts);
    // Without columns to group by, type=group, tree and gridtree are laid out as a plain table,
    // although the presentation style stays. This must come before the defaults, which depend on
    // the layout.
    if (style.layout == Layout::Group && style.groupColumns.empty()) style.layout = Layout::Tabular;
    // The fields have no positions, which is only possible in documents.
    if (style.layout == Layout::RichText) style.processing = Style::RichText;

    constexpr int thousandthsOfAnInch = 2;
    // Units in the text have priority, then the type label, then the units of `other`, and finally
    // 0.
    fillIn(style.units, style.layout == Layout::Label ? thousandthsOfAnInch
                        : other                       ? static_cast<std::int32_t>(other->units)
                                                      : 0);
    // The conversions of fonts, spaces and margins below use these units, so this can't be moved
    // further down.
    scale.units = static_cast<RVUnits>(style.units);
    if (fonts.column != FontWords()) style.column.font = fontOf(scale, fonts.column);
    if (fonts.text != FontWords()) style.text.font = fontOf(scale, fonts.text);
    // An empty text describes only defaults, without a focus rectangle. This must come before
    // completeLooks(), which would turn it on for tables.
    if (text.empty()) fillIn(style.column.focusRectangle, 0);
    completeLooks(style);
    completeSpacing(style, scale);
    // The page margins stay as they are for an empty text.
    if (text.empty()) return style;
    // The default margin is a quarter of an inch.
    for (std::int32_t* margin : {&style.marginLeft, &style.marginRight})
        if (*margin == 0) *margin = rvPixelsToUnitsX(scale, scale.screen.dpiX / 4);
    // The vertical margins use the vertical resolution: at 96 dpi, 24 pixels are converted to
    // report units. A margin of 0 is treated like one that wasn't given.
    for (std::int32_t* margin : {&style.marginTop, &style.marginBottom})
        if (*margin == 0) *margin = rvPixelsToUnitsY(scale, scale.screen.dpiY / 4);
    return style;
}

}  // namespace rowvane
