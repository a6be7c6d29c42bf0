#pragma once

#include <string>
#include <vector>

#include "core/gob.h"

namespace rowvane {

class RVTableBlock;

// What the rows of a crosstab are made of: the expressions behind its columns, rows and values. It stands in
// the foreground, where it shows nothing, and changes only through the report's own crosstab properties.
class RVCrosstabGob : public RVGob {
 public:
    RVCrosstabGob() : RVGob(RVGobKind::Crosstab) {}

    std::u16string_view keyword() const override { return u"crosstab"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    std::vector<std::u16string_view> neededAttributes() const override { return {}; }

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view) override { return Answer::Failed; }

    // The names in lower case; none when one of them can't name a column.
    std::vector<std::u16string> sourceNameList() const;
    // The columns of the data source go by them, if there is one for each.
    void nameColumns(RVTableBlock&) const;

    RVAttribute columns, rows, values;  // lists
    std::u16string sourceNames;         // for the columns of the data source, with commas between them
    bool crosstabOnly = false;          // the report shows nothing else
};

// That of a report in the crosstab style; null without one.
RVCrosstabGob* findCrosstab(const RVInstance&);

}  // namespace rowvane
