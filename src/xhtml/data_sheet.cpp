/*
 * Gathers a page as compact XML rows and writes the XSLT that turns them back into markup. Objects
 * arrive before the band that contains them: their data collects in objects_, and band() wraps it
 * in an element and empties the buffer. The first suitable element of an object or band fixes its
 * template; later objects are stored as what differs, or whole if they don't fit. Once the bands
 * are in, sheet() writes the templates and data() hands over the rows, so length() has to be asked
 * before data().
 */
#include "xhtml/data_sheet.h"

#include <algorithm>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "html/markup.h"
#include "html/page/page_settings.h"
#include "html/report_walk.h"
#include "platform/text/text.h"
#include "xhtml/element_tree.h"
#include "xhtml/page_files.h"

namespace rowvane {

namespace {

// Returns the name of a band in the data. It is the last part of its id. If that is a number, as for the
// bands of groups, it is the last part of its class.
std::u16string bandName(const XmlNode& band) {
    // Without an underscore, rfind returns npos, and npos + 1 wraps to 0, so the whole value is
    // taken. A missing attribute gives an empty view.
    const auto ending = [&band](std::u16string_view attribute) {
        const std::u16string* value = band.attribute(attribute);
        return value ? std::u16string_view(*value).substr(value->rfind(u'_') + 1) : std::u16string_view();
    };
    const std::u16string_view id = ending(u"id");
    // An id that ends in _12 would give each group row a name and a template of its own, so the
    // class is used instead. The check for an empty id is needed because all_of is true for an
    // empty range.
    const bool isNumber = !id.empty() && std::ranges::all_of(id, [](char16_t unit) { return isDigit(unit); });
    return std::u16string(u"band_").append(isNumber ? ending(u"class") : id);
}

}  // namespace

DataSheet::DataSheet(const RVInstance& instance, const PageSettings& settings, std::u16string_view root)
    : instance_(instance), settings_(settings), rowsInLine_(rowsInLine(instance)), root_(root) {}

// Returns the template for a key. Different keys can result in the same name in XML, and then share a
// template.
DataSheet::Template& DataSheet::templateOf(std::u16string_view key) {
    // byKey_ maps both raw keys and XML names to indexes in templates_. Indexes survive the growth
    // of the vector, but a returned reference doesn't, so don't keep one across a call with a new
    // key.
    if (const auto known = byKey_.find(key); known != byKey_.end()) return templates_[known->second];
    const auto [named, isNew] = byKey_.try_emplace(nameForFiles(key), templates_.size());
    if (isNew) templates_.push_back({.name = named->first});
    return templates_[byKey_.try_emplace(std::u16string(key), named->second).first->second];
}

void DataSheet::object(const Part& part) {
    Template& known = templateOf(part.key);
    // The first part without markup becomes the pattern and is then read back like any later one.
    // Even that can fail, for example if two of its elements need different values for the same
    // attribute.
    if (!known.pattern && !part.hasMarkup) known.pattern.emplace(part, rowsInLine_);
    if (part.hasMarkup || !known.pattern->read(data_, part)) {
        std::u16string markup;
        for (const XmlNode& element : part.elements) appendElement(markup, element);
        return report(part.key, markup);
    }
    // Scripts that distribute the rows over lines of several rows use this attribute to recognize objects
    // that the user can't edit.
    const bool isText = !part.elements.empty() && (part.elements.front().name == u"div" ||
                                                   part.elements.front().attribute(u"readonly"));
    if (settings_.pagesInBrowser && instance_.rowsPerDetail > 1 && isText) data_.add(u"gob", u"text");
    // data_ holds views of the part's elements, so everything is copied into objects_ before this
    // method returns.
    objects_.append(u"<").append(known.name);
    for (const auto& [name, value] : data_.attributes) appendAttribute(objects_, name, value);
    objects_ += u'>';
    appendEscaped(objects_, data_.text);
    objects_.append(u"</").append(known.name).append(u">");
}

void DataSheet::report(std::u16string_view key, std::u16string_view markup) {
    const std::u16string& name = templateOf(key).name;
    // The markup attribute selects the branch in sheet() that copies the child nodes. The markup
    // is inserted without escaping, so it must be well-formed XML.
    objects_.append(u"<").append(name).append(u" markup=\"1\">").append(markup);
    objects_.append(u"</").append(name).append(u">");
}

void DataSheet::band(XmlNode& element, const BandOnRow& shown) {
    // The detail band is recognized by its address. Its fixed name matters, because sheet()
    // selects and sorts the elements named detail.
    const bool isDetail = &shown.band == instance_.detail.get();
    Template& known = templateOf(isDetail ? u"detail" : bandName(element));
    if (known.band.empty()) known.band = bandTemplate(element, shown, isDetail);
    std::u16string& bands = bands_.end();
    bands.append(u"<").append(known.name);
    if (shown.isRepeated) {
        appendNumber(bands += u" row=\"", shown.row);
        bands += u'"';
    }
    bands.append(u">").append(objects_).append(u"</").append(known.name).append(u">");
    objects_.clear();
}

std::u16string DataSheet::bandTemplate(const XmlNode& element, const BandOnRow& shown, bool isDetail) const {
    std::u16string row;
    appendNumber(row, shown.row);
    // pagerow is the first row of this line, counted from 0 on the page: with 3 rows in a line,
    // the second detail element gets (2-1)*3 = 3. It is a variable because position() would count
    // objects instead of bands inside the objects' templates.
    std::u16string markup = u"<xsl:variable name=\"pagerow\" select=\"";
    if (!isDetail)
        markup += u'0';
    else if (rowsInLine_ > 1)
        appendNumber(markup += u"(position()-1)*", rowsInLine_);
    else
        markup += u"position()-1";
    markup.append(u"\"/><").append(element.name);
    for (const auto& [attribute, value] : element.attributes) {
        // In a band made from row 12, an id that ends in 12 gets @row in place of these digits, so
        // that the template also fits the other rows.
        const bool isOfRow = shown.isRepeated && (attribute == u"id" || attribute == u"data-row");
        if (attribute == u"class" && isDetail)
            appendAttribute(markup, attribute, value.substr(0, value.rfind(u'_')) + u"_{$pagerow}");
        else if (isOfRow && value.ends_with(row))
            appendAttribute(markup, attribute, value.substr(0, value.size() - row.size()) + u"{@row}");
        else
            appendAttribute(markup, attribute, literalInSheet(value));
    }
    markup +=
        u"><xsl:apply-templates><xsl:with-param name=\"pagerow\" select=\"$pagerow\"/></xsl:apply-templates>";
    return markup.append(u"</").append(element.name).append(u">");
}

LongText DataSheet::data(std::u16string_view sheetAddress) {
    LongText text;
    std::u16string& head = text.end();
    head += u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    if (!sheetAddress.empty()) {
        appendEscaped(head += u"<?xml-stylesheet type=\"text/xsl\" href=\"", sheetAddress);
        head += u"\"?>\n";
    }
    head.append(u"<").append(root_).append(u">");
    text.append(std::move(bands_));
    // The rows now follow the string that head refers to, so the end is fetched again for the
    // closing tag.
    text.end().append(u"</").append(root_).append(u">");
    return text;
}

std::u16string DataSheet::sheet(std::u16string_view before, std::u16string_view after) const {
    std::u16string text =
        u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
        u"<xsl:stylesheet version=\"1.0\" xmlns:xsl=\"http://www.w3.org/1999/XSL/Transform\">\n<xsl:template "
        u"match=\"";
    text.append(root_).append(u"\">").append(before);
    // Sorted as text, row 10 would come before row 2. The detail bands are applied separately, so
    // position() counts only them, in sorted order, as the calculation of pagerow requires.
    text += u"<xsl:apply-templates select=\"*[not(self::detail)]\"/>"
            u"<xsl:apply-templates select=\"detail\"><xsl:sort select=\"@row\" "
            u"data-type=\"number\"/></xsl:apply-templates>";
    text.append(after).append(u"</xsl:template>\n");
    for (const Template& known : templates_) {
        text.append(u"<xsl:template match=\"").append(known.name).append(u"\">").append(known.band);
        // Without band markup, the template is that of an object. XSLT requires the parameter to
        // be the first child of the template.
        if (known.band.empty()) {
            text += u"<xsl:param name=\"pagerow\"/>";
            if (known.pattern)
                text.append(u"<xsl:if test=\"not(@markup)\">")
                    .append(known.pattern->markup())
                    .append(u"</xsl:if>");
            text += u"<xsl:if test=\"@markup\"><xsl:copy-of select=\"node()\"/></xsl:if>";
        }
        text += u"</xsl:template>\n";
    }
    return text += u"</xsl:stylesheet>\n";
}

void DataSheet::addTo(CssRules::Looks& looks) const {
    for (const Template& known : templates_)
        if (known.pattern)
            looks.emplace(u"<" + known.name, std::hash<std::u16string>()(known.pattern->markup()));
}

}  // namespace rowvane
