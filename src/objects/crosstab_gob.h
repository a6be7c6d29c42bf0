#pragma once

#include <string>
#include <vector>

#include "core/gob.h"

namespace rowvane {

class RVTableBlock;

// The definition of a crosstab: the expressions for its columns, rows and values. The object belongs to the
// foreground band, but isn't visible. Only the crosstab properties of the report can change it.
class RVCrosstabGob : public RVGob {
 public:
    RVCrosstabGob() : RVGob(RVGobKind::Crosstab) {}

    std::u16string_view keyword() const override { return u"crosstab"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    std::vector<std::u16string_view> neededAttributes() const override { return {}; }

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view) override { return Answer::Failed; }

    // Returns the names in lower case. Returns an empty list if one of them isn't a valid name for a column.
    std::vector<std::u16string> sourceNameList() const;
    // Gives the columns of the data source these names, if their number matches.
    void nameColumns(RVTableBlock&) const;

    RVAttribute columns, rows, values;  // lists
    std::u16string sourceNames;         // names for the columns of the data source, separated by commas
    bool crosstabOnly = false;          // the report shows nothing else
};

// Returns the crosstab object of a report in crosstab style, or null.
RVCrosstabGob* findCrosstab(const RVInstance&);

}  // namespace rowvane
