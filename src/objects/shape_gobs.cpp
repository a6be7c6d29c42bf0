#include "objects/shape_gobs.h"

#include <algorithm>
#include <cstdlib>

#include "core/expression.h"

namespace rowvane {

const AttributeTable& RVRectGob::attributes() const {
    static const AttributeTable table{
        AttributeTable::Part{fixedGobAttributes(), basePart<RVRectGob, RVGob>()},
        AttributeTable::Part{penAttributes(), memberPart<&RVRectGob::pen>()},
        AttributeTable::Part{brushAttributes(), memberPart<&RVRectGob::brush>()},
        AttributeTable::Part{backgroundAttributes(), memberPart<&RVRectGob::background>()},
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVRectGob, &RVGob::place>()},
    };
    return table;
}

const AttributeTable& RVRoundRectGob::attributes() const {
    static constexpr Attribute rows[] = {
        appearanceRow(u"ellipseheight", at<&RVRoundRectGob::ellipseHeight>(), RootKind::Measure,
                      Axis::Vertical),
        appearanceRow(u"ellipsewidth", at<&RVRoundRectGob::ellipseWidth>(), RootKind::Measure,
                      Axis::Horizontal),
    };
    static const AttributeTable table{
        AttributeTable::Part{RVRectGob::attributes(), basePart<RVRoundRectGob, RVRectGob>()},
        std::span(rows),
    };
    return table;
}

const AttributeTable& RVLineGob::attributes() const {
    constexpr auto across = [](const char16_t* name, FieldAccess field) {
        Attribute row = appearanceRow(name, field, RootKind::Measure, Axis::Horizontal);
        row.effects |= Effect::ReportWidth;
        return row;
    };
    static constexpr Attribute rows[] = {
        across(u"x1", at<&RVLineGob::x1>()),
        appearanceRow(u"y1", at<&RVLineGob::y1>(), RootKind::Measure, Axis::Vertical),
        across(u"x2", at<&RVLineGob::x2>()),
        appearanceRow(u"y2", at<&RVLineGob::y2>(), RootKind::Measure, Axis::Vertical),
    };
    static const AttributeTable table{
        AttributeTable::Part{fixedGobAttributes(), basePart<RVLineGob, RVGob>()},
        AttributeTable::Part{backgroundAttributes(), memberPart<&RVLineGob::background>()},
        AttributeTable::Part{penAttributes(), memberPart<&RVLineGob::pen>()},
        std::span(rows),
    };
    return table;
}

int RVLineGob::x(const RVInstance& instance) const {
    return std::min(rvExprEvalIntAttr(instance, x1), rvExprEvalIntAttr(instance, x2));
}
int RVLineGob::y(const RVInstance& instance) const {
    return std::min(rvExprEvalIntAttr(instance, y1), rvExprEvalIntAttr(instance, y2));
}
int RVLineGob::width(const RVInstance& instance) const {
    return std::abs(rvExprEvalIntAttr(instance, x1) - rvExprEvalIntAttr(instance, x2)) + 1;
}
int RVLineGob::height(const RVInstance& instance) const {
    return std::abs(rvExprEvalIntAttr(instance, y1) - rvExprEvalIntAttr(instance, y2)) + 1;
}
std::int32_t RVLineGob::designRight() const {
    return std::max(literalNumber(x1), literalNumber(x2));
}

}  // namespace rowvane
