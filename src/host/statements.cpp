#include "core/statement.h"

#include "core/attribute_table.h"
#include "core/band.h"
#include "core/gob.h"
#include "core/instance.h"
#include "core/report_attributes.h"
#include "data/table_statement.h"
#include "objects/text_gob.h"

namespace rowvane {

namespace {

template <typename Gob>
bool object(RVSyntaxContext& context, int) {
    return readGob(context, std::make_unique<Gob>()) != nullptr;
}

template <RVBandKind kind>
bool band(RVSyntaxContext& context, int number) {
    return readBand(context, kind, number);
}

bool report(RVSyntaxContext& context, int) {
    return readAttributes(context, reportAttributes(), &context.instance);
}

bool table(RVSyntaxContext& context, int) {
    return readTable(context);
}

constexpr bool needsTable = true, creatable = true;

constexpr Statement all[] = {
    {u"rowvane", report},
    {u"header", band<RVBandKind::Header>},
    {u"detail", band<RVBandKind::Detail>},
    {u"footer", band<RVBandKind::Footer>},
    {u"summary", band<RVBandKind::Summary>},
    {u"table", table},
    {u"text", object<RVTextGob>, needsTable, creatable},
};

}  // namespace

std::span<const Statement> statements() {
    return all;
}

}  // namespace rowvane
