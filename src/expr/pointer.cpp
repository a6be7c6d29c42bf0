#include "expr/pointer.h"

#include "core/expression.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

struct PointerName {
    std::u16string_view name;
    int cursor;
};

constexpr PointerName pointerNames[] = {
    {u"appstarting!", 32650}, {u"arrow!", arrowCursor}, {u"beam!", textCursor},
    {u"cross!", 32515},       {u"help!", 32651},        {u"hourglass!", waitCursor},
    {u"hyperlink!", 320},     {u"ibeam!", textCursor},  {u"icon!", arrowCursor},
    {u"no!", 32648},          {u"size!", 32646},        {u"sizenesw!", 32643},
    {u"sizens!", 32645},      {u"sizenwse!", 32642},    {u"sizewe!", 32644},
    {u"uparrow!", 32516},
};

}  // namespace

Cursor rvExprEvalPointerAttr(const RVInstance& instance, const RVAttribute& attribute) {
    std::u16string name = rvExprEvalStringAttr(instance, attribute);
    if (name.empty()) return {.id = arrowCursor};
    for (auto& known : pointerNames)
        if (equalCaseBlind(known.name, name)) return {.id = known.cursor};
    Cursor loaded = shrLoadCursor(name);
    return loaded ? loaded : Cursor{.id = arrowCursor};
}

}  // namespace rowvane
