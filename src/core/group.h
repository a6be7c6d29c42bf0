#pragma once

#include <memory>
#include <vector>

#include "core/band.h"

namespace rowvane {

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
