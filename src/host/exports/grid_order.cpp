#include <utility>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "host/api_frame.h"
#include "platform/text/text.h"

// The order of the columns in a grid.

using namespace rowvane;

namespace {

enum class Hidden : bool { InPlace, Last };

int32_t compare(RVHandle control, const char16_t* object, const char16_t* other, Hidden hidden) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        const RVGob* first = instance.findObject(toLower(textOf(object)));
        const RVGob* second = instance.findObject(toLower(textOf(other)));
        if (!first || !second) return 0;
        const AtRow at(instance, 0);
        auto place = [&](const RVGob& gob) {
            return std::pair(hidden == Hidden::Last && gob.isHidden(), gob.x(instance));
        };
        const auto order = place(*first) <=> place(*second);
        return order < 0 ? -1 : order > 0;
    });
}

}  // namespace

int32_t rvSpreadSheetInitSort(RVHandle control, const char16_t* object, const char16_t* other) {
    return compare(control, object, other, Hidden::Last);
}
int32_t rvSpreadSheetModifyXSort(RVHandle control, const char16_t* object, const char16_t* other) {
    return compare(control, object, other, Hidden::Last);
}
int32_t rvSelectNormalizeComp(RVHandle control, const char16_t* object, const char16_t* other) {
    return compare(control, object, other, Hidden::InPlace);
}

int32_t rvTabSortCmp(RVHandle control, const char16_t* object, const char16_t* other) {
    const int32_t first = rvGetTabOrder(control, object), second = rvGetTabOrder(control, other);
    if (first < 0 || second < 0) return (first < 0) - (second < 0);
    return first - second;
}

int32_t rvLBSortCmp(const char16_t* text, const char16_t* other) {
    return guarded([=] { return compareUserOrder(textOf(text), textOf(other)); });
}
