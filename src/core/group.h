#pragma once

#include <memory>
#include <vector>

#include "core/band.h"

namespace rowvane {

// A group level. Consecutive rows with equal values of its expressions are shown between a header and a
// trailer. The class is implemented in objects/group.cpp.
class RVGroup : public RVObject {
 public:
    RVGroup();

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    std::int32_t level = -1;  // from 0, the outermost
    std::unique_ptr<RVBand> header, trailer;
    std::vector<RVAttribute> by;  // a new group begins when one of these values changes
    std::vector<SortKey> sort;    // the order of the groups, by their aggregates
    bool newPage = false;
    bool resetPageCount = false;
    bool suppressHeader = false;  // not repeated at the top of a page
};

const AttributeTable& groupAttributes();
// Reads the statement "group(…)", after its "(", and inserts the group at its level.
bool readGroup(RVSyntaxContext&);

}  // namespace rowvane
