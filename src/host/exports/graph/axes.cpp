#include <bit>

#include "host/api_frame.h"
#include "host/exports/graph/records.h"
#include "host/graph_frame.h"

// The axes of a graph.

using namespace rowvane;

namespace {

template <typename Answer, typename Work>
Answer onAxis(RVGraphHandle graph, int32_t kind, Answer refusal, Work work) {
    return onGraph(graph, refusal, [=](BGRGraph& asked) -> Answer {
        BGRAxis* axis = asked.axis(static_cast<BGRAxisKind>(kind));
        return axis ? static_cast<Answer>(std::invoke(work, *axis)) : refusal;
    });
}

template <typename Change>
int32_t changeAxis(RVGraphHandle graph, int32_t kind, Change change) {
    return withGraph(graph, [=](BGRGraph& changed) -> int32_t {
        BGRAxis* axis = changed.axis(static_cast<BGRAxisKind>(kind));
        if (!axis) return -1;
        changed.dirty = true;
        return change(*axis);
    });
}

rowvane::DateTime momentOf(const ::RVDateTime& moment) {
    return std::bit_cast<rowvane::DateTime>(moment);
}

int32_t readMoment(RVGraphHandle graph, int32_t kind, ::RVDateTime* moment, BGRValue BGRAxis::*bound) {
    return onAxis(graph, kind, -1, [=](const BGRAxis& axis) {
        const rowvane::DateTime* found = (axis.*bound).moment();
        return moment && found ? (*moment = std::bit_cast<::RVDateTime>(*found), 0) : -1;
    });
}

char16_t* readText(RVGraphHandle graph, int32_t kind, char16_t* text, int32_t length,
                   std::u16string (BGRAxis::*bound)() const) {
    return onAxis<char16_t*>(graph, kind, nullptr, [=](const BGRAxis& axis) {
        const bool isCopied = copyText((axis.*bound)(), text, length) == 0;
        return isCopied && axis.dataType != BGRDataType::String ? text : nullptr;
    });
}

}  // namespace

// Settings that are stored unchanged. Each row defines a pair of functions.
#define SETTING(name, member)                                                     \
    int32_t BGR_GetAxis##name(RVGraphHandle graph, int32_t axis) {                \
        return onAxis(graph, axis, 0, &BGRAxis::member);                          \
    }                                                                             \
    int32_t BGR_SetAxis##name(RVGraphHandle graph, int32_t axis, int32_t value) { \
        return changeAxis(graph, axis, [=](BGRAxis& changed) {                    \
            changed.member = static_cast<decltype(BGRAxis::member)>(value);       \
            return 0;                                                             \
        });                                                                       \
    }
SETTING(AutoScale, autoscale)
SETTING(DropLines, dropLines)
SETTING(Frame, frame)
SETTING(PrimaryLine, primaryLine)
SETTING(SecondaryLine, secondaryLine)
SETTING(OriginLine, originLine)
SETTING(MajorGridLine, majorGrid)
SETTING(MinorGridLine, minorGrid)
SETTING(MajorTic, majorTick)
SETTING(MinorTic, minorTick)
SETTING(MajorDivs, majorDivisions)
SETTING(MinorDivs, minorDivisions)
SETTING(ScaleType, scaleType)
SETTING(ValueType, valueType)
SETTING(ShadeBackEdge, shadesBackEdge)
#undef SETTING

int32_t BGR_GetAxisLabelEveryN(RVGraphHandle graph, int32_t axis, int32_t* count) {
    return onAxis(graph, axis, -1,
                  [=](const BGRAxis& asked) { return count ? (*count = asked.labelEvery, 0) : -1; });
}

int32_t BGR_SetAxisLabelEveryN(RVGraphHandle graph, int32_t axis, int32_t count) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) { return changed.labelEvery = count, 0; });
}

const char16_t* BGR_GetAxisLabel(RVGraphHandle graph, int32_t axis) {
    return onAxis<const char16_t*>(graph, axis, nullptr,
                                   [](const BGRAxis& asked) { return asked.label.c_str(); });
}

int32_t BGR_SetAxisLabel(RVGraphHandle graph, int32_t axis, const char16_t* label) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) { return changed.label = textOf(label), 0; });
}

int32_t BGR_GetAxisValues(RVGraphHandle graph, int32_t axis, BGRAxisValues* values) {
    return onAxis(graph, axis, -1,
                  [=](const BGRAxis& asked) { return values ? (*values = axisValuesOf(asked), 0) : -1; });
}

