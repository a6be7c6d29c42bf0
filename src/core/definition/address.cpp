#include "core/definition/address.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/attributes/settings_object.h"
#include "core/definition/describe.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "platform/text/lexer.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

class AddressReader {
 public:
    AddressReader(TokenStream& tokens, RVInstance& report, RVInstance& definition)
        : tokens_(tokens), report_(report), definition_(definition) {}

    std::optional<Address> read();

 private:
    std::optional<Address> numberedColumn();
    std::optional<Address> propertyOfReport(std::u16string_view name);
    std::optional<Address> numberedHeader();
    std::optional<Address> group(std::u16string_view prefix, std::u16string_view rest);
    std::optional<Address> part(std::u16string_view name);

    TokenStream& tokens_;
    RVInstance& report_;
    RVInstance& definition_;
};

std::optional<Address> AddressReader::read() {
    auto word = tokens_.next(TokenKind::Word);
    if (!word) return numberedColumn();
    const std::u16string item = toLower(*word);
    const std::size_t dot = item.find(u'.');
    if (dot == item.npos) return std::nullopt;

    const std::u16string name = item.substr(0, dot), property = item.substr(dot + 1);
    if (name == u"rowvane") return propertyOfReport(property);
    RVGob* object = definition_.findObject(name);
    const int column = object ? 0 : definition_.table->findColumn(name);
    if (!object && column == 0) return std::nullopt;
    return Address{.report = &definition_, .object = object, .column = column, .property = property};
}

std::optional<Address> AddressReader::numberedColumn() {
    auto digits = tokens_.next(TokenKind::ColumnNumber);
    if (!digits || !tokens_.match(TokenKind::Dot)) return std::nullopt;
    const int column = textToLong(*digits);
    auto property = tokens_.next(TokenKind::Word);
    if (!property || column < 1 || column > definition_.table->columnCount()) return std::nullopt;
    return Address{.report = &definition_, .column = column, .property = toLower(*property)};
}

std::optional<Address> AddressReader::propertyOfReport(std::u16string_view name) {
    if (name == u"header" && tokens_.matchOperator(u"[")) return numberedHeader();
    const AttributeTable::Entry* property = reportProperties().find(name);
    // The data source also has some properties with these names, such as "table.gridcolumns". The one of the
    // running report takes precedence.
    if (auto found = part(name); found && !(property && found->whose == Whose::Both)) return found;
    const Whose whose = property ? property->attribute->whose : Whose::Report;
    RVInstance& report = whose == Whose::Report ? report_ : definition_;
    return Address{
        .report = &report, .object = report.root.get(), .property = std::u16string(name), .whose = whose};
}

// Reads "[2].height" after "rowvane.header".
std::optional<Address> AddressReader::numberedHeader() {
    auto number = tokens_.next(TokenKind::Integer);
    if (!number || !tokens_.matchOperator(u"]") || !tokens_.match(TokenKind::Dot)) return std::nullopt;
    RVBand* band = definition_.header(textToLong(*number));
    auto property = tokens_.next(TokenKind::Word);
    if (!band || !property) return std::nullopt;
    return Address{
        .report = &definition_, .object = band, .property = toLower(*property), .whose = Whose::Both};
}

// Finds the group in "header.2.height". Groups are counted from 1, and 0 also refers to the first one.
std::optional<Address> AddressReader::group(std::u16string_view prefix, std::u16string_view rest) {
    const std::size_t end = rest.find(u'.');
    if (end == rest.npos || (prefix != u"header" && prefix != u"trailer")) return std::nullopt;
    const auto number = static_cast<std::size_t>(std::max(textToLong(rest) - 1, 0));
    if (number >= definition_.groups.size()) return std::nullopt;
    return Address{.report = &definition_,
                   .object = definition_.groups[number].get(),
                   .property = std::u16string(prefix).append(rest.substr(end)),
                   .whose = Whose::Both};
}

// Finds the part of the report in "detail.height" or "export.xml.headgroups".
std::optional<Address> AddressReader::part(std::u16string_view name) {
    std::size_t dot = name.find(u'.');
    if (dot == name.npos) return std::nullopt;
    const std::u16string_view prefix = name.substr(0, dot), rest = name.substr(dot + 1);
    if (!rest.empty() && isDigit(rest[0])) return group(prefix, rest);
    if (prefix == u"export" || prefix == u"import") dot = name.find(u'.', dot + 1);
    if (dot == name.npos) return std::nullopt;

    // Settings apply to the whole report. The sort keys and the filter can use columns that are generated, so
    // the definition doesn't have them. Bands and the rest of the data source are copied from the definition.
    RVObject* part = reportPart(definition_, name.substr(0, dot));
    const bool isOfReport =
        dynamic_cast<RVSettings*>(part) || name == u"table.sort" || name == u"table.filter";
    if (isOfReport) part = reportPart(report_, name.substr(0, dot));
    if (!part) return std::nullopt;
    return Address{.report = isOfReport ? &report_ : &definition_,
                   .object = part,
                   .property = std::u16string(name.substr(dot + 1)),
                   .whose = isOfReport ? Whose::Report : Whose::Both};
}

}  // namespace

std::optional<Address> readAddress(TokenStream& tokens, RVInstance& report, RVInstance* definition) {
    return AddressReader(tokens, report, definition ? *definition : report).read();
}

}  // namespace rowvane
