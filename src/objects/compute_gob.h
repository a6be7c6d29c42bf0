#pragma once

#include "core/gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// The type of a column that would hold its values.
RVColumnType valueTypeOf(const RVExprRoot& expression);

// The value of an expression for each row: a product of columns, a sum over a group, a page number. Hosts
// read it like a column, by its number.
class RVComputeGob : public RVGob {
 public:
    RVComputeGob() : RVGob(RVGobKind::Compute) {}

    std::u16string_view keyword() const override { return u"compute"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    std::vector<std::u16string_view> neededAttributes() const override {
        return {u"x", u"y", u"width", u"height", u"expression"};
    }
    bool complete(RVSyntaxContext&) override;
    int autoHeight(RVInstance&, RVPaintContext&, int row) override;
    int displayWidth(RVInstance&, RVPaintContext&, int row) override;
    const RVExprRoot* computedValue() const override { return expression.get(); }

    // The next number for computed fields, by which hosts read their values.
    void takeNumber(RVInstance&);
    // The type as which the value is formatted, by the kind of the expression.
    RVColumnType valueType() const;

    RVAttribute expression, format, color, alignment;
    RVFont font;
    RVBackground background;
    RVHtmlLink htmlLink;
    HtmlValue htmlValue;
    bool crosstabRepeat = false;
    bool lineRemove = false, multiLine = false;  // in rich text
    int number = 0;                              // from 1001; 0 when there were too many
};

// Appends the field's value for the evaluation row in its display format. Answers the colour that the format
// chose, 0 for none.
std::uint32_t rvComputeFormatText(std::u16string& out, const RVInstance&, const RVComputeGob&);

}  // namespace rowvane
