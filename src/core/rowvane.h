#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/object.h"

namespace rowvane {

class RVGob;

// The root object of a definition. It reads and changes the properties of the report, and writes the whole
// definition. Some presentation styles derive a class from it.
class RVRowvane : public RVObject {
 public:
    explicit RVRowvane(RVInstance& instance) : instance(instance) {}

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    // --- For expressions
    // Returns the text in the editor of the current cell, if there is one.
    virtual std::optional<std::u16string> editValueText() const;
    // For trees: returns true if the node of a row shows its children. Levels begin at 0.
    virtual bool isNodeExpanded(int /*row*/, int /*level*/) const { return false; }
    // For crosstabs: returns true if a column shows the value with this number. The second function also
    // compares the text in a level of the column header.
    virtual bool holdsCrosstabValue(int /*column*/, int /*value*/) const { return false; }
    virtual bool holdsCrosstabValue(int /*column*/, int /*value*/, int /*level*/,
                                    std::u16string_view /*header*/) const {
        return false;
    }

    // Called before an object is removed from the report, so that lists can remove it, too.
    virtual void forgetObject(const RVGob&) {}

    RVInstance& instance;
};

}  // namespace rowvane
