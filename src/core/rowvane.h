#pragma once

#include <string>

#include "core/object.h"

namespace rowvane {

// The root object of a definition: answers and changes the report-level properties and writes the whole
// definition back as syntax. Presentation styles with ways of their own derive from it.
class RVRowvane : public RVVisualObject {
 public:
    explicit RVRowvane(RVInstance& instance) : instance(instance) {}

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;
    int accept(RVVisitor&) override;

    // Labels: one sheet is the objects of the detail band, copied for each label position.
    virtual void buildLabelLayout() {}
    virtual void removeLabelCopies() {}

    RVInstance& instance;
};

}  // namespace rowvane
