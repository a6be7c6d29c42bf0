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

// What the writers of one page share.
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
    ScriptFunctions* functions = nullptr;  // none without a script
    std::optional<RowToAdd> rowToAdd;      // of a page that can do so itself
    // Where a page without a script sends its actions: an address that ends where the name of one follows,
    // and what comes behind that.
    std::u16string actionAddress, actionContext;
};

}  // namespace rowvane
