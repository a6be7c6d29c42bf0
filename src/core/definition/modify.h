#pragma once

#include <string>
#include <string_view>

#include "core/definition/syntax_context.h"

// Changes the definition of a running report by statements such as "t1.text=\"Hi\" destroy t2 create
// text(…)".

namespace rowvane {

// Executes the statements, and then updates the layout and the window. Returns an empty string if it
// succeeds, or else the first error. The changes before the error remain.
std::u16string modifyProperties(RVInstance&, std::u16string_view statements);

// Modifies a crosstab. Changes of its objects and columns are applied to the definition from which its
// columns are generated.
std::u16string modifyProperties(RVInstance& crosstab, RVInstance* definition, std::u16string_view statements);

// Removes an object from its band and its name from the report, and destroys it.
void destroyObject(RVSyntaxContext&, RVGob&);

// --- Implemented in higher folders

// Replaces the data source. Reads "table(…)", after its "(". This function and the next four are in host/.
bool modifyTable(RVSyntaxContext&);
// Compiles all expressions again after the columns have changed. Removes computed fields and a filter that
// are no longer valid.
void compileAllAgain(RVSyntaxContext&);
// Reads "create tablecolumn(…)", after its "(".
bool createTableColumn(RVSyntaxContext&);
// Removes a column with its object, headings and values from the report.
void destroyColumn(RVSyntaxContext&, int column);
// Called after "create" has created an object, before it is displayed.
void objectCreated(RVSyntaxContext&, RVGob&);
// Generates the columns and rows of a crosstab again, if it has any. In crosstab/.
void definitionChanged(RVInstance& crosstab);
// Performs the work that the changes require, after all statements have been executed. In layout/.
void applyEffects(RVSyntaxContext&);

}  // namespace rowvane
