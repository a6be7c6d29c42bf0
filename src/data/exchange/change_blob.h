#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace rowvane {

class RVInstance;

// The changed rows of one control as bytes for another with the same columns: typically a data store on a
// server and a control in front of the user, each taking over what the other changed.

struct ChangeBlob {
    std::vector<std::byte> bytes;  // none when nothing was changed
    int rows = 0;
};
ChangeBlob writeChangeBlob(RVInstance&);

// 0 done; -1 no such blob, or a damaged one; -2 this control has changes of its own to hand on first; -3
// other columns. The blob may come from anywhere: it is read to its end before a single row changes.
int applyChangeBlob(RVInstance&, std::span<const std::byte>);

}  // namespace rowvane
