#pragma once

#include "core/object.h"

namespace rowvane {

class AttributeTable;

// Settings of one kind of output, such as "htmlgen(…)": a statement whose values are all attributes. The
// instance keeps one of each kind, made when the definition or somebody else first names it.
class RVSettings : public RVObject {
 public:
    // As the statement is written; found in any case.
    virtual std::u16string_view keyword() const = 0;
    virtual const AttributeTable& attributes() const = 0;
    virtual void* self() = 0;

    // Called when a statement or a Modify has set attributes.
    virtual void changed() {}

    // Whether a statement or a Modify named them.
    bool isGiven() const { return given_; }

    bool read(RVSyntaxContext&);
    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    // A control that runs has all settings, a compiled definition those that it was given.
    void writeSyntax(RVDescribeContext&) override;

 protected:
    virtual std::u16string_view end() const { return u")\r\n"; }

 private:
    bool given_ = false;
};

}  // namespace rowvane
