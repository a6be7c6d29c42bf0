#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

class RVInstance;

// A column that a layout is written for: type, decimals and code table, and what else is known of its looks.
struct LayoutColumn {
    RVColumnDef definition;
    std::u16string format = {}, attributes = {};
    std::u16string heading = {};  // of a row value; empty: its name
    int characters = 0;           // the longest value; 0: as usual
    // The longest column values that stand over a value, outermost first.
    std::vector<std::u16string> over = {};
};

// The definition of a crosstab with these lists: columns for the row values, then one for each value, with
// what stands over them and their totals. Settings and data source are those of the report; what nobody chose
// looks like the first column and the first heading of its former layout, if there is one.
std::u16string writeLayout(RVInstance& crosstab, const CrosstabLists&, std::vector<LayoutColumn>,
                           const RVInstance* former);

// What stands for a column value in headings: "@year".
std::u16string headerReference(std::u16string_view column);
// What stands over all column values: "Year, Quarter".
std::u16string headerTitle(std::u16string_view columns);

}  // namespace rowvane
