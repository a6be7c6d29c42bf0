#include "objects/tableblob_gob.h"

#include "core/definition/syntax_read.h"
#include "objects/column_number.h"

namespace rowvane {

const AttributeTable& RVTableBlobGob::attributes() const {
    static constexpr Attribute columnRows[] = {
        columnNumberRow(at<&RVTableBlobGob::column>()),
    };
    static constexpr Attribute blobRows[] = {
        borderRow(at<RVTableBlobGob, &RVGob::border>()),
        textRow(u"table", at<&RVTableBlobGob::table>()),
        keyClauseRow(at<&RVTableBlobGob::keyClause>()),
        appearanceRow(u"template", at<&RVTableBlobGob::templateFile>(), RootKind::Text),
        appearanceRow(u"oleclass", at<&RVTableBlobGob::oleClass>(), RootKind::Text),
        appearanceRow(u"clientname", at<&RVTableBlobGob::clientName>(), RootKind::Any),
    };
    static const AttributeTable table{
        AttributeTable::Part{fixedGobAttributes(), basePart<RVTableBlobGob, RVGob>()},
        std::span(columnRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVTableBlobGob, &RVGob::place>()},
        std::span(blobRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVTableBlobGob, &RVGob::accessible>()},
    };
    return table;
}

bool RVTableBlobGob::complete(RVSyntaxContext& context) {
    if (!oleClass && !templateFile)
        return syntaxError(context, u"'tableblob' needs 'oleclass' or 'template'.");
    // The name must be a string. Ignore expressions of other types.
    if (clientName->kind != RootKind::Text && !clientName->placeholder)
        clientName = std::make_shared<RVExprRoot>(RootKind::Text);
    return isBlobColumn(context, column);
}

}  // namespace rowvane
