#include "xhtml/data_sheet.h"

#include <algorithm>

#include "column/column_gob.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "html/markup.h"
#include "html/page/looks.h"
#include "html/page/page_settings.h"
#include "html/report_walk.h"
#include "platform/text/text.h"
#include "xhtml/element_tree.h"
#include "xhtml/page_files.h"

namespace rowvane {

namespace {

constexpr std::u16string_view copyAll = u"<xsl:copy-of select=\"node()\"/>";

// Braces in a style sheet hold expressions.
std::u16string literal(std::u16string_view text) {
    std::u16string result;
    for (char16_t unit : text) {
        if (unit == u'{' || unit == u'}') result += unit;
        result += unit;
    }
    return result;
}

// A text in an expression, which has no escapes.
std::u16string quoted(std::u16string_view text) {
    if (text.find(u'"') == text.npos) return u"\"" + std::u16string(text) + u"\"";
    if (text.find(u'\'') == text.npos) return u"'" + std::u16string(text) + u"'";
    std::u16string parts = u"concat(";
    for (std::size_t end; (end = text.find(u'"')) != text.npos; text.remove_prefix(end + 1))
        parts.append(u"\"").append(text.substr(0, end)).append(u"\",'\"',");
    return parts.append(u"\"").append(text).append(u"\")");
}

// An attribute that an element has only while the test holds.
void appendIf(std::u16string& out, std::u16string_view test, std::u16string_view name) {
    appendAttribute(out += u"<xsl:if", u"test", test);
    out.append(u"><xsl:attribute name=\"").append(name).append(u"\">").append(name);
    out += u"</xsl:attribute></xsl:if>";
}

bool isField(const XmlNode& element) {
    return element.name == u"input" || element.name == u"select" || element.name == u"textarea";
}

std::u16string_view typeOf(const XmlNode& element) {
    const std::u16string* type = element.attribute(u"type");
    return type ? std::u16string_view(*type) : std::u16string_view();
}

// Those that say the same on each row.
bool isConstant(const XmlNode& element, std::u16string_view name) {
    constexpr std::u16string_view known[] = {u"type",         u"maxlength", u"xmlns",  u"x1",
                                             u"y1",           u"x2",        u"y2",     u"stroke",
                                             u"stroke-width", u"hidden",    u"onclick"};
    if (name == u"value")
        return element.name == u"option" || element.name == u"button" || typeOf(element) == u"radio";
    return (name.starts_with(u"data-") && name != u"data-row") ||
           std::ranges::find(known, name) != std::end(known);
}

}  // namespace

DataSheet::DataSheet(const RVInstance& instance, const PageSettings& settings, std::u16string_view root)
    : instance_(instance), settings_(settings), root_(root) {}

void DataSheet::carry(Split& out, std::u16string_view name, std::u16string_view value) const {
    for (const auto& [known, text] : out.attributes)
        if (known == name) {
            out.fits = out.fits && text == value;
            return;
        }
    out.attributes.emplace_back(name, value);
}

void DataSheet::splitAttribute(Split& out, const XmlNode& element, std::u16string_view name,
                               std::u16string_view value, const Part& part) const {
    const std::u16string_view rest = value.substr(std::min(part.name.size(), value.size()));
    if (value.starts_with(part.name) && (rest.empty() || rest.front() == u' ' || rest == u"_a")) {
        std::u16string own(part.key);
        if (part.name != part.key) {
            // Rows in names count from the first one of the page.
            const std::int32_t row = textToLong(part.name.substr(part.key.size() + 1));
            const std::int32_t inLine = row % rowsInLine(instance_);
            own += u"_{$pagerow";
            if (inLine > 0) appendNumber(own += u'+', inLine);
            own += u'}';
        }
        if (!rest.starts_with(u' ')) return appendAttribute(out.markup, name, own.append(rest));
        carry(out, u"looks", rest);
        return appendAttribute(out.markup, name, own + u"{@looks}");
    }
    if (isConstant(element, name)) return appendAttribute(out.markup, name, literal(value));
    const bool isValue = name == u"value" && !out.hasText;
    if (isValue) {
        out.hasText = true;
        out.text = value;
    } else {
        carry(out, name, value);
    }
    out.markup.append(u" ").append(name).append(isValue ? u"=\"{text()" : u"=\"{@");
    out.markup.append(isValue ? u"" : name).append(u"}\"");
}

void DataSheet::split(Split& out, const XmlNode& node, const Part& part, bool isLabel) const {
    if (node.kind != XmlNode::Kind::Element) {
        if (out.hasText || isLabel) {
            appendEscaped(out.markup, node.text);
            return;
        }
        out.hasText = true;
        out.text = node.text;
        out.markup += u"<xsl:value-of select=\"text()\"/>";
        return;
    }
    constexpr std::u16string_view flags[] = {u"readonly", u"disabled", u"checked", u"selected"};
    const std::u16string_view type = typeOf(node);
    const bool isBox = type == u"checkbox", isRadio = type == u"radio", isOption = node.name == u"option";
    out.markup.append(u"<").append(node.name);
    for (const auto& [name, value] : node.attributes) {
        if (std::ranges::find(flags, name) != std::end(flags)) {
            if (name == u"readonly" || name == u"disabled") carry(out, name, u"1");
            continue;
        }
        splitAttribute(out, node, name, value, part);
    }
    out.markup += u'>';
    if (isField(node) || node.name == u"button")
        for (std::u16string_view test : {u"@readonly", u"@disabled"})
            appendIf(out.markup, test, test.substr(1));
    const std::u16string* value = node.attribute(u"value");
    if (isBox && part.object && part.object->kind() == RVGobKind::Column) {
        const std::u16string* own = node.attribute(u"data-on");
        const std::u16string& on = own ? *own : static_cast<const RVColumnGob&>(*part.object).checkBox.on;
        appendIf(out.markup, u"text()=" + quoted(on), u"checked");
    }
    if (isRadio && value) {
        appendIf(out.markup, u"text()=" + quoted(*value), u"checked");
        if (node.attribute(u"checked")) out.text = *value;
    }
    if (isOption && value) {
        appendIf(out.markup, u"text()=" + quoted(*value), u"selected");
        if (node.attribute(u"selected")) out.text = *value;
    }
    out.hasText = out.hasText || isRadio || isOption;
    if (node.name == u"select") {
        splitList(out, node, part);
    } else {
        isLabel = isLabel || node.name == u"label" || node.name == u"button";
        for (const XmlNode& child : node.children) split(out, child, part, isLabel);
    }
    if (!out.hasText && node.children.empty() && (node.name == u"div" || node.name == u"textarea")) {
        out.hasText = true;
        out.markup += u"<xsl:value-of select=\"text()\"/>";
    }
    out.markup.append(u"</").append(node.name).append(u">");
}

// A list that opens as a report has only the present choice.
void DataSheet::splitList(Split& out, const XmlNode& list, const Part& part) const {
    out.hasText = true;
    if (list.children.size() == 1) {
        const XmlNode& chosen = list.children.front();
        out.text = *chosen.attribute(u"value");
        carry(out, u"shown", chosen.content());
        out.markup +=
            u"<option value=\"{text()}\" selected=\"selected\"><xsl:value-of select=\"@shown\"/></option>";
        return;
    }
    for (const XmlNode& option : list.children) {
        if (!option.attribute(u"notinoption")) {
            split(out, option, part);
            continue;
        }
        carry(out, u"notinoption", u"true");
        out.text = *option.attribute(u"value");
    }
    out.markup +=
        u"<xsl:if test=\"@notinoption\"><option value=\"{text()}\" selected=\"selected\">"
        u"<xsl:value-of select=\"text()\"/></option></xsl:if>";
}

void DataSheet::writeData(std::u16string_view key, const Split& split) {
    objects_.append(u"<").append(key);
    for (const auto& [name, value] : split.attributes) appendAttribute(objects_, name, value);
    objects_ += u'>';
    appendEscaped(objects_, split.text);
    objects_.append(u"</").append(key).append(u">");
}

void DataSheet::object(const Part& part) {
    const std::u16string key = nameForFiles(part.key);
    Split& result = split_;
    result.clear();
    for (const XmlNode& element : part.elements) split(result, element, part);
    // Scripts that fill lines of several rows again tell by this what only shows something.
    const bool isText = !part.elements.empty() && (part.elements.front().name == u"div" ||
                                                   part.elements.front().attribute(u"readonly"));
    if (settings_.pagesInBrowser && instance_.rowsPerDetail > 1 && isText) carry(result, u"gob", u"text");
    auto known = known_.find(key);
    if (known == known_.end()) {
        known = known_.emplace(key, result.markup).first;
        order_.push_back(key);
    }
    if (result.fits && known->second == result.markup) return writeData(key, result);
    std::u16string markup;
    for (const XmlNode& element : part.elements) appendElement(markup, element);
    report(key, markup);
}

void DataSheet::report(std::u16string_view key, std::u16string_view markup) {
    const std::u16string name = nameForFiles(key);
    if (known_.try_emplace(name).second) order_.push_back(name);
    objects_.append(u"<")
        .append(name)
        .append(u" markup=\"1\">")
        .append(markup)
        .append(u"</")
        .append(name)
        .append(u">");
}

void DataSheet::band(XmlNode& element, const BandOnRow& shown) {
    const bool isDetail = &shown.band == instance_.detail.get();
    const std::u16string* id = element.attribute(u"id");
    std::u16string_view suffix =
        id ? std::u16string_view(*id).substr(id->rfind(u'_') + 1) : std::u16string_view();
    const bool isNumbered =
        !suffix.empty() && std::ranges::all_of(suffix, [](char16_t unit) { return isDigit(unit); });
    const std::u16string* elementClass = element.attribute(u"class");
    // Bands of groups go by the number in their class.
    if (isNumbered) suffix = std::u16string_view(*elementClass).substr(elementClass->rfind(u'_') + 1);
    const std::u16string name = isDetail ? u"detail" : u"band_" + std::u16string(suffix);
    std::u16string row;
    appendNumber(row, shown.row);

    std::u16string markup = u"<" + element.name;
    for (const auto& [attribute, value] : element.attributes) {
        const bool isOfRow = shown.isRepeated && (attribute == u"id" || attribute == u"data-row");
        if (attribute == u"class" && isDetail)
            appendAttribute(markup, attribute, value.substr(0, value.rfind(u'_')) + u"_{$pagerow}");
        else if (isOfRow && value.ends_with(row))
            appendAttribute(markup, attribute, value.substr(0, value.size() - row.size()) + u"{@row}");
        else
            appendAttribute(markup, attribute, literal(value));
    }
    markup +=
        u"><xsl:apply-templates><xsl:with-param name=\"pagerow\" select=\"$pagerow\"/></xsl:apply-templates>";
    markup.append(u"</").append(element.name).append(u">");
    if (known_.try_emplace(name, markup).second) order_.push_back(name);
    bands_.append(u"<").append(name);
    if (shown.isRepeated) appendAttribute(bands_, u"row", row);
    bands_.append(u">").append(objects_).append(u"</").append(name).append(u">");
    objects_.clear();
}

std::u16string DataSheet::data(std::u16string_view sheetAddress) const {
    std::u16string text;
    text.reserve(bands_.size() + 2 * root_.size() + sheetAddress.size() + 200);
    text = u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    if (!sheetAddress.empty()) {
        appendEscaped(text += u"<?xml-stylesheet type=\"text/xsl\" href=\"", sheetAddress);
        text += u"\"?>\n";
    }
    return text.append(u"<").append(root_).append(u">").append(bands_).append(u"</").append(root_).append(
        u">");
}

std::u16string DataSheet::sheet(std::u16string_view before, std::u16string_view after) const {
    std::u16string text =
        u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
        u"<xsl:stylesheet version=\"1.0\" xmlns:xsl=\"http://www.w3.org/1999/XSL/Transform\">\n<xsl:template "
        u"match=\"";
    text.append(root_).append(u"\">").append(before);
    text +=
        u"<xsl:apply-templates select=\"*[not(self::detail)]\"/>"
        u"<xsl:apply-templates select=\"detail\"><xsl:sort select=\"@row\" "
        u"data-type=\"number\"/></xsl:apply-templates>";
    text.append(after).append(u"</xsl:template>\n");
    for (const std::u16string& name : order_) {
        const std::u16string& markup = known_.at(name);
        text.append(u"<xsl:template match=\"").append(name).append(u"\">");
        if (name == u"detail") {
            text += u"<xsl:variable name=\"pagerow\" select=\"";
            const std::int32_t rows = rowsInLine(instance_);
            if (rows > 1)
                appendNumber(text += u"(position()-1)*", rows);
            else
                text += u"position()-1";
            text.append(u"\"/>").append(markup);
        } else if (name.starts_with(u"band_")) {
            text.append(u"<xsl:variable name=\"pagerow\" select=\"0\"/>").append(markup);
        } else {
            text += u"<xsl:param name=\"pagerow\"/>";
            if (!markup.empty())
                text.append(u"<xsl:if test=\"not(@markup)\">").append(markup).append(u"</xsl:if>");
            text.append(u"<xsl:if test=\"@markup\">").append(copyAll).append(u"</xsl:if>");
        }
        text += u"</xsl:template>\n";
    }
    return text += u"</xsl:stylesheet>\n";
}

}  // namespace rowvane
