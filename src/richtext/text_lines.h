#pragma once

#include <vector>

#include "richtext/text_atoms.h"

namespace rowvane {

// A line of a paragraph: what stands on it, from the left edge of the text.
struct SetLine {
    struct Place {
        int x;
        TextAtom atom;
    };
    std::vector<Place> places;
    int ascent = 0, height = 0;
    int above = 0;  // free space
    bool startsPage = false;
};

// Sets a paragraph between two edges. `emptyFont` gives a line its height on which nothing stands.
struct LineEdges {
    int left, right;
};
std::vector<SetLine> setLines(std::vector<TextAtom>, const ParagraphLook&, const FlowSpace&, LineEdges,
                              const RealFont& emptyFont);

// Where texts end that aren't broken.
inline constexpr int farRight = 1 << 28;

}  // namespace rowvane
