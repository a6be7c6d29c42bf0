#pragma once

#include <optional>
#include <string>

#include "core/instance.h"
#include "html/page/field_writer.h"
#include "html/page/looks.h"
#include "html/page/page_names.h"
#include "html/page/page_settings.h"
#include "html/page/row_to_add.h"

namespace rowvane {

class ScriptFunctions;  // html/page/expression_script.h

// The objects that the writers of one page share.
struct PageWork {
    PageWork(RVInstance& instance, const PageSettings& settings, LookClasses& looks)
        : instance(instance),
          settings(settings),
          looks(looks),
          names(instance, settings),
          fields(instance, settings, names) {
        if (settings.pagesInBrowser && !instance.queryMode) rowToAdd.emplace(instance);
    }

    RVInstance& instance;
    const PageSettings& settings;
    LookClasses& looks;
    const PageNames names;
    FieldWriter fields;
    ScriptFunctions* functions = nullptr;  // null without a script
    std::optional<RowToAdd> rowToAdd;      // if the user can add rows in the browser
    // The addresses of actions on a page without a script consist of `actionAddress`, the name of the action,
    // and `actionContext`.
    std::u16string actionAddress, actionContext;
};

}  // namespace rowvane
