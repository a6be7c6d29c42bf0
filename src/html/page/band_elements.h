#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/draw/image.h"

namespace rowvane {

class ElementWriter;
class RVBand;
class RVGob;
class RVSlidingObject;
struct BandOnRow;
struct PageWork;

// What the elements of bands and objects have in common, whether they are parts of a table or stand freely.

// That of a band on the evaluation row, in which selected rows are marked; none when what is behind can be
// seen.
std::optional<Color> bandColor(const PageWork&, const BandOnRow&);
// ";background:#ffffff" for the evaluation row, in which selected rows are marked; empty when what is behind
// can be seen.
std::u16string bandBackground(const PageWork&, const BandOnRow&);
// By what scripts find a band and know its row.
void describeBand(ElementWriter&, const PageWork&, const BandOnRow&);
// On the evaluation row.
void describeObject(ElementWriter&, const PageWork&, const RVGob&, const BandOnRow&);

// In which its objects stand, as on paper: rows may have heights of their own.
int bandHeight(const PageWork&, RVSlidingObject& places, const BandOnRow&);
// Below the end of its band an object can't be seen, as on paper, unless the band grows.
bool isBelowBand(const RVBand&, int bandHeight, const Rect& place);
// Whether a text ends where its place does, as on paper. What authors write themselves may need more room,
// and a number shows all its digits.
bool isCutOff(const PageWork&, const RVGob&);
// How high a report is that has all its objects in the bands that cover it, such as a single graph; 0 for
// others.
int heightOfCovering(const PageWork&);

}  // namespace rowvane
