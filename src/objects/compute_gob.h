#pragma once

#include "core/gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// Returns the type of a column that could store the values of the expression.
RVColumnType valueTypeOf(const RVExprRoot& expression);

// An object that shows the value of an expression for each row, such as a product of columns, a sum of a
// group, or a page number. Host programs can read the value like that of a column.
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

    // Assigns the next free number, by which host programs read the value.
    void takeNumber(RVInstance&);
    // Returns the type for formatting the value, which depends on the kind of the expression.
    RVColumnType valueType() const;

    RVAttribute expression, format, color, alignment;
    RVFont font;
    RVBackground background;
    RVHtmlLink htmlLink;
    HtmlValue htmlValue;
    bool crosstabRepeat = false;
    bool lineRemove = false, multiLine = false;  // for fields in rich text
    int number = 0;                              // from 1001; 0 if there are too many computed fields
};

// Appends the value for the evaluation row in its display format. Returns the color that the format
// specifies, or 0.
std::uint32_t rvComputeFormatText(std::u16string& out, const RVInstance&, const RVComputeGob&);

}  // namespace rowvane