int32_t BGR_SetAxisValues(RVGraphHandle graph, int32_t axis, const BGRAxisValues* values) {
    return withGraph(graph, [=](BGRGraph& changed) {
        BGRAxis* found = changed.axis(static_cast<BGRAxisKind>(axis));
        return found && values ? (setAxisValues(changed, *found, *values), 0) : -1;
    });
}

double BGR_GetAxisRoundTo(RVGraphHandle graph, int32_t axis) {
    return onAxis(graph, axis, 0.0, &BGRAxis::roundTo);
}

int32_t BGR_SetAxisRoundTo(RVGraphHandle graph, int32_t axis, double step) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) { return changed.roundTo = step, 0; });
}

int32_t BGR_GetAxisRoundToUnit(RVGraphHandle graph, int32_t axis, int32_t* unit) {
    return onAxis(graph, axis, -1, [=](const BGRAxis& asked) {
        return unit ? (*unit = static_cast<int32_t>(asked.roundToUnit), 0) : -1;
    });
}

int32_t BGR_SetAxisRoundToUnit(RVGraphHandle graph, int32_t axis, int32_t unit) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) {
        return changed.setRoundToUnit(static_cast<BGRRoundToUnit>(unit));
    });
}

// --- The range of an axis

double BGR_GetAxisMinVal(RVGraphHandle graph, int32_t axis) {
    return onAxis(graph, axis, 0.0, &BGRAxis::minimum);
}

int32_t BGR_SetAxisMinVal(RVGraphHandle graph, int32_t axis, const double* minimum) {
    return changeAxis(graph, axis,
                      [=](BGRAxis& changed) { return minimum ? changed.setMinimum(*minimum) : -1; });
}

double BGR_GetAxisMaxVal(RVGraphHandle graph, int32_t axis) {
    return onAxis(graph, axis, 0.0, &BGRAxis::maximum);
}

int32_t BGR_SetAxisMaxVal(RVGraphHandle graph, int32_t axis, const double* maximum) {
    return changeAxis(graph, axis,
                      [=](BGRAxis& changed) { return maximum ? changed.setMaximum(*maximum) : -1; });
}

int32_t BGR_SetAxisMinMaxVal(RVGraphHandle graph, int32_t axis, const double* minimum,
                             const double* maximum) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) {
        return minimum && maximum ? changed.setRange(*minimum, *maximum) : -1;
    });
}

int32_t BGR_GetAxisMinValDateTime(RVGraphHandle graph, int32_t axis, ::RVDateTime* minimum) {
    return readMoment(graph, axis, minimum, &BGRAxis::minimumValue);
}

int32_t BGR_SetAxisMinValDateTime(RVGraphHandle graph, int32_t axis, const ::RVDateTime* minimum) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) {
        return minimum ? changed.setMinimumMoment(momentOf(*minimum)) : -2;
    });
}

int32_t BGR_GetAxisMaxValDateTime(RVGraphHandle graph, int32_t axis, ::RVDateTime* maximum) {
    return readMoment(graph, axis, maximum, &BGRAxis::maximumValue);
}

int32_t BGR_SetAxisMaxValDateTime(RVGraphHandle graph, int32_t axis, const ::RVDateTime* maximum) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) {
        return maximum ? changed.setMaximumMoment(momentOf(*maximum)) : -3;
    });
}

int32_t BGR_SetAxisMinMaxValDateTime(RVGraphHandle graph, int32_t axis, const ::RVDateTime* minimum,
                                     const ::RVDateTime* maximum) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) {
        return minimum && maximum ? changed.setMomentRange(momentOf(*minimum), momentOf(*maximum)) : -1;
    });
}

char16_t* BGR_GetAxisMinValString(RVGraphHandle graph, int32_t axis, char16_t* text, int32_t length) {
    return readText(graph, axis, text, length, &BGRAxis::minimumText);
}

char16_t* BGR_GetAxisMaxValString(RVGraphHandle graph, int32_t axis, char16_t* text, int32_t length) {
    return readText(graph, axis, text, length, &BGRAxis::maximumText);
}

int32_t BGR_SetAxisMinMaxValString(RVGraphHandle graph, int32_t axis, const char16_t* minimum,
                                   const char16_t* maximum) {
    return changeAxis(graph, axis, [=](BGRAxis& changed) {
        return changed.setRangeTexts(textOf(minimum), textOf(maximum));
    });
}
