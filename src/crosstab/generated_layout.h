#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

class RVInstance;

// A column of a layout, with the properties that affect its size and appearance.
struct LayoutColumn {
    RVColumnDef definition;
    std::u16string format = {}, attributes = {};
    std::u16string heading = {};  // of a row value; if it is empty, the name is used
    int characters = 0;           // the length of the longest value; 0 if it is unknown
    // The longest column values above a value, beginning with the outermost level.
    std::vector<std::u16string> over = {};
};

// Returns the definition of a crosstab with these lists. It contains a column for each row value and value,
// with headings and totals. Settings and data source are those of `crosstab`. Other columns and headings look
// like the first ones of the former layout, if there is one.
std::u16string writeLayout(RVInstance& crosstab, const CrosstabLists&, std::vector<LayoutColumn>,
                           const RVInstance* former);

// Returns the placeholder for a column value in headings, such as "@year".
std::u16string headerReference(std::u16string_view column);
// Returns the title above all column values, such as "Year, Quarter".
std::u16string headerTitle(std::u16string_view columns);

}  // namespace rowvane
