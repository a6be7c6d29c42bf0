#pragma once

#include <vector>

#include "core/gob.h"
#include "core/owned.h"
#include "objects/shared_attributes.h"

namespace rowvane {

class RVNestedReport;  // layout/nested_report.h

// Another report inside a band: for each row of this one, the other report is retrieved with values of the
// row as its arguments.
class RVReportGob : public RVGob {
 public:
    RVReportGob() : RVGob(RVGobKind::Report) {}

    std::u16string_view keyword() const override { return u"report"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    bool complete(RVSyntaxContext&) override;

    std::u16string definition;  // the name under which the libraries know the child
    std::u16string criteria;
    std::vector<RVAttribute> arguments;
    bool newPage = false;
    bool trailFooter = true;  // the child's footer follows its last row instead of closing the page

    Owned<RVNestedReport> child;  // made when it is first shown
};

}  // namespace rowvane
