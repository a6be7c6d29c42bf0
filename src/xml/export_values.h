#pragma once

#include <string>
#include <string_view>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVGob;
class RVInstance;
class RVReportGob;

// The meaning of a text in a template: the value of an object, column or expression, or the text itself.
struct XmlValue {
    // Looks the text up as a name first, then tries to compile it as an expression.
    static XmlValue of(RVInstance&, std::u16string_view text);
    // For attributes and CDATA, where an expression must follow "~t".
    static XmlValue ofMarked(RVInstance&, std::u16string_view text, bool mayBeObject);

    // Appends the value for the evaluation row. Numbers have a decimal point, dates and times have the format
    // 2004-05-06 07:08:09. With `forSchema`, a "T" separates date and time.
    void append(std::u16string& out, RVInstance&, bool forSchema) const;
    // Returns the type of the value in an XML Schema.
    std::u16string_view schemaType(const RVInstance&) const;
    // Returns a nested report, which creates elements instead of text; null for all other values.
    RVReportGob* report() const;
    bool isLiteral() const { return column == 0 && !object && !expression; }

    std::u16string literal;
    int column = 0;
    RVGob* object = nullptr;
    RVAttribute expression;
};

}  // namespace rowvane
