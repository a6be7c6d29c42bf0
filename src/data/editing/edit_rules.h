#pragma once

#include <optional>
#include <string_view>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVColumnGob;
class RVInstance;

// What the object that shows a column asks of typed texts.
struct EditRules {
    bool required = false;          // the cell can't be left without a value
    bool emptyIsNull = false;       // an empty text means no value
    bool isMask = false;            // the text was typed through a mask
    bool isDropDownReport = false;  // the text was chosen among the rows of another report
    bool onlyCodes = false;         // the text has to be a data value of the column's list
    bool criteriaRequired = false;  // whoever looks for rows has to give a value
    RVAttribute format;             // in which the editor shows the value
    RVAttribute mask;               // through which it was typed

    bool meansNull(std::optional<std::u16string_view> text) const {
        return !text || (text->empty() && emptyIsNull);
    }
};

EditRules editRules(const RVInstance&, const RVColumnGob&);
// Those of the object that shows a column; without one there are no rules.
EditRules editRules(const RVInstance&, int column);
// That object: where several show the column, the one in which people are. Null when there is none.
const RVColumnGob* editedObject(const RVInstance&, int column);

// Whether people go from cell to cell at all: not on label sheets, among reports inside others, or in the
// list of another column.
bool hasTabStops(const RVInstance&);
// How many columns the tab key reaches.
int countTabStops(const RVInstance&);

}  // namespace rowvane
