#pragma once

#include <string>
#include <string_view>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVGob;
class RVInstance;
class RVReportGob;

// What a text in a template stands for: the value of an object, a column or an expression, or itself.
struct XmlValue {
    // By its name; otherwise it may be an expression.
    static XmlValue of(RVInstance&, std::u16string_view text);
    // In attributes and CDATA, only what follows "~t" is an expression.
    static XmlValue ofMarked(RVInstance&, std::u16string_view text, bool mayBeObject);

    // Appends the value for the evaluation row: numbers with ".", dates and times as 2004-05-06 07:08:09,
    // with a "T" between them where a schema tells their type.
    void append(std::u16string& out, RVInstance&, bool forSchema) const;
    // Its type in an XML Schema.
    std::u16string_view schemaType(const RVInstance&) const;
    // A report inside this one, which gives elements in place of a text; null for everything else.
    RVReportGob* report() const;
    bool isLiteral() const { return column == 0 && !object && !expression; }

    std::u16string literal;
    int column = 0;
    RVGob* object = nullptr;
    RVAttribute expression;
};

}  // namespace rowvane
