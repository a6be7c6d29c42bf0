#pragma once

#include <string>
#include <string_view>

#include "core/definition/syntax_context.h"

// Changing a running report by statements: "t1.text=\"Hi\" destroy t2 create text(…)".

namespace rowvane {

// Applies the statements one after another and then lays out and repaints what they touched. The text of the
// first error, empty when all was applied; what was applied before it stays.
std::u16string modifyProperties(RVInstance&, std::u16string_view statements);

// Of a crosstab, the definition after which its columns are made takes the changes of its objects and
// columns.
std::u16string modifyProperties(RVInstance& crosstab, RVInstance* definition, std::u16string_view statements);

// Takes an object out of its band and of the table of names.
void destroyObject(RVSyntaxContext&, RVGob&);

// --- What the folders above do ---

// A new data source in place of the old: "table(…)", behind "(". In host/, like the next four.
bool modifyTable(RVSyntaxContext&);
// All expressions against other columns. Objects whose value has no meaning any more go, as does such a
// filter.
void compileAllAgain(RVSyntaxContext&);
// "create tablecolumn(…)", behind "(".
bool createTableColumn(RVSyntaxContext&);
// Takes a column with its object, texts and values out of the report.
void destroyColumn(RVSyntaxContext&, int column);
// An object has been made by "create", before it is seen.
void objectCreated(RVSyntaxContext&, RVGob&);
// Makes the columns and rows of a crosstab anew, once it has any. In crosstab/.
void definitionChanged(RVInstance& crosstab);
// The work that the changes ask for, once all statements have been applied. In layout/.
void applyEffects(RVSyntaxContext&);

}  // namespace rowvane
