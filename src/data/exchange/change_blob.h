#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace rowvane {

class RVInstance;

// The changed rows of one control, as bytes for another control with the same columns. Typically, a data
// store on a server and a control that the user edits exchange their changes in this way.

struct ChangeBlob {
    std::vector<std::byte> bytes;  // empty if nothing has changed
    int rows = 0;
};
ChangeBlob writeChangeBlob(RVInstance&);

// Applies the changes of another control. Returns 0, or an RVApplyResult. The bytes can come from an
// untrusted source: they are read completely before the first row changes.
int applyChangeBlob(RVInstance&, std::span<const std::byte>);

}  // namespace rowvane
