#pragma once

#include "core/object.h"

namespace rowvane {

class AttributeTable;

// The settings of one kind of output, such as "htmlgen(…)": a statement that only contains attributes. An
// instance has one object of each kind, which is created when it is first needed.
class RVSettings : public RVObject {
 public:
    // The keyword of the statement. Case is ignored when it is read.
    virtual std::u16string_view keyword() const = 0;
    virtual const AttributeTable& attributes() const = 0;
    virtual void* self() = 0;

    // Called after a statement or a Modify has set attributes.
    virtual void changed() {}

    // Returns true if a statement or a Modify has set attributes.
    bool isGiven() const { return given_; }

    bool read(RVSyntaxContext&);
    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    // Writes the statement. If the control isn't running, only writes settings that were specified.
    void writeSyntax(RVDescribeContext&) override;

 protected:
    virtual std::u16string_view end() const { return u")\r\n"; }

 private:
    bool given_ = false;
};

}  // namespace rowvane
