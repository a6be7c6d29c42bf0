#include "objects/tableblob_gob.h"

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "objects/column_number.h"

namespace rowvane {

const AttributeTable& RVTableBlobGob::attributes() const {
    static constexpr Attribute columnRows[] = {
        columnNumberRow(at<&RVTableBlobGob::column>()),
    };
    static constexpr Attribute blobRows[] = {
        borderRow(at<RVTableBlobGob, &RVGob::border>()),
        textRow(u"table", at<&RVTableBlobGob::table>()),
        textRow(u"keyclause", at<&RVTableBlobGob::keyClause>()),
        lookRow(u"template", at<&RVTableBlobGob::templateFile>(), RootKind::Text),
        lookRow(u"oleclass", at<&RVTableBlobGob::oleClass>(), RootKind::Text),
        lookRow(u"clientname", at<&RVTableBlobGob::clientName>(), RootKind::Any),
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
    const RVTableBlock& columns = *context.instance.table;
    if (!(place.x && place.y && place.height && place.width) || table.empty() || keyClause.empty() ||
        !clientName || (!oleClass && !templateFile))
        return false;
    // Only a text can be a name.
    if (clientName->kind != RootKind::Text && !clientName->placeholder)
        clientName = std::make_shared<RVExprRoot>(RootKind::Text);
    if (column < 1 || column > columns.columnCount()) return false;
    return columns.column(column).type == RVColumnType::Blob;
}

}  // namespace rowvane
