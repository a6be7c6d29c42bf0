#pragma once

#include <memory>
#include <vector>

#include "core/band.h"

namespace rowvane {

// One key of a sort: an expression and its direction.
struct SortKey {
    RVAttribute expression;
    bool descending = false;
    bool codeOrder = false;  // texts by character code instead of the user's order
};

// A group level: rows with equal values of its expressions stand together between a header and a trailer.
// The class is implemented in objects/group.cpp.
class RVGroup : public RVVisualObject {
 public:
    explicit RVGroup(int level);

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;
    int accept(RVVisitor&) override;

    int level;  // from 0, the outermost
    std::unique_ptr<RVBand> header, trailer;
    RVAttribute by;             // the list of expressions that break the group
    std::vector<SortKey> sort;  // order of whole groups, by their aggregates
    bool newPage = false;
    bool resetPageCount = false;
};

}  // namespace rowvane
