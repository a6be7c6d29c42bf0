#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/object.h"

namespace rowvane {

class RVGob;

// The root object of a definition: answers and changes the report-level properties and writes the whole
// definition back as syntax. Presentation styles with ways of their own derive from it.
class RVRowvane : public RVObject {
 public:
    explicit RVRowvane(RVInstance& instance) : instance(instance) {}

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    // What expressions ask of a running report.
    // The text in the editor of the current cell, if there is one.
    virtual std::optional<std::u16string> editValueText() const;
    // Trees: whether a row's node shows its children. Levels count from 0.
    virtual bool isNodeExpanded(int /*row*/, int /*level*/) const { return false; }
    // Crosstabs: whether a column holds the value with this number, under this text in a level of the header.
    virtual bool holdsCrosstabValue(int /*column*/, int /*value*/) const { return false; }
    virtual bool holdsCrosstabValue(int /*column*/, int /*value*/, int /*level*/,
                                    std::u16string_view /*header*/) const {
        return false;
    }

    // An object is taken out of the report: whoever lists it forgets it.
    virtual void forgetObject(const RVGob&) {}

    RVInstance& instance;
};

}  // namespace rowvane
