/*
 * Generates names for tables, and a few other texts, from the arguments alone, without a control.
 * The results reach the host through handOut.
 */
#include "core/definition/generated_names.h"
#include "host/api_frame.h"
#include "host/reference.h"
#include "platform/values/display_format.h"

// Functions that generate names for definitions.

using namespace rowvane;

char16_t* rvGenTableName(int32_t forText, int32_t copy, int32_t copies, const RVColumnDescription* column,
                         int32_t tables, int32_t number) {
    // A missing description gives null, since its fields are read next.
    if (!column) return nullptr;
    return guarded([=] {
        // The flags of the C struct are integers, and any nonzero one counts as set.
        const GeneratedColumn described{textOf(column->name), textOf(column->table), column->computed != 0,
                                        column->keepsName != 0};
        return handOut(rowvane::generateTableName(described, tables, number, {forText != 0, copy, copies}));
    });
}

char16_t* rvGenXTableName(int32_t forText, int32_t copy, int32_t copies, const char16_t* name,
                          int32_t number) {
    // Takes the bare name, so no table or flags of a column take part.
    return guarded([=] {
        return handOut(rowvane::generateXTableName(textOf(name), number, {forText != 0, copy, copies}));
    });
}

char16_t* rvReference(void) {
    return guarded([] { return handOut(reference()); });
}

char16_t* rvWholeShortDate(void) {
    return guarded([] { return handOut(wholeShortDate()); });
}
