#pragma once

#include <memory>
#include <vector>

#include "core/band.h"

namespace rowvane {

// A group level: rows with equal values of its expressions stand together between a header and a trailer.
// The class is implemented in objects/group.cpp.
class RVGroup : public RVObject {
 public:
    RVGroup();

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    std::int32_t level = -1;  // from 0, the outermost
    std::unique_ptr<RVBand> header, trailer;
    std::vector<RVAttribute> by;  // a change of one of them starts a new group
    std::vector<SortKey> sort;    // order of whole groups, by their aggregates
    bool newPage = false;
    bool resetPageCount = false;
    bool suppressHeader = false;  // not shown again at the top of a page
};

const AttributeTable& groupAttributes();
// Reads "group(…)" behind its parenthesis and puts the level in its place among the others.
bool readGroup(RVSyntaxContext&);

}  // namespace rowvane
