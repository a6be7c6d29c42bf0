#include "control/scroll_properties.h"

#include "control/control.h"
#include "control/scroll_position.h"
#include "core/attributes/units.h"
#include "core/control_styles.h"
#include "core/definition/describe_write.h"
#include "core/definition/report_properties.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"

namespace rowvane {

namespace {

// --- Scroll positions, in the units of the report. A report without a window has none. The maximum depends
// on the layout.

int leftPosition(RVRowvaneCtrl& control) {
    return horizontalScrollPosition(control, Pane::Left);
}
int rightPosition(RVRowvaneCtrl& control) {
    return horizontalScrollPosition(control, Pane::Right);
}
int leftMaximum(RVRowvaneCtrl& control) {
    return horizontalScrollMaximum(control, Pane::Left);
}
int rightMaximum(RVRowvaneCtrl& control) {
    return horizontalScrollMaximum(control, Pane::Right);
}
int splitPosition(RVRowvaneCtrl& control) {
    return control.view().splitX;
}
void scrollLeft(RVRowvaneCtrl& control, int position) {
    scrollHorizontally(control, Pane::Left, position);
}
void scrollRight(RVRowvaneCtrl& control, int position) {
    scrollHorizontally(control, Pane::Right, position);
}

template <Axis axis, auto get>
Answer describePlace(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
    answerNumber(context, control ? placeInUnits(*control, axis, get(*control)) : 0);
    return Answer::Done;
}

enum class In : std::uint8_t { AnyWindow, SplitWindows };
template <Axis axis, auto set, In windows = In::AnyWindow>
Answer modifyPlace(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const std::optional<std::int32_t> place = readInteger(context);
    const bool applies = windows == In::AnyWindow || instance.windowStyle & controlCanSplit;
    if (!place || !applies) return Answer::Done;
    context.afterwards.emplace_back([&instance, place = *place] {
        if (RVRowvaneCtrl* control = rvInstanceGetCtrl(instance))
            set(*control, placeInPixels(*control, axis, place));
    });
    return Answer::Done;
}

template <Axis axis, auto get>
constexpr AttributeHooks placeHooks = {.describe = describePlace<axis, get>};
template <Axis axis, auto get, auto set, In windows = In::AnyWindow>
constexpr AttributeHooks changedPlaceHooks = {.describe = describePlace<axis, get>,
                                              .modify = modifyPlace<axis, set, windows>};

// --- Selected cells. A report without a window has none.

Answer describeSelection(RVDescribeContext& context, void* holder, const Attribute&) {
    RVRowvaneCtrl* control = rvInstanceGetCtrl(*static_cast<RVInstance*>(holder));
    answerText(context, control ? control->view().selectedCells.text() : std::u16string());
    return Answer::Done;
}

Answer describeSelectedData(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
    answerText(context, control ? control->view().selectedCells.data(instance) : std::u16string());
    return Answer::Done;
}

Answer modifySelection(RVSyntaxContext& context, void*, const Attribute&) {
    const std::optional<std::u16string> cells = readString(context);
    if (!cells) return Answer::Failed;
    RVRowvaneCtrl* control = rvInstanceGetCtrl(context.instance);
    return (control ? control->SelectCells(*cells) : cells->empty()) ? Answer::Done : Answer::Failed;
}

constexpr AttributeHooks selection = {.describe = describeSelection, .modify = modifySelection},
                         selectedData = {.describe = describeSelectedData};

constexpr Attribute place(const char16_t* name, const AttributeHooks* hooks) {
    return {.name = name, .form = Form::Integer, .hooks = hooks};
}

constexpr Attribute rows[] = {
    readOnlyProperty(u"horizontalscrollmaximum", &placeHooks<Axis::Horizontal, leftMaximum>),
    readOnlyProperty(u"horizontalscrollmaximum2", &placeHooks<Axis::Horizontal, rightMaximum>),
    place(u"horizontalscrollposition", &changedPlaceHooks<Axis::Horizontal, leftPosition, scrollLeft>),
    place(u"horizontalscrollposition2",
          &changedPlaceHooks<Axis::Horizontal, rightPosition, scrollRight, In::SplitWindows>),
    place(u"horizontalscrollsplit",
          &changedPlaceHooks<Axis::Horizontal, splitPosition, splitWindow, In::SplitWindows>),
    {.name = u"selected", .hooks = &selection},
    readOnlyProperty(u"selected.data", &selectedData),
    readOnlyProperty(u"verticalscrollmaximum", &placeHooks<Axis::Vertical, verticalScrollMaximum>),
    place(u"verticalscrollposition",
          &changedPlaceHooks<Axis::Vertical, verticalScrollPosition, scrollVertically>),
};

}  // namespace

const AttributeTable& scrollProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
